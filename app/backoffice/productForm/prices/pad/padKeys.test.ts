/*
 * Checks what text a keypad key leaves in a field, and when that text counts as complete; the last
 * column switches to the rules for quantities.
 */
import { expect, test } from 'vitest'
import { applyMoneyPadKey, isMoneyPadValueReady } from './padKeys'

// The length limit holds for whole digits alone: after nine digits and a point, a decimal still
// fits.
test.each<[string, string, string | null, boolean?]>([
  ['0', '5', '5'],
  ['', '.', '0.'],
  ['12.3', '4', '12.34'],
  ['12.34', '5', null],
  ['1.', '.', null],
  ['123456789', '0', null],
  ['123456789.', '1', '123456789.1'],
  ['1,234.5', '⌫', '1234.'],
  ['12,5', '0', '12.50'],
  ['12', 'C', ''],
  ['123456', '7', null, true],
  ['12', '.', null, true],
])('"%s" and the key %s give %s', (text, key, next, isQty) => {
  expect(applyMoneyPadKey(text, key, { isQty })).toBe(next)
})

test('a pause leads on after any quantity, and after three characters of a price', () => {
  // The trailing point of "12." is dropped before counting, which leaves two characters, while the
  // point inside "1.5" counts as the third.
  expect(['45', '12.', '1.5', '450'].map(text => isMoneyPadValueReady(text))).toEqual([
    false,
    false,
    true,
    true,
  ])
  expect(['', '0'].map(text => isMoneyPadValueReady(text, { isQty: true }))).toEqual([false, true])
})
