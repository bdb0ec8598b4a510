/**
 * Server times, instants and business days. Days are cut in the business's own time zone, whatever zone the
 * device's clock is set to.
 *
 * The cached zone belongs to the one business a device works in. The server serves many: it passes the zone.
 */

export const DEFAULT_BUSINESS_TZ = 'Asia/Colombo'

export type TimeValue = Date | number | string
type ZoneRecord = { timezone?: string | null; time_zone?: string | null }
/** A zone's name, a business record, or nothing for the zone of the signed-in business. */
export type ZoneArgument = string | ZoneRecord | null

export type DayBounds = {
  startMs: number
  /** The day's last millisecond. */
  endMs: number
  ymd: string
}

export type IndexKeyBounds = {
  lower: string | null
  upperExclusive: string | null
  startMs: number
  endMs: number
}

const DAY_MS = 86_400_000
const MIN_EPOCH_MS = 1_000_000_000_000

let cachedZone = ''

function zoneOf(record: ZoneRecord): string {
  return record.timezone?.trim() || record.time_zone?.trim() || ''
}

export function getBusinessTimeZone(zone?: ZoneArgument): string {
  const given = typeof zone === 'string' ? zone.trim() : zone ? zoneOf(zone) : ''
  return given || getCachedBusinessTimeZone()
}

export function getCachedBusinessTimeZone(): string {
  return cachedZone || DEFAULT_BUSINESS_TZ
}

export function setCachedBusinessTimeZone(business: ZoneRecord | null | undefined): void {
  cachedZone = business ? zoneOf(business) || DEFAULT_BUSINESS_TZ : ''
}

/** Formatters are slow to build and used for every row of a list, so each zone has one, whatever its capitals. */
const wallClocks = new Map<string, Intl.DateTimeFormat>()

/** What clock and calendar in the zone show at an instant, as the UTC time that reads the same. */
function wallClockMs(instantMs: number, zone: string): number {
  const key = zone.toLowerCase()
  let clock = wallClocks.get(key)
  if (!clock) {
    clock = new Intl.DateTimeFormat('en-US', {
      timeZone: zone,
      calendar: 'gregory',
      numberingSystem: 'latn',
      hourCycle: 'h23',
      year: 'numeric',
      month: 'numeric',
      day: 'numeric',
      hour: 'numeric',
      minute: 'numeric',
      second: 'numeric',
    })
    wallClocks.set(key, clock)
  }
  const [month = 1, day = 1, year = 1970, hour = 0, minute = 0, second = 0] = (
    clock.format(instantMs).match(/\d+/g) ?? []
  ).map(Number)
  return Date.UTC(year, month - 1, day, hour, minute, second)
}

function offsetMs(instantMs: number, zone: string): number {
  return wallClockMs(instantMs, zone) - Math.floor(instantMs / 1000) * 1000
}

/**
 * The instant at which the zone's clocks show this wall time. A time that a clock change repeats means its first
 * occurrence; one that it skips moves forward by the change.
 */
function instantOfWallClock(wallMs: number, zone: string): number {
  const before = offsetMs(wallMs - DAY_MS, zone)
  const after = offsetMs(wallMs + DAY_MS, zone)
  const first = wallMs - before
  if (before === after || offsetMs(first, zone) === before) return first
  const second = wallMs - after
  return offsetMs(second, zone) === after ? second : first
}

const ISO_INSTANT = /^\d{4}-\d\d-\d\dT[\d:.]+Z$/
const ZONE_SUFFIX = /:\d{2}(?:\.\d+)?\s*([+-]\d{2})(?::?(\d{2}))?$/
const WALL_TIME = /^(\d{4}-\d{2}-\d{2})(?:[T\s]\s*(\d{1,2}):(\d{2})(?::(\d{2})(?:\.(\d+))?)?)?/

/** The instant of a text that names its zone (`Z`, `+05:30`, `+0530`, `+05`); NaN for one that is unreadable, null without zone. */
function readZonedText(text: string): number | null {
  const iso = text.replace(/^(\d{4}-\d{2}-\d{2})\s+(?=\d)/, '$1T')
  if (/z$/i.test(iso)) return Date.parse(iso)
  const offset = ZONE_SUFFIX.exec(iso)
  if (!offset) return null
  const bare = iso.replace(/(?:(?<!\s)\s+)?[+-]\d{2}(?::?\d{2})?$/, '')
  return Date.parse(`${bare}${offset[1]}:${offset[2] ?? '00'}`)
}

