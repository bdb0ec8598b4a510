/*
 * Pins the exact texts that people read for dates, times and activity ages, and the zone that a
 * new business starts with. No test here sets a business zone, so calls without one use
 * Asia/Colombo, 5:30 ahead of UTC.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { detectLocaleDefaults, SUPPORTED_TIME_ZONES, timeZoneForCountry } from './countries'
import {
  formatActivityTime,
  formatApiDateDotTime,
  formatApiDateNumeric,
  formatApiDateTime,
  formatApiTimeShort,
} from './dateDisplay'

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

// 20:00 UTC on 9 May is already 01:30 on 10 May in Colombo. The far Date is a valid object, but it
// lies past the year 9999 and so counts as unreadable.
test.each([
  ['2024-02-29', '29.02.2024'],
  ['2024-02-30', ''],
  ['2024-05-09T20:00:00Z', '10.05.2024'],
  [1715330000, '10.05.2024'],
  [new Date(8.64e15), ''],
  [null, ''],
])('%s is shown as the date "%s"', (value, shown) => {
  expect(formatApiDateNumeric(value)).toBe(shown)
})

test('times are shown in the zone of the business, with blanks that a receipt printer knows', () => {
  expect(formatApiTimeShort('2024-05-10T10:15:00Z')).toBe('03:45 PM')
  expect(formatApiDateTime('2024-05-10T10:15:00Z')).toBe('10.05.2024 · 03:45 PM')
  expect(formatApiDateTime('2024-05-09T18:35:00Z', { hour12: false })).toBe('10.05.2024 · 00:05')
  expect(formatApiDateTime('soon')).toBe('N/A')
  expect(formatApiDateDotTime('2024-05-10 15:45:00')).toBe('10.05.2024 · 03:45 pm')
  expect(formatApiDateDotTime('2024-05-10')).toBe('10.05.2024')
})

test.each([
  ['2024-05-10T05:59:30Z', 'Just now'],
  ['2024-05-10T06:00:50Z', 'Just now'],
  ['2024-05-10T06:05:00Z', '11:35 AM'],
  ['2024-05-10T05:55:00Z', '5 min ago'],
  ['2024-05-10T05:00:00Z', '10:30 AM'],
  ['2024-05-09T16:30:00Z', '10:00 PM'],
  ['2024-05-07T06:00:00Z', '07.05.2024 · 11:30 AM'],
  ['', ''],
])('at 11:30 an activity of %s reads "%s"', (value, shown) => {
  // This instant is 11:30 in Colombo. 05:00 UTC is exactly one hour old and so just misses the
  // "min ago" form.
  vi.useFakeTimers({ now: Date.parse('2024-05-10T06:00:00Z') })
  expect(formatActivityTime(value)).toBe(shown)
})

test('a new business starts with the zone of its country, and every zone offered exists', () => {
  expect(timeZoneForCountry('UK')).toBe('Europe/London')
  expect(timeZoneForCountry('Atlantis')).toBe('Asia/Colombo')
  expect(SUPPORTED_TIME_ZONES).toHaveLength(27)
  for (const timeZone of SUPPORTED_TIME_ZONES) new Intl.DateTimeFormat('en', { timeZone })
  // The spy still calls through while its argument is built, so the spread copies real options
  // before the zone is replaced.
  vi.spyOn(Intl.DateTimeFormat.prototype, 'resolvedOptions').mockReturnValue({
    ...new Intl.DateTimeFormat().resolvedOptions(),
    timeZone: 'Europe/Madrid',
  })
  expect(detectLocaleDefaults()).toEqual({
    country: 'Sri Lanka',
    timezone: 'Europe/Madrid',
    currency: 'LKR',
  })
})

test('a zone has one clock, however it is spelled', () => {
  const show = (zone: string) => formatApiDateNumeric('2024-05-09T20:00:00Z', zone)
  expect(show('Asia/Colombo')).toBe('10.05.2024')
  const built = vi.spyOn(Intl, 'DateTimeFormat')
  // The call above filled the cache under the lower-case name, so this spelling must find that
  // formatter.
  expect(show('aSIA/coLombo')).toBe('10.05.2024')
  expect(built).not.toHaveBeenCalled()
})
