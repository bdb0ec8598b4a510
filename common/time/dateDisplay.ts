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
  const key = locale + JSON.stringify(options)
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

export const formatNumericDate = formatApiDateNumeric

/** One date form everywhere: the locale that callers give is not used. */
export function formatApiDateShort(value: unknown, _locale?: string, zone?: ZoneArgument): string {
  return formatApiDateNumeric(value, zone)
}

export const formatApiDateLong = formatApiDateShort

function clockTime(
  instant: Date,
  locale: string,
  options: Intl.DateTimeFormatOptions,
  zone?: ZoneArgument,
): string {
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
function readShownTime(value: unknown, zone?: ZoneArgument): Date | null {
  return parseApiDateTime(typeof value === 'number' && value > 0 ? new Date(value) : value, zone)
}

/** 03:45 PM, or nothing for an unreadable value. */
export function formatApiTimeShort(value: unknown, locale = 'en-US', zone?: ZoneArgument): string {
  const instant = readShownTime(value, zone)
  if (!instant) return ''
  return clockTime(instant, locale, { hour12: true }, zone)
}

type ClockOptions = Omit<Intl.DateTimeFormatOptions, 'timeZone'> & { timeZone?: ZoneArgument }

/** 10.05.2024 · 03:45 PM. The options are for the time; the date has one form. */
export function formatApiDateTime(value: unknown, options: ClockOptions = {}): string {
  const { timeZone, year, month, day, weekday, ...clock } = options
  const instant = parseApiDateTime(value, timeZone)
  if (!instant) return 'N/A'
  return `${formatApiDateNumeric(instant, timeZone)} · ${clockTime(instant, 'en-US', clock, timeZone)}`
}

/** With the time only when the value has one. */
export function formatApiDateDotTime(value: unknown, locale = 'en-IN', zone?: ZoneArgument): string {
  const date = formatApiDateNumeric(value, zone)
  if (!date || !/\d{1,2}:\d{2}/.test(String(value))) return date
  return `${date} · ${formatApiTimeShort(value, locale, zone)}`
}

/** How long ago, as the activity list says it. */
export function formatActivityTime(value: unknown, zone?: ZoneArgument): string {
  try {
    const instant = readShownTime(value, zone)
    if (!instant) return ''
    const ageMs = Date.now() - instant.getTime()
    // A moment ahead of this device's clock is now; more than that is a time to show as it is.
    if (ageMs >= -60_000 && ageMs < HOUR_MS) {
      const minutes = Math.max(0, Math.floor(ageMs / 60_000))
      return minutes === 0 ? 'Just now' : `${minutes} min ago`
    }
    const day = formatBusinessDateYmd(instant, zone)
    const today = formatBusinessDateYmd(new Date(), zone)
    const isRecent = ageMs < 0 || day === today || day === previousBusinessYmd(today)
    return isRecent
      ? formatApiTimeShort(instant, 'en-US', zone)
      : formatApiDateTime(instant, { timeZone: zone, hour12: true })
  } catch {
    // The zone of a stored business may be one that this device does not know.
    return ''
  }
}