/** What a zone-less text shows, as the UTC time that reads the same; NaN when it is no date. */
function readWallText(text: string): number {
  const match = WALL_TIME.exec(text)
  if (!match) return Number.NaN
  const [, ymd, hour = '0', minute = '00', second = '00', fraction = ''] = match
  const millis = fraction.slice(0, 3).padEnd(3, '0')
  return isCalendarDay(ymd ?? '')
    ? Date.parse(`${ymd}T${hour.padStart(2, '0')}:${minute}:${second}.${millis}Z`)
    : Number.NaN
}

/** Days are written with four digits of the year, in every zone. */
const [FIRST_MS, LAST_MS] = [Date.UTC(100, 0, 2), Date.UTC(9999, 11, 30)]

/** No date lies further from 1970. */
const MOST_MS = 8.64e15

const toValidDate = (ms: number): Date | null => (ms >= FIRST_MS && ms <= LAST_MS ? new Date(ms) : null)

/** Reads a time as the server or an old record writes it: text without a zone is wall time of the business. */
export function parseApiDateTime(value: unknown, zone?: ZoneArgument): Date | null {
  if (value instanceof Date) return toValidDate(value.getTime())
  if (typeof value === 'number') return toValidDate(value > MIN_EPOCH_MS ? value : value * 1000)
  if (typeof value !== 'string') return null
  const text = value.trim()
  const zoned = readZonedText(text)
  if (zoned !== null) return toValidDate(zoned)
  const wallMs = readWallText(text)
  return Number.isNaN(wallMs) ? null : toValidDate(instantOfWallClock(wallMs, getBusinessTimeZone(zone)))
}

/** Epoch milliseconds, 0 when unreadable. Unlike in `parseApiDateTime` a number already counts milliseconds. */
export function getApiDateTimeMs(value: unknown, zone?: ZoneArgument): number {
  if (typeof value === 'number' && Math.abs(value) <= MOST_MS) return value
  // As every record has it; lists and reports ask this of each row.
  if (typeof value === 'string' && ISO_INSTANT.test(value)) return Date.parse(value) || 0
  return parseApiDateTime(value, zone)?.getTime() ?? 0
}

/** Epoch milliseconds of a time whose zone-less text is UTC, as in changes and snapshots; 0 when unreadable. */
export function toEpochMs(value: unknown): number {
  if (typeof value === 'number') return value
  if (value instanceof Date) return value.getTime() || 0
  if (typeof value !== 'string') return 0
  const text = value.trim()
  return (readZonedText(text) ?? readWallText(text)) || 0
}

export function nowIsoUtc(): string {
  return new Date().toISOString()
}

export function toIdbUpdatedAt(value?: unknown): string {
  return parseApiDateTime(value)?.toISOString() ?? nowIsoUtc()
}

/** As `toIdbUpdatedAt`, for times of the sync interface, whose full zone-less text is UTC. */
export function syncTimestampToIdbUpdatedAt(value?: unknown): string {
  const utcMs = typeof value === 'string' ? utcReadingMs(value) : 0
  return utcMs ? new Date(utcMs).toISOString() : toIdbUpdatedAt(value)
}

function utcReadingMs(text: string): number {
  const full = /^\s*\d{4}-\d{2}-\d{2}[T\s]\s*\d{1,2}:\d{2}:\d{2}/.test(text)
  return full && readZonedText(text.trim()) === null ? readWallText(text.trim()) || 0 : 0
}

/**
 * Repairs a stored `updated_at` without zone. Older rows hold UTC or business time in the same form; which one it
 * is shows in the distance to a reference time of the same change.
 */
export function normalizeStoredUpdatedAt<T>(stored: T, reference?: unknown): T | string {
  if (stored === null || stored === undefined || String(stored).trim() === '') return stored
  if (typeof stored !== 'string' || readZonedText(stored.trim()) !== null) return toIdbUpdatedAt(stored)
  const businessMs = getApiDateTimeMs(stored)
  const utcMs = utcReadingMs(stored)
  const referenceMs = getApiDateTimeMs(reference)
  if (referenceMs > 0 && utcMs > 0 && Math.abs(referenceMs - utcMs) < 180_000) {
    return new Date(utcMs).toISOString()
  }
  const colomboOffsetMs = 19_800_000
  const apartMs = referenceMs - businessMs
  if (referenceMs > 0 && businessMs > 0 && Math.abs(apartMs - colomboOffsetMs) <= 900_000) {
    return new Date(utcMs || businessMs + colomboOffsetMs).toISOString()
  }
  return toIdbUpdatedAt(stored)
}

/** Whether a day or time lies in a year that no shop has known or will: most sums with it would fail. */
export function isBeyondReach(text: string): boolean {
  const [, year] = /^\s*([+-]?\d{4,})-\d/.exec(text) ?? []
  return year !== undefined && !(Number(year) >= 1900 && Number(year) <= 9999)
}

