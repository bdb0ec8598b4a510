import { formatApiDateNumeric } from '../time/dateDisplay'
import { addDays, formatBusinessDateYmd, isCalendarDay } from '../time/time'

// Days of the ledger are YYYY-MM-DD texts and are compared as such: they stay the same day in every zone.

/** A payment for a later day is only planned. */
export function statusForDate(day: string, today = formatBusinessDateYmd()): 'Pending' | 'Completed' {
  return day > today ? 'Pending' : 'Completed'
}

/** The Monday of the day's week; empty for what is no day. */
export function mondayOf(day: string): string {
  if (!isCalendarDay(day)) return ''
  return addDays(day, -((new Date(`${day}T00:00:00Z`).getUTCDay() + 6) % 7))
}

/** "04.03.2024 - 10.03.2024", or the one day that is known. */
export function formatDateRange(start: string, end: string): string {
  const days = new Set([start, end].map(day => formatApiDateNumeric(day)).filter(Boolean))
  return [...days].join(' - ') || 'Unknown period'
}
