/*
 * Checks how server texts and numbers become instants, how business days get their bounds, and how
 * stored times are repaired. The tables give a zone where it matters; without one the code falls
 * back to the cached zone and then to Asia/Colombo. Clock changes get the most cases, because
 * there a day does not last 24 hours and a wall time may be skipped or repeated.
 */
import { afterEach, describe, expect, test } from 'vitest'
import {
  addDays,
  businessDayIndexKeyBoundsForRange,
  businessMonthRangeYmd,
  formatBusinessDateYmd,
  getApiDateTimeMs,
  getBusinessTimeZone,
  getSlDayBoundsMs,
  normalizeStoredUpdatedAt,
  parseApiDateTime,
  previousBusinessYmd,
  setCachedBusinessTimeZone,
  syncTimestampToIdbUpdatedAt,
  toEpochMs,
  toIdbUpdatedAt,
} from './time'

// The cached zone is module state, so a zone left behind by one test would shift the expected
// instants of the next.
afterEach(() => setCachedBusinessTimeZone(null))

// A number above 1,000,000,000,000 counts milliseconds, a smaller one seconds, so both numeric
// rows name the same instant. The skipped 02:30 in New York is read with the offset from before
// the change, five hours, which gives 07:30 UTC, shown there as 03:30. The repeated 01:30 takes
// the earlier offset of four hours and becomes 05:30 UTC.
test.each([
  ['2024-05-10 10:30:00', undefined, '2024-05-10T05:00:00.000Z'],
  ['2024-05-10T10:30:00.123456', undefined, '2024-05-10T05:00:00.123Z'],
  ['2024-05-10T10:30:00Z', undefined, '2024-05-10T10:30:00.000Z'],
  ['2024-05-10T10:30:00+05:30', 'America/New_York', '2024-05-10T05:00:00.000Z'],
  ['2024-05-10 10:30:00+0530', 'America/New_York', '2024-05-10T05:00:00.000Z'],
  ['2024-05-10 10:30:00.5+00', undefined, '2024-05-10T10:30:00.500Z'],
  ['2024-05-10', undefined, '2024-05-09T18:30:00.000Z'],
  [1715330000, undefined, '2024-05-10T08:33:20.000Z'],
  [1715330000000, undefined, '2024-05-10T08:33:20.000Z'],
  // Clocks in New York go forward on 2024-03-10 at 2:00 and back on 2024-11-03 at 2:00.
  ['2024-03-10T01:59:59', 'America/New_York', '2024-03-10T06:59:59.000Z'],
  ['2024-03-10T02:30:00', 'America/New_York', '2024-03-10T07:30:00.000Z'],
  ['2024-03-10T03:00:00', 'America/New_York', '2024-03-10T07:00:00.000Z'],
  ['2024-11-03T01:30:00', 'America/New_York', '2024-11-03T05:30:00.000Z'],
  ['2024-11-03T02:00:00', 'America/New_York', '2024-11-03T07:00:00.000Z'],
  ['2024-02-30T10:00:00', undefined, undefined],
  ['+275760-09-13T00:00:00.000Z', undefined, undefined],
  ['soon', undefined, undefined],
  ['', undefined, undefined],
  [null, undefined, undefined],
  [Number.NaN, undefined, undefined],
])('%s in %s is %s', (value, zone, instant) => {
  expect(parseApiDateTime(value, zone)?.toISOString()).toBe(instant)
})

test.each([
  ['Asia/Colombo', '2024-05-10', '2024-05-09T18:30:00.000Z', '2024-05-10T18:29:59.999Z'],
  ['America/New_York', '2024-03-10', '2024-03-10T05:00:00.000Z', '2024-03-11T03:59:59.999Z'],
  ['America/New_York', '2024-11-03', '2024-11-03T04:00:00.000Z', '2024-11-04T04:59:59.999Z'],
  ['Australia/Sydney', '2024-10-06', '2024-10-05T14:00:00.000Z', '2024-10-06T12:59:59.999Z'],
  // Clocks in Havana go forward at midnight: the day starts at 1:00.
  ['America/Havana', '2024-03-10', '2024-03-10T05:00:00.000Z', '2024-03-11T03:59:59.999Z'],
])('in %s the day %s lasts from %s to %s', (zone, ymd, start, end) => {
  const bounds = getSlDayBoundsMs(ymd, zone)
  expect([bounds.startMs, bounds.endMs].map(ms => new Date(ms).toISOString())).toEqual([start, end])
  expect([bounds.startMs, bounds.endMs].map(ms => formatBusinessDateYmd(ms, zone))).toEqual([ymd, ymd])
  // One millisecond outside either bound must fall on the neighbouring day, so days join without
  // gap or overlap even when they last 23 or 25 hours.
  expect(formatBusinessDateYmd(bounds.startMs - 1, zone)).toBe(previousBusinessYmd(ymd, zone))
  expect(formatBusinessDateYmd(bounds.endMs + 1, zone)).toBe(addDays(ymd, 1))
})

