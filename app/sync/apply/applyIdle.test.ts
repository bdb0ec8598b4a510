/*
 * Checks on a fake clock that the wait ends at once when nothing is busy, gives up after 180
 * seconds, and otherwise succeeds soon after the work ends.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { addApplyWork, waitUntilSyncChangesApplyIdle } from './applyIdle'

afterEach(() => vi.useRealTimers())

test('a check waits for rows that are still arriving, but not for ever', async () => {
  vi.useFakeTimers()
  let isBusy = false
  addApplyWork(() => isBusy)
  expect(await waitUntilSyncChangesApplyIdle()).toBe(true)

  isBusy = true
  const first = waitUntilSyncChangesApplyIdle()
  await vi.advanceTimersByTimeAsync(180_000)
  expect(await first).toBe(false)
  const second = waitUntilSyncChangesApplyIdle()
  isBusy = false
  // One polling interval is enough to notice.
  await vi.advanceTimersByTimeAsync(250)
  expect(await second).toBe(true)
})