export function isCalendarDay(text: string): boolean {
  if (!/^\d{4}-\d{2}-\d{2}$/.test(text)) return false
  const ms = Date.parse(`${text}T12:00:00Z`)
  return !Number.isNaN(ms) && new Date(ms).toISOString().startsWith(text)
}

/** The business day of an instant as YYYY-MM-DD, empty when there is none. A day given as text is that day in every zone. */
export function formatBusinessDateYmd(date: TimeValue = new Date(), zone?: ZoneArgument): string {
  if (typeof date === 'string' && isCalendarDay(date.trim())) return date.trim()
  const instant = typeof date === 'number' ? toValidDate(date) : parseApiDateTime(date, zone)
  if (!instant) return ''
  return new Date(wallClockMs(instant.getTime(), getBusinessTimeZone(zone))).toISOString().slice(0, 10)
}

export const formatSlDateYmd = formatBusinessDateYmd

/** "2026-03-05T08:00" by the business's clock, as a date-and-time field takes it; empty for what is no time. */
export function formatBusinessMinute(value: unknown): string {
  const instant = parseApiDateTime(value)
  if (!instant) return ''
  return new Date(wallClockMs(instant.getTime(), getBusinessTimeZone())).toISOString().slice(0, 16)
}

export function addDays(ymd: string, days: number): string {
  if (!isCalendarDay(ymd)) return ymd
  return new Date(Date.parse(`${ymd}T00:00:00Z`) + days * DAY_MS).toISOString().slice(0, 10)
}

/** The Monday of the day's week; empty for what is no day. */
export function mondayOf(ymd: string): string {
  if (!isCalendarDay(ymd)) return ''
  return addDays(ymd, -((new Date(`${ymd}T00:00:00Z`).getUTCDay() + 6) % 7))
}

export function previousBusinessYmd(date?: TimeValue, zone?: ZoneArgument): string {
  return addDays(formatBusinessDateYmd(date, zone), -1)
}

export function businessMonthRangeYmd(date?: TimeValue, zone?: ZoneArgument): { start: string; end: string } {
  const ymd = formatBusinessDateYmd(date, zone)
  if (!ymd) return { start: ymd, end: ymd }
  const [year = 0, month = 0] = ymd.split('-').map(Number)
  return { start: `${ymd.slice(0, 8)}01`, end: new Date(Date.UTC(year, month, 0)).toISOString().slice(0, 10) }
}

export function getSlDayBoundsMs(date?: TimeValue, zone?: ZoneArgument): DayBounds {
  const ymd = formatBusinessDateYmd(date, zone)
  if (!ymd) return { startMs: 0, endMs: Date.now(), ymd: '' }
  // A day ends where the next one starts; on the days of a clock change that is not after 24 hours.
  return {
    startMs: getApiDateTimeMs(ymd, zone),
    endMs: getApiDateTimeMs(addDays(ymd, 1), zone) - 1,
    ymd,
  }
}

export function getSlTodayBoundsMs(zone?: ZoneArgument): DayBounds {
  return getSlDayBoundsMs(new Date(), zone)
}

function businessDayIndexKeyBounds(date?: TimeValue, zone?: ZoneArgument): IndexKeyBounds {
  const { startMs, endMs, ymd } = getSlDayBoundsMs(date, zone)
  if (!ymd || startMs < 0 || endMs < startMs) {
    return { lower: null, upperExclusive: null, startMs: 0, endMs: 0 }
  }
  return {
    lower: smaller(new Date(startMs).toISOString(), `${ymd}T00:00:00.000`),
    upperExclusive: larger(new Date(endMs + 1).toISOString(), `${addDays(ymd, 1)}T00:00:00.000`),
    startMs,
    endMs,
  }
}

/**
 * Records hold times as UTC text with Z and, from older versions, as local text without zone. These bounds cover
 * both and are therefore wider than the days: filter what they yield by `startMs` and `endMs`.
 */
export function businessDayIndexKeyBoundsForRange(
  from?: TimeValue | null,
  to?: TimeValue | null,
  zone?: ZoneArgument,
): IndexKeyBounds {
  const first = businessDayIndexKeyBounds(from ?? undefined, zone)
  const last = businessDayIndexKeyBounds(to ?? from ?? undefined, zone)
  return {
    lower: smaller(first.lower, last.lower),
    upperExclusive: larger(first.upperExclusive, last.upperExclusive),
    startMs: Math.min(first.startMs, last.startMs),
    endMs: Math.max(first.endMs, last.endMs),
  }
}

function smaller(a: string | null, b: string | null): string | null {
  return a !== null && (b === null || a < b) ? a : b
}

function larger(a: string | null, b: string | null): string | null {
  return a !== null && (b === null || a > b) ? a : b
}
