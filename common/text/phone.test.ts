/*
 * Puts each typed number through both phone helpers, which look at its digits alone.
 */
import { expect, test } from 'vitest'
import { internationalPhone, isMobileNumber } from './phone'

test.each([
  ['077 123 4567', '+94771234567', true],
  ['+94 77 123 4567', '+94771234567', true],
  ['94771234567', '+94771234567', true],
  ['0112345678', '+94112345678', false],
  ['077 123 456', '+9477123456', false],
])('the number %s', (typed, international, isMobile) => {
  expect(internationalPhone(typed)).toBe(international)
  // Ten digits from 07 or eleven from 947 pass; 077 123 456 has only nine.
  expect(isMobileNumber(typed)).toBe(isMobile)
})
