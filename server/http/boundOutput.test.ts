/*
 * Floods a wrapped output under fake timers and counts what gets through.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { boundOutput } from './boundOutput'

test('faults without an end fill no disk, and are written again a minute later', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const lines: string[] = []
  const output = { error: (line: string) => void lines.push(line), warn: () => {} }
  boundOutput(output)
  for (let n = 0; n < 1000; n++) output.error('x'.repeat(9000))
  // Each line is cut to 2000 letters, and the 51st still passes at exactly 100,000, which makes
  // 102,000.
  expect(lines.join('').length).toBeLessThan(110_000)
  vi.advanceTimersByTime(60_000)
  output.error('later')
  expect(lines.at(-1)).toBe('later')
})
