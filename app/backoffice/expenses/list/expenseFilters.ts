/*
 * Turns a choice of days, texts and sorting into the expenses to show, and adds up their cents. A
 * preset first becomes a start and an end day in daysOf; filterExpenses then widens those days to
 * milliseconds, drops what does not match and sorts the rest by a numeric rank. Times are read
 * through timeOf, whose NaN for a missing or unreadable time is treated differently by filter,
 * sorting and today's total. Nothing is stored here, and the lists passed in are not changed.
 */
import { readCents, sumOf } from '../../../../common/money'
import { plainText } from '../../../../common/text/cleanText'
import { formatApiDateNumeric } from '../../../../common/time/dateDisplay'
import {
  addDays,
  businessMonthRangeYmd,
  formatBusinessDateYmd,
  getSlDayBoundsMs,
  mondayOf,
  parseApiDateTime,
} from '../../../../common/time/time'
import type { Expense } from '../../../data/expenses/expenses'

export type Preset = 'today' | 'yesterday' | 'week' | 'month' | 'all' | 'custom'
export type Sort = 'newest' | 'oldest' | 'amount_desc' | 'amount_asc'

/** An empty text leaves nothing out. */
export interface Filters {
  preset: Preset
  start: string
  end: string
  search: string
  category: string
  method: string
  register: string
  sort: Sort
}

export const timeTextOf = (expense: Expense) => expense.expense_date || expense.created_at

/**
 * NaN stands for no usable time. Any comparison with it is false, and callers rely on that.
 */
export const timeOf = (expense: Expense) => parseApiDateTime(timeTextOf(expense))?.getTime() ?? Number.NaN

/**
 * Both days are inclusive: a week begun on 2026-06-29 ends six days later, on 2026-07-05. For all
 * and custom both days come back empty, so a custom range has to be filled in by the caller.
 */
export function daysOf(preset: Preset, today = formatBusinessDateYmd()) {
  const days = (start: string, end = start) => ({ preset, start, end })
  if (preset === 'today') return days(today)
  if (preset === 'yesterday') return days(addDays(today, -1))
  if (preset === 'week') return days(mondayOf(today), addDays(mondayOf(today), 6))
  return preset === 'month' ? { preset, ...businessMonthRangeYmd(today) } : days('')
}

export const thisMonth = (): Filters => ({
  ...daysOf('month'),
  search: '',
  category: '',
  method: '',
  register: '',
  sort: 'newest',
})

/**
 * Measured against thisMonth. The search text does not count, and start and end are judged only
 * through the preset.
 */
export const isNarrowed = ({ preset, category, method, register, sort }: Filters) =>
  Boolean(category || method || register) || preset !== 'month' || sort !== 'newest'

/**
 * The Set makes one day of two equal ones, so a single day is not shown as a range. With either
 * end missing there is no range to print.
 */
export function rangeLabel({ preset, start, end }: Filters): string {
  if (preset === 'all') return 'all dates'
  return start && end
    ? [...new Set([start, end])].map(day => formatApiDateNumeric(day)).join(' – ')
    : 'selected dates'
}

/**
 * The fields are joined with spaces into one text. An amount goes in as it is stored, so 90.5 is
 * found by 90.5 but not by 90.50.
 */
const SEARCHED = [
  ...(['category', 'description', 'notes', 'vendor_name', 'employee_name'] as const),
  ...(['expense_number', 'receipt_number', 'payment_method', 'amount'] as const),
]

/**
 * Sorting is by ascending rank, so the descending orders negate their value. NaN would upset the
 * comparison, so an unusable time ranks 0: after the dated expenses under newest, whose ranks are
 * negative for times since 1970, and before them under oldest.
 */
const RANKS: Record<Sort, (expense: Expense) => number> = {
  newest: expense => -timeOf(expense) || 0,
  oldest: expense => timeOf(expense) || 0,
  amount_desc: expense => -readCents(expense.amount),
  amount_asc: expense => readCents(expense.amount),
}

/**
 * An expense has to pass every filter that is set. One without a payment method counts as cash.
 * One with no time at all passes only when neither day is set. The rank is worked out once per
 * expense before sorting, and equal ranks keep their incoming order.
 */
export function filterExpenses(expenses: readonly Expense[], filters: Filters): Expense[] {
  const { start, end, category, method, register, sort } = filters
  const search = filters.search.trim().toLowerCase()
  const fromMs = start ? getSlDayBoundsMs(start).startMs : -Infinity
  const toMs = end ? getSlDayBoundsMs(end).endMs : Infinity
  // A time that cannot be read is neither too early nor too late.
  const isInDays = (expense: Expense) =>
    timeTextOf(expense) ? !(timeOf(expense) < fromMs || timeOf(expense) > toMs) : !start && !end
  const wordsOf = (expense: Expense) => SEARCHED.map(field => expense[field] ?? '').join(' ')
  return expenses
    .filter(
      expense =>
        (!category || expense.category?.trim() === category) &&
        (!method || (plainText(expense.payment_method) || 'cash') === plainText(method)) &&
        (!register || expense.register_number === register) &&
        (!search || wordsOf(expense).toLowerCase().includes(search)) &&
        isInDays(expense),
    )
    .map(expense => ({ expense, rank: RANKS[sort](expense) }))
    .sort((a, b) => a.rank - b.rank)
    .map(({ expense }) => expense)
}

export const centsOf = (expenses: readonly Expense[]) => sumOf(expenses, expense => readCents(expense.amount))

/**
 * An expense whose time is missing or unreadable fails both comparisons and is left out, whereas
 * filterExpenses can let it through.
 */
export function todayCents(expenses: readonly Expense[]): number {
  const { startMs, endMs } = getSlDayBoundsMs()
  return centsOf(expenses.filter(expense => timeOf(expense) >= startMs && timeOf(expense) <= endMs))
}