test('day and month steps keep to the calendar', () => {
  expect(addDays('2024-12-31', 1)).toBe('2025-01-01')
  expect(previousBusinessYmd('2024-03-01')).toBe('2024-02-29')
  // The end is day 0 of the following month, which is the last day of this one; December works
  // too, because the month then runs over into the next year.
  expect(businessMonthRangeYmd('2024-02-10')).toEqual({ start: '2024-02-01', end: '2024-02-29' })
  expect(businessMonthRangeYmd('2024-12-10')).toEqual({ start: '2024-12-01', end: '2024-12-31' })
})

test('index bounds cover UTC text and local text of the day, and nothing when there is no day', () => {
  // Keys are compared as text. The day starts at 18:30 UTC on 9 May, which sorts before local
  // midnight, and ends at 18:30 UTC on 10 May, which sorts before the local midnight of 11 May, so
  // each bound takes the wider of the two.
  expect(businessDayIndexKeyBoundsForRange('2024-05-10')).toMatchObject({
    lower: '2024-05-09T18:30:00.000Z',
    upperExclusive: '2024-05-11T00:00:00.000',
  })
  expect(businessDayIndexKeyBoundsForRange('2024-05-10', '2024-05-12')).toMatchObject({
    lower: '2024-05-09T18:30:00.000Z',
    upperExclusive: '2024-05-13T00:00:00.000',
    endMs: Date.parse('2024-05-12T18:29:59.999Z'),
  })
  expect(businessDayIndexKeyBoundsForRange('no day')).toEqual({
    lower: null,
    upperExclusive: null,
    startMs: 0,
    endMs: 0,
  })
})

describe('stored times', () => {
  test('zone-less text is business time, but UTC in what the sync interface sends', () => {
    expect(toIdbUpdatedAt('2024-05-10T10:30:00.123456')).toBe('2024-05-10T05:00:00.123Z')
    expect(syncTimestampToIdbUpdatedAt('2024-05-10T10:30:00.123456')).toBe('2024-05-10T10:30:00.123Z')
    expect(syncTimestampToIdbUpdatedAt('2024-05-10T10:30:00+05:30')).toBe('2024-05-10T05:00:00.000Z')
    // Here a number already counts milliseconds, whereas parseApiDateTime would multiply this one
    // by 1000.
    expect(getApiDateTimeMs(1715330000)).toBe(1715330000)
    // No date lies so far away, and whoever writes it as one would fail.
    expect(getApiDateTimeMs(-1e300)).toBe(0)
  })

  test.each([
    ['2024-05-10 10:30:00', '2024-05-10T10:30:00Z'],
    ['2024-05-10T10:30:00+0530', '2024-05-10T05:00:00Z'],
    ['2024-05-10T10:30:00-05:00', '2024-05-10T15:30:00Z'],
    [new Date(5), '1970-01-01T00:00:00.005Z'],
    ['', '1970-01-01T00:00:00Z'],
    ['soon', '1970-01-01T00:00:00Z'],
  ])('a change made at %s is compared as %s', (value, instant) => {
    expect(toEpochMs(value)).toBe(Date.parse(instant))
  })

  // In the second row the UTC reading is ten minutes from the reference, beyond the limit of
  // three. The business reading is 5:40 away, within 15 minutes of Colombo's 5:30 offset, so the
  // text still counts as UTC. In the third row the business reading is one minute away, so it
  // stands.
  test.each([
    ['2024-05-10T05:00:00', '2024-05-10T05:01:00Z', '2024-05-10T05:00:00.000Z'],
    ['2024-05-10T05:00:00', '2024-05-10T05:10:00Z', '2024-05-10T05:00:00.000Z'],
    ['2024-05-10T10:30:00', '2024-05-10T05:01:00Z', '2024-05-10T05:00:00.000Z'],
    ['2024-05-10T10:30:00+0000', null, '2024-05-10T10:30:00.000Z'],
    ['', null, ''],
  ])('the stored time %s beside %s means %s', (stored, reference, repaired) => {
    expect(normalizeStoredUpdatedAt(stored, reference)).toBe(repaired)
  })
})

test('a business brings its zone until the device forgets it', () => {
  // A blank name counts as missing, so the second field is used, trimmed.
  setCachedBusinessTimeZone({ timezone: ' ', time_zone: ' Europe/Paris ' })
  expect(getBusinessTimeZone()).toBe('Europe/Paris')
  // A zone passed in wins for this call only and leaves the cached one alone.
  expect(getBusinessTimeZone({ timezone: 'Asia/Tokyo' })).toBe('Asia/Tokyo')
  setCachedBusinessTimeZone(null)
  expect(getBusinessTimeZone('')).toBe('Asia/Colombo')
})
