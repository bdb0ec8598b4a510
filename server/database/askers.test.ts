/*
 * Lets one person ask a hundred questions at once and counts how many were really worked on.
 */
import { expect, test, vi } from 'vitest'
import { askFor, inTurn } from './askers'

test('nothing is asked any more for somebody who has gone while he waited', async () => {
  const work = vi.fn(async () => 'answer')
  let isGone = false
  const ask = () =>
    askFor(
      ['somebody'],
      () => inTurn('question', work),
      () => isGone,
    )
  const asked = Array.from({ length: 100 }, ask)
  isGone = true
  // Refused questions must not end the test before the calls are counted.
  await Promise.allSettled(asked)
  expect(work.mock.calls.length).toBeLessThan(10)
  isGone = false
  expect(await ask()).toBe('answer')
})
