/*
 * Checks how reports of a download become percentages, which of them are refused, and how many
 * versions are remembered.
 */
import { expect, test } from 'vitest'
import { getUpdateDownloadProgress, recordUpdateProgress } from './progress'

// 199 of 200 is 99.5 and is rounded down, because 100 is kept for a finished download.
test.each([
  [{ version: '1.0.1', done: 199, total: 200 }, 99],
  [{ version: '1.0.1', done: 9999, total: 10000 }, 99],
  [{ version: '1.0.1', done: 7, total: 5 }, 100],
  [{ version: '1.0.1', done: 0, total: 0 }, undefined],
  [{ version: '1.0.1', done: 1.5, total: 3 }, undefined],
  [{ version: '', done: 1, total: 3 }, undefined],
])('%o is %s percent', (report, percent) => {
  expect(recordUpdateProgress(report)?.percent).toBe(percent)
})

test('the progress of the last four versions is kept', () => {
  // `a` is the oldest when `e` arrives, and has to go.
  for (const version of ['a', 'b', 'c', 'd', 'e']) recordUpdateProgress({ version, done: 1, total: 2 })
  expect(getUpdateDownloadProgress('a')).toBeNull()
  expect(getUpdateDownloadProgress('e')).toEqual({ version: 'e', done: 1, total: 2, percent: 50 })
})
