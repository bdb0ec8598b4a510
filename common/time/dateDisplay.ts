import {
  formatBusinessDateYmd,
  getBusinessTimeZone,
  isCalendarDay,
  parseApiDateTime,
  previousBusinessYmd,
  type ZoneArgument,
} from './time'

// Dates and times for people, on screens, bills and receipts.

const HOUR_MS = 3_600_000

const formatters = new Map<string, Intl.DateTimeFormat>()

/** Formatters are slow to build and used for every row of a list, so each is built once. */
function dateFormatter(locale: string, options: Intl.DateTimeFormatOptions): Intl.DateTimeFormat {
  const key = (locale + JSON.stringify(options)).toLowerCase()
  let formatter = formatters.get(key)
  if (!formatter) {
    formatter = new Intl.DateTimeFormat(locale, options)
    formatters.set(key, formatter)
  }
  return formatter
}

/** 10.05.2024, or nothing for an unreadable value. A plain day is no instant and stays the day it names. */
export function formatApiDateNumeric(value: unknown, zone?: ZoneArgument): string {
  const text = typeof value === 'string' ? value.trim() : ''
  if (/^\d{4}-\d{2}-\d{2}$/.test(text)) return isCalendarDay(text) ? dotted(text) : ''
  const instant = parseApiDateTime(value, zone)
  return instant ? dotted(formatBusinessDateYmd(instant, zone)) : ''
}

function dotted(ymd: string): string {
  return ymd.split('-').reverse().join('.')
}

// A date has this one form, whatever length these names promise.
export const formatNumericDate = formatApiDateNumeric
export const formatApiDateShort = formatApiDateNumeric
export const formatApiDateLong = formatApiDateNumeric

type ClockOptions = Pick<Intl.DateTimeFormatOptions, 'hour' | 'minute' | 'second' | 'hour12'>

function clockTime(instant: Date, locale: string, options: ClockOptions, zone?: ZoneArgument): string {
  const { hour12, ...others } = options
  const clock = dateFormatter(locale, {
    hour: '2-digit',
    minute: '2-digit',
    ...others,
    // `hour12: false` would show midnight as 24:00 in English.
    ...(hour12 === false ? { hourCycle: 'h23' as const } : { hour12 }),
    timeZone: getBusinessTimeZone(zone),
  })
  // Some platforms put a narrow blank before AM and PM, which receipt printers cannot print.
  return clock.format(instant).replaceAll('\u202f', ' ')
}

/** Unlike in server times a number always counts milliseconds. */
function readShownTime(value: unknown): Date | null {
  return parseApiDateTime(typeof value === 'number' && value > 0 ? new Date(value) : value)
}

/** 03:45 PM, or nothing for an unreadable value. */
export function formatApiTimeShort(value: unknown): string {
  const instant = readShownTime(value)
  return instant ? clockTime(instant, 'en-US', { hour12: true }) : ''
}

/** 10.05.2024 · 03:45 PM. */
export function formatApiDateTime(
  value: unknown,
  { timeZone, ...clock }: ClockOptions & { timeZone?: ZoneArgument } = {},
): string {
  const instant = parseApiDateTime(value, timeZone)
  if (!instant) return 'N/A'
  return `${formatApiDateNumeric(instant, timeZone)} · ${clockTime(instant, 'en-US', clock, timeZone)}`
}

/** 10.05.2024 · 03:45 pm, with the time only when the value has one. */
export function formatApiDateDotTime(value: unknown): string {
  const date = formatApiDateNumeric(value)
  const instant = /\d{1,2}:\d{2}/.test(String(value)) && readShownTime(value)
  return date && instant ? `${date} · ${clockTime(instant, 'en-IN', { hour12: true })}` : date
}

/** How long ago, as the activity list says it. */
export function formatActivityTime(value: unknown): string {
  try {
    const instant = readShownTime(value)
    if (!instant) return ''
    const ageMs = Date.now() - instant.getTime()
    // A moment ahead of this device's clock is now; more than that is a time to show as it is.
    if (ageMs >= -60_000 && ageMs < HOUR_MS) {
      const minutes = Math.max(0, Math.floor(ageMs / 60_000))
      return minutes === 0 ? 'Just now' : `${minutes} min ago`
    }
    const day = formatBusinessDateYmd(instant)
    const today = formatBusinessDateYmd()
    const isRecent = ageMs < 0 || day === today || day === previousBusinessYmd(today)
    return isRecent ? formatApiTimeShort(instant) : formatApiDateTime(instant, { hour12: true })
  } catch {
    // The zone of a stored business may be one that this device does not know.
    return ''
  }
}
