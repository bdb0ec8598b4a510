/*
 * Gathers rows into weeks or months with their sums. groupRowsByPeriod makes a single pass and
 * looks only at the last group it opened, so its rows must come with the latest day first, as
 * buildAccountRows returns them. groupPendingRows splits its rows at today, groups the coming part
 * by period and puts the earlier part into one past-due group.
 */
import { sumOf } from '../../../../common/money'
import { addDays, businessMonthRangeYmd, formatBusinessDateYmd, mondayOf } from '../../../../common/time/time'
import { formatDateRange } from '../days'
import type { AccountTransactionRow } from './accountRows'

export type Grouping = 'week' | 'month' | 'none'

type Dated = Pick<AccountTransactionRow, 'day' | 'cents'>

export interface TransactionGroup<Row = AccountTransactionRow> {
  key: string
  label: string
  /** Of all its rows, whichever way they go. */
  totalCents: number
  items: Row[]
}

export const totalCentsOf = (rows: readonly Dated[]) => sumOf(rows, row => row.cents)

/** A week is counted in the month of its Monday. */
function weekGroupOf(day: string) {
  const start = mondayOf(day)
  // Counts the days since the Monday of the week that holds the first of the month. For a start of
  // 2024-03-04 that Monday is 2024-02-26, 7 days earlier, so the label says Week 2. Bare days
  // parse as UTC midnight, so clock changes cannot leave a fraction.
  const daysSinceWeekOne = (Date.parse(start) - Date.parse(mondayOf(`${start.slice(0, 8)}01`))) / 86_400_000
  const label = `${formatDateRange(start, addDays(start, 6))} · Week ${daysSinceWeekOne / 7 + 1}`
  return { key: `w-${start}`, start, label }
}

function monthGroupOf(day: string) {
  const { start, end } = businessMonthRangeYmd(day)
  return { key: day.slice(0, 7), start, label: formatDateRange(start, end) }
}

/** Of rows that come with the latest day first. Without a grouping the history is still paged by weeks. */
export function groupRowsByPeriod<Row extends Dated>(rows: readonly Row[], grouping: Grouping) {
  const groups: (TransactionGroup<Row> & { start: string })[] = []
  for (const row of rows) {
    // A row whose date could not be read joins no group and no group's sum.
    if (!row.day) continue
    let group = groups.at(-1)
    // A group's start is its earliest day: with a start of 2024-03-04, a row of that day still
    // joins, and one of 2024-02-27 opens the next group.
    if (!group || row.day < group.start) {
      group = { ...(grouping === 'month' ? monthGroupOf : weekGroupOf)(row.day), totalCents: 0, items: [] }
      groups.push(group)
    }
    group.items.push(row)
    group.totalCents += row.cents
  }
  return groups
}

/** What is dated today is not yet past due. */
export function groupPendingRows<Row extends Dated>(
  rows: readonly Row[],
  grouping: Grouping,
  today = formatBusinessDateYmd(),
): { futureGroups: TransactionGroup<Row>[]; pastGroup?: TransactionGroup<Row> } {
  const upcoming = rows.filter(row => row.day >= today)
  const futureGroups = groupRowsByPeriod(upcoming, grouping).map(group => ({
    ...group,
    key: `pending-${group.key}`,
  }))
  // An empty day would also compare as earlier than today, hence the separate test for it.
  const items = rows.filter(row => row.day && row.day < today)
  const [latest] = items
  if (!latest) return { futureGroups }
  // With the latest day first, the last item is the oldest and begins the range.
  const label = `Past due · ${formatDateRange((items.at(-1) ?? latest).day, latest.day)}`
  return {
    futureGroups,
    pastGroup: { key: 'pending-past-history', label, totalCents: totalCentsOf(items), items },
  }
}
