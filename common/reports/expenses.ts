/*
 * Turns stored expense rows into report expenses and groups them by category or note.
 * toReportExpenses settles the texts, cents and business day first; groupExpenses then sums the
 * current and the previous expenses by the same field and compares them by name. Both periods must
 * therefore have gone through the same title casing, or their groups would not meet.
 */
import { readCents, sumOf } from '../money'
import { firstText } from '../text/cleanText'
import { getApiDateTimeMs } from '../time/time'
import { createDayTeller } from './bills'
import { computeTrendPct } from './period'

export interface ReportExpense {
  key: string
  category: string
  note: string
  cents: number
  atMs: number
  /**
   * Empty when no positive time can be read; such an expense falls within no period.
   */
  day: string
}

/** "tea" and "TEA" are one group. */
const inTitleCase = (text: string) => text.toLowerCase().replace(/(^|\s)\S/g, first => first.toUpperCase())

/** Newest first. */
export function toReportExpenses(rows: readonly Record<string, unknown>[], zone: string): ReportExpense[] {
  const dayOf = createDayTeller(zone)
  return rows
    .map(row => {
      const atMs = getApiDateTimeMs(row.expense_date || row.date || row.created_at || row.updated_at, zone)
      return {
        key: String(row.pk),
        category: inTitleCase(firstText(row.category, row.expense_type)) || 'Uncategorized',
        note: inTitleCase(firstText(row.notes, row.note)) || '(No notes)',
        cents: readCents(row.amount),
        atMs,
        day: dayOf(atMs),
      }
    })
    .sort((a, b) => b.atMs - a.atMs)
}

function sumBy(expenses: readonly ReportExpense[], field: 'category' | 'note') {
  const sums = new Map<string, { cents: number; count: number }>()
  for (const expense of expenses) {
    const { cents = 0, count = 0 } = sums.get(expense[field]) ?? {}
    sums.set(expense[field], { cents: cents + expense.cents, count: count + 1 })
  }
  return sums
}

/** Largest first, each with its share of all and its change since the period before. */
export function groupExpenses(
  expenses: readonly ReportExpense[],
  previous: readonly ReportExpense[],
  field: 'category' | 'note',
) {
  // A group missing here is compared with 0 and shows a trend of 100 when it has grown from
  // nothing. A group found only here gets no row.
  const before = sumBy(previous, field)
  // Of 300 and 100 cents the shares are 75 and 25 percent; a total of 0 gives a share of 0 instead
  // of dividing by it.
  const total = sumOf(expenses, expense => expense.cents)
  return [...sumBy(expenses, field)]
    .map(([name, { cents, count }]) => ({
      name,
      cents,
      count,
      sharePct: total && (cents / total) * 100,
      trendPct: computeTrendPct(cents, before.get(name)?.cents ?? 0),
    }))
    .sort((a, b) => b.cents - a.cents || a.name.localeCompare(b.name))
}
