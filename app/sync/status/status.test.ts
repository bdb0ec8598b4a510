import { expect, test } from 'vitest'
import { linkOf } from './link'
import { formatRelativeSyncTime } from './syncTime'

test.each([
  ['connected', { isLive: true, isOnline: false, server: 'down' }],
  ['offline', { isLive: false, isOnline: false, server: 'down' }],
  ['server-down', { isLive: false, isOnline: true, server: 'down' }],
  ['connecting', { isLive: false, isOnline: true, server: 'unknown' }],
  ['polling', { isLive: false, isOnline: true, server: 'up' }],
] as const)('%s', (link, facts) => {
  expect(linkOf(facts)).toBe(link)
})

test('the age of the last data', () => {
  const now = Date.parse('2026-05-10T12:00:00Z')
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
  expect(formatRelativeSyncTime('2026-05-10T11:58:00', now)).toBe('2m ago')
  expect(formatRelativeSyncTime(null, now)).toBe('')
})
