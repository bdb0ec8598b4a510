/*
 * Checks the limits for numbers: a size of 1e21 or more gives null, one below 1e-20 gives 0.
 */
import { expect, test } from 'vitest'
import { withoutHarm } from './cleanJson'

test('numbers that nobody has are none, or 0', () => {
  expect(withoutHarm([1e300, -1e300, 1e-300, 0.1, -2.5e9])).toEqual([null, null, 0, 0.1, -2.5e9])
})
