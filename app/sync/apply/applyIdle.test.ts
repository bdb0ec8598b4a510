import { afterEach, expect, test, vi } from 'vitest'
import { addApplyWork, waitUntilSyncChangesApplyIdle } from './applyIdle'

afterEach(() => vi.useRealTimers())

test('a check waits for rows that are still arriving, but not for ever', async () => {
  vi.useFakeTimers()
  let isBusy = false
  addApplyWork(() => isBusy)
  expect(await waitUntilSyncChangesApplyIdle()).toEqual({ idle: true, waited_ms: 0, timed_out: false })

  isBusy = true
  setTimeout(() => {
    isBusy = false
  }, 600)
  const short = waitUntilSyncChangesApplyIdle({ timeoutMs: 500 })
  const long = waitUntilSyncChangesApplyIdle()
  await vi.advanceTimersByTimeAsync(1000)
  expect(await short).toEqual({ idle: false, waited_ms: 500, timed_out: true })
  expect(await long).toEqual({ idle: true, waited_ms: 750, timed_out: false })
})
