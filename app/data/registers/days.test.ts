/*
 * Runs the calendar watch on faked local time, across a midnight and then a jump of the clock.
 */
import { expect, test, vi } from 'vitest'
import { onNewLocalDay } from './days'

test('a new day is noticed at midnight, and soon after a night that the device has slept through', () => {
  vi.useFakeTimers({ now: new Date(2026, 11, 31, 23, 59, 50) })
  const begins = vi.fn()
  const stop = onNewLocalDay(begins)
  vi.advanceTimersByTime(9_000)
  expect(begins).not.toHaveBeenCalled()
  // The timer waits 11 seconds, to one second past midnight: 9 pass quietly, these 3 reach it.
  vi.advanceTimersByTime(3_000)
  expect(begins).toHaveBeenCalledTimes(1)

  // Timers stand still meanwhile.
  vi.setSystemTime(new Date(2027, 0, 2, 8))
  vi.advanceTimersByTime(15_000)
  expect(begins).toHaveBeenCalledTimes(2)
  stop()
  vi.advanceTimersByTime(86_400_000)
  expect(begins).toHaveBeenCalledTimes(2)
  vi.useRealTimers()
})
