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
    at += gaps[place % gaps.length] ?? 0
    scanner.add(key, at)
  }
  expect(scanner.end(at + enterGap)).toBe(code)
})

test('a scanner that halts in the midst of a code has sent all of it, and a hand before it none', () => {
  const scanner = createScannerKeys()
  const times = [...Array(6).fill(100), ...Array(4).fill(2), 400, ...Array(7).fill(2)]
  let at = 1000
  for (const [place, key] of [...'077124791234567890'].entries()) {
    at += times[place]
    scanner.add(key, at)
  }
  expect(scanner.end(at + 2)).toBe('34567890')
  expect(scanner.withoutHand()).toBe('4791234567890')
})
