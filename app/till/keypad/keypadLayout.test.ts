/*
 * Checks which rows defaultLayout builds and what meaningOf reads from keys of older stored
 * layouts.
 */
import { expect, test } from 'vitest'
import { defaultLayout, meaningOf } from './keypadLayout'

test('a person’s own keys stand below the others, four to a row', () => {
  const own = Array.from({ length: 7 }, (_, id) => ({ pk: `b${id}`, table: 'pos_v3_custom_buttons', id }))
  // Four rows of digits come first, then a row for the single action; seven own keys split into 4
  // and 3.
  const rows = defaultLayout(['clear'], own)
  expect(rows.map(row => row.length)).toEqual([4, 4, 4, 4, 1, 4, 3])
})

test.each([
  [{ id: '7', type: 'number' }, '7'],
  [{ id: 'key-7', type: 'number', value: '7' }, '7'],
  [{ id: 'minus', type: 'operator', value: '−' }, '-'],
  [{ id: 'add-expense', type: 'action', value: '💸' }, 'open-tokens'],
  [{ id: 'erase', type: 'action', value: '⌫' }, 'backspace'],
])('%o of a stored layout means "%s"', (key, meaning) => {
  expect(meaningOf(key)).toBe(meaning)
})
