/*
 * Pins the direction for each kind of move between two views: deeper is 1, back is -1, and 0
 * stands for staying put and for entering or leaving the till, even when the other side is the
 * dashboard.
 */
import { expect, test } from 'vitest'
import { directionOf } from './usePageTransition'

const view = (page: string, subView: string | null = null) => ({ page, subView })

test.each([
  ['to a page', view('dashboard'), view('customers'), 1],
  ['into an account', view('customers'), view('customers', 'Nimal'), 1],
  ['out of an account', view('customers', 'Nimal'), view('customers'), -1],
  ['home', view('customers', 'Nimal'), view('dashboard'), -1],
  ['nowhere', view('customers'), view('customers'), 0],
  ['to the till', view('dashboard'), view('pos'), 0],
  ['out of the till', view('pos'), view('dashboard'), 0],
])('%s', (_way, from, to, direction) => {
  expect(directionOf(from, to)).toBe(direction)
})
