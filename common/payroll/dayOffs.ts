/*
 * Counts and lists the calendar days of day-offs and tells which are running or still to come.
 * Days are compared as YYYY-MM-DD text, whose order is that of the dates.
 */
import type { DayOffFields } from '../records/fields/payroll'
import { addDays } from '../time/time'
import { isCancelled } from './loans'

const DAY_MS = 86_400_000

/** Both days count. */
export type Days = Required<Pick<DayOffFields, 'start_date' | 'end_date'>>

/**
 * 10 to 14 March is a difference of 4, plus 1, so 5 days. An unreadable date gives NaN, which
 * becomes 1, as does a reversed range.
 */
export const inclusiveDayCount = ({ start_date, end_date }: Days) =>
  Math.max(1, (Date.parse(end_date) - Date.parse(start_date)) / DAY_MS + 1 || 1)

export const coversDay = ({ start_date, end_date }: Days, day: string) => start_date <= day && day <= end_date

export function listDatesInRange(start: string, end: string): string[] {
  const days: string[] = []
  // A blank start, or an end before the start, gives an empty list.
  for (let day = start; day && day <= end; day = addDays(day, 1)) days.push(day)
  return days
}

export function summarizeDayOffs(dayOffs: readonly (Days & { status: string })[], today: string) {
  const active = dayOffs.filter(one => !isCancelled(one))
  return {
    activeCount: active.length,
    ongoingCount: active.filter(one => coversDay(one, today)).length,
    upcomingCount: active.filter(one => one.start_date > today).length,
  }
}
