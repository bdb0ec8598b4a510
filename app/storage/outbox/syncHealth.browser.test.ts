/*
 * Follows the issue counter through one sequence; the counts live in the module, so each step
 * builds on the one before.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { onAppEvent } from '../../foundation/events'
import { reportSyncHealthIssue, reportSyncHealthRecovery } from './syncHealth'

afterEach(() => vi.useRealTimers())

test('staff are told of trouble that piles up, once in ten minutes, and not of a single slow answer', () => {
  vi.useFakeTimers({ now: Date.parse('2026-03-01T09:00:00.000Z') })
  const heard: string[] = []
  const stops = [
    onAppEvent('appToast', () => heard.push('toast')),
    onAppEvent('syncHealthIssue', ({ total }) => heard.push(`issue ${total}`)),
  ]
  const report = (times: number, source: string) => {
    heard.length = 0
    for (let time = 0; time < times; time++) reportSyncHealthIssue(source, 'no answer')
    return heard.join(', ')
  }
  // A soft source counts one issue per five reports: four stay silent, the fifth makes issue 1.
  expect(report(4, 'pushOutboxWait')).toBe('')
  expect(report(1, 'pushOutboxWait')).toBe('issue 1')
  // The toast comes with the fourth issue; the fifth falls within the ten minutes.
  expect(report(4, 'outboxRead')).toBe('issue 2, issue 3, issue 4, toast, issue 5')
  vi.advanceTimersByTime(10 * 60_000 + 1)
  expect(report(1, 'outboxRead')).toBe('issue 6, toast')
  // Six minus nine stops at zero, so the next issue is number 1.
  reportSyncHealthRecovery(9)
  expect(report(1, 'outboxRead')).toBe('issue 1')
  for (const stop of stops) stop()
})
