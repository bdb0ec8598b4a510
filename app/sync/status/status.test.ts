/*
 * Checks the pure functions behind the status: the ranking of the link, the sentence about it and
 * the age of the last data. Time is passed in as `now`, so no result depends on the clock of the
 * machine.
 */
import { expect, test } from 'vitest'
import { linkOf } from './link'
import { aboutLink } from './linkTexts'
import { formatRelativeSyncTime } from './syncTime'

// The first column is both the title of the case and the link expected. Facts that contradict each
// other, such as an open channel on an offline device, pin down which one wins.
test.each([
  ['connected', { open: 'connected', isOnline: false, server: 'down' }],
  ['offline', { open: null, isOnline: false, server: 'down' }],
  ['server-down', { open: null, isOnline: true, server: 'down' }],
  ['connecting', { open: null, isOnline: true, server: 'unknown' }],
  ['polling', { open: null, isOnline: true, server: 'up' }],
] as const)('%s', (link, facts) => {
  expect(linkOf(facts)).toBe(link)
})

test('what the connection is doing', () => {
  const facts = { link: 'connected', progress: null, isChecking: false, lastDataAt: null, now: 0 } as const
  const progress = { phase: 'initial', active: true, done: false } as const
  const loads = (rows: number, total: number, percent: number) =>
    aboutLink({ ...facts, progress: { ...progress, rows, total, percent } })
  expect(aboutLink(facts)).toBe('Connected — waiting for server updates')
  expect(aboutLink({ ...facts, isChecking: true })).toBe('Syncing updates…')
  expect(loads(1_234, 12_400, 9)).toBe('Syncing… 9% (1.2k / 12k)')
  expect(loads(950, 0, 99)).toBe('Syncing… 99% (950)')
  // 61,000 ms against a last data time of 1,000 ms makes 60 seconds, the first value that is told
  // in minutes.
  const waits = { ...facts, link: 'polling', now: 61_000 } as const
  expect(aboutLink(waits)).toBe('Polling sync — tap to refresh')
  expect(aboutLink({ ...waits, lastDataAt: '1970-01-01T00:00:01Z' })).toBe('Polling sync · 1m ago')
})

test('the age of the last data', () => {
  const now = Date.parse('2026-05-10T12:00:00Z')
  // The pairs 7 and 8, 59 and 60, 3599 and 3600 stand on both sides of a limit. -5 is a time in
  // the future, which counts as now. 3600 seconds back is 11:00 UTC, shown as 04:30 PM in the time
  // of the business; 86,400 falls on the day before and gives a date.
  const ages = [-5, 7, 8, 59, 60, 3599, 3600, 86_400].map(seconds => new Date(now - seconds * 1000))
  expect(ages.map(time => formatRelativeSyncTime(time.toISOString(), now))).toEqual([
    'just now',
    'just now',
    '8s ago',
    '59s ago',
    '1m ago',
    '59m ago',
    '04:30 PM',
    '09.05.2026',
  ])
  // A time without a zone is read as UTC, or this would be hours off instead of two minutes.
  expect(formatRelativeSyncTime('2026-05-10T11:58:00', now)).toBe('2m ago')
  expect(formatRelativeSyncTime(null, now)).toBe('')
})
