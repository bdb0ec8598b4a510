/*
 * Plays key presses to the scanner detector with made-up times and checks which runs end as a
 * code.
 */
import { expect, test } from 'vitest'
import { createScannerKeys } from './scannerKeys'

test.each([
  ['a slow scanner', '4791111111111', [42, 54, 48], 54, '4791111111111'],
  ['a quick hand with digits', '0771234567', [70], 70, null],
  ['the quickest hand with a name', 'Constant', [42, 54, 48], 54, null],
  ['a hand that is quick but for Enter', 'Constant', [42], 54, null],
])('what is a scan and what is typed: %s', (_, keys, gaps, enterGap, code) => {
  const scanner = createScannerKeys()
  let at = 1000
  for (const [place, key] of [...keys].entries()) {
    // The gaps repeat in turn: with [42, 54, 48] the fourth character comes 42 ms after the third.
    at += gaps[place % gaps.length] ?? 0
    scanner.add(key, at)
  }
  expect(scanner.end(at + enterGap)).toBe(code)
})
