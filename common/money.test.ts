/*
 * Checks that rupees become whole cents, with halves going away from zero.
 */
import { expect, test } from 'vitest'
import { toCents } from './money'

test.each([
  [0.1 + 0.2, 30],
  [1.005, 101],
  [-1.005, -101],
  [8.165, 817],
  [1.0049, 100],
  [1234567.89, 123456789],
  [-0.001, 0],
])('%d rupees are %d cents', (rupees, cents) => {
  // toBe tells 0 from -0, so -0.001 has to give a plain 0.
  expect(toCents(rupees)).toBe(cents)
})
