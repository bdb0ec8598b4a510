/*
 * Works out the ranges of days that reports cover, compare and chart. Days are handled as
 * YYYY-MM-DD texts throughout, whose alphabetical order is their order in time, so comparing and
 * cutting texts is enough. A Period adds an anchor and a unit to its days, and stepPeriod uses
 * these to find its neighbour. The remaining functions need just the start and end.
 */
import { addDays, businessMonthRangeYmd, mondayOf } from '../time/time'

/** Business days as YYYY-MM-DD; both belong to it. */
export interface Days {
  start: string
  end: string
}

export interface Period extends Days {
  /** The day from which single days are stepped. */
  anchor: string
  unit: 'day' | 'week' | 'month'
}

const DAY_MS = 86_400_000

export const dayPeriod = (day: string): Period => ({ start: day, end: day, anchor: day, unit: 'day' })

function weekPeriod(day: string): Period {
  const monday = mondayOf(day)
  return { start: monday, end: addDays(monday, 6), anchor: monday, unit: 'week' }
}

function monthPeriod(day: string): Period {
  const month = businessMonthRangeYmd(day)
  return { ...month, anchor: month.start, unit: 'month' }
}

/** Each gives its period for today's day. */
export const QUICK_RANGES: Record<string, (today: string) => Period> = {
  Today: dayPeriod,
  Yesterday: today => dayPeriod(addDays(today, -1)),
  'This Week': weekPeriod,
  'Last Week': today => weekPeriod(addDays(today, -7)),
  'This Month': monthPeriod,
  'Last Month': today => stepPeriod(monthPeriod(today), -1),
  'This Year': today => ({ ...dayPeriod(`${today.slice(0, 4)}-01-01`), end: today }),
  'Last Year': today => {
    // The unit stays 'day' with 1 January as anchor, so a step from a year leads to a single day,
    // not to another year.
    const year = Number(today.slice(0, 4)) - 1
    return { ...dayPeriod(`${year}-01-01`), end: `${year}-12-31` }
  },
}

/**
 * Weeks and months step one day past their edge and take the whole unit around that day. From
 * March back, the day before 1 March lies in February, so the length of a month never matters.
 */
export function stepPeriod({ start, end, anchor, unit }: Period, by: 1 | -1): Period {
  if (unit === 'day') return dayPeriod(addDays(anchor, by))
  return (unit === 'week' ? weekPeriod : monthPeriod)(addDays(by > 0 ? end : start, by))
}

/**
 * Both ends count: 1 to 3 March is 2 + 1 = 3 days. Such dates are parsed as UTC, so no clock
 * change disturbs the division.
 */
const countDays = ({ start, end }: Days) => (Date.parse(end) - Date.parse(start)) / DAY_MS + 1

/** As many days right before it: a month is not compared with the calendar's month before. */
export const previousDays = (days: Days): Days => ({
  start: addDays(days.start, -Math.max(1, countDays(days))),
  end: addDays(days.start, -1),
})

/** A single day is shown after the nine before it. */
export const chartDays = ({ start, end }: Days): Days => ({
  start: start === end ? addDays(start, -9) : start,
  end,
})

/**
 * An end before the start gives an empty list.
 */
export const listDays = (days: Days) =>
  Array.from({ length: Math.max(0, countDays(days)) }, (_, place) => addDays(days.start, place))

/**
 * An empty day sorts before any date and so lies outside.
 */
export const isWithin = (day: string, { start, end }: Days) => day >= start && day <= end

export const monthOf = (day: string) => day.slice(0, 7)

export type Grouping = 'month' | 'day' | 'none'

/**
 * Two days across the end of a month are already grouped by month. Within one month, 10 days stay
 * ungrouped and 11 are grouped by day.
 */
export function getDrillGroupingMode(days: Days): Grouping {
  if (monthOf(days.start) < monthOf(days.end)) return 'month'
  return countDays(days) > 10 ? 'day' : 'none'
}

/**
 * Growth from 0 has no percentage and is shown as 100 or -100. Dividing by the absolute value
 * keeps the direction right after a loss: from -200 to -100 is 50, not -50.
 */
export function computeTrendPct(current: number, previous: number): number {
  if (previous === 0) return current === 0 ? 0 : 100 * Math.sign(current)
  return ((current - previous) / Math.abs(previous)) * 100
}
