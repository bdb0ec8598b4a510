import { groupBy } from '../../../common/groupBy'
import { readCents, sumOf } from '../../../common/money'
import type { CashEntry, CountChange } from '../../../common/records/fields/registers'
import type { ShopRecord } from '../../../common/records/kinds'
import {
  countedEntries,
  isCardEntry,
  movedMs,
  readCashEntries,
  reasonOfEdit,
} from '../../../common/register/registerCash'
import { firstText, plainText } from '../../../common/text/cleanText'
import { readStoredList } from '../../../common/text/storedJson'
import { getApiDateTimeMs } from '../../../common/time/time'
import type { Queries } from '../../database/database'
import {
  cashSinceChange,
  countedMs,
  DAY_MS,
  isClosed,
  isOfRecall,
  isUncounted,
  lastChangerOf,
  madeMs,
  missingBetween,
} from '../../records/effects/closeFigures'
import { type RecordRow, toRecord } from '../../records/read'
import { isCounting, isWithin, type Span, type Stray, type Strays } from './strays'

/** So much of what a drawer should hold may be somebody's wrong change. */
const SMALL = 0.1

/** Cash that the count of its drawer has not held, by drawer. */
export async function findUncounted(queries: Queries, span: Span): Promise<Strays[]> {
  const found: Strays[] = []
  for (const drawer of await findLatest(queries, span)) {
    if (!isClosed(drawer) || Number(drawer.closed_no ?? 0) > span[2]) continue
    const strays = await findUncountedIn(queries, drawer, span)
    if (strays.length > 0 && (await isCounting(queries, drawer))) found.push(...strays)
  }
  return found
}

/** Those that have changed since. Older ones may share the number of a newer one, which has the cash. */
export async function findLatest(queries: Queries, [businessId, afterNo]: Span): Promise<ShopRecord[]> {
  const rows = await queries.query<RecordRow>(
    `select * from cash_registers drawer
      where business_id = $1 and change_no > $2
        and not exists (
          select from cash_registers newer
           where business_id = $1 and branch_id = drawer.branch_id
             and lower(data->>'register_number') = lower(drawer.data->>'register_number')
             and data->>'opened_at' > drawer.data->>'opened_at')
      order by id`,
    [businessId, afterNo],
  )
  return rows.map(row => toRecord<'cash_registers'>(row))
}

/** Its records have its number, and are no older than its opening, whose clock may run ahead. */
export const keysOf = ({ business_id, branch_id, register_number, opened_at }: ShopRecord) => [
  ...[business_id, branch_id, plainText(register_number)],
  new Date(getApiDateTimeMs(opened_at) - DAY_MS),
]

/**
 * A drawer should hold more than was counted, and than its close has shown was missing: something has come to it since. What
 * was sold before the count and is told only now was in it as an excess.
 */
async function findUncountedIn(queries: Queries, drawer: ShopRecord, span: Span): Promise<Strays[]> {
  const [, afterNo, untilNo] = span
  const knownCents = missingBetween(drawer, afterNo, untilNo)
  const newCents = missingBetween(drawer, untilNo, Number.POSITIVE_INFINITY) - Math.max(0, knownCents)
  // Of what made up for an excess, some may have been missing all the same.
  if (newCents <= Math.min(Math.max(0, -knownCents) / 2, SMALL * readCents(drawer.expected_balance)))
    return []
  let leftCents = newCents
  const strays: Strays[] = []
  const recalls = readStoredList<CountChange>(drawer.count_changes).filter(isOfRecall)
  /** Who has closed it with that in it. */
  const closersOf = (taken: Stray[]) => {
    const firstMs = Math.min(...taken.map(madeMs))
    const before = recalls.filter(({ at }) => getApiDateTimeMs(at) > firstMs)
    return [...before.flatMap(one => one.counted_by ?? []), drawer.closed_by ?? drawer.created_by]
  }
  const tell = (taken: Stray[], done?: Strays['done']) => {
    const mostCents = Math.min(
      leftCents,
      sumOf(taken, ({ cents }) => cents),
    )
    leftCents -= mostCents
    if (mostCents > 0)
      strays.push({
        title: 'Money in no count',
        drawer: String(drawer.register_number),
        done,
        // Who may have kept what only another till could tell of.
        also: { done: 'closed', people: closersOf(taken) },
        taken,
        mostCents,
      })
  }
  const late = await findLate(queries, drawer, span)
  tell(late.changed, 'changed after it')
  tell(late.since)
  // The count may have held these.
  tell(late.before)
  tell(
    [{ ...drawer, kind: 'cash_registers', cents: leftCents, sent_by: 0, created_by: 0 }],
    'changed after it',
  )
  return strays
}

/** What was changed since a count, or came after it, with a time of since or before it. */
type Late = Record<'changed' | 'since' | 'before', Stray[]>

interface Changed extends RecordRow {
  kind: 'expenses' | 'customer_payments' | 'sales'
  change_no: number
  created_no: number
}

/** What has brought cash into it since it was closed. */
async function findLate(queries: Queries, drawer: ShopRecord, span: Span): Promise<Late> {
  const [, afterNo, untilNo] = span
  const closedNo = Number(drawer.closed_no ?? 0)
  const fromNo = Math.max(afterNo, closedNo)
  const closedNoOf = ({ no, before }: CountChange) => Number(before?.closed_no ?? no ?? fromNo)
  const recalls = readStoredList<CountChange>(drawer.count_changes).filter(({ right }) => right === 'recall')
  /** What came before the close, and was not there to be counted, or not when the drawer was taken up again. */
  const sinceNoOf = ({ created_no }: Changed, madeMs: number) => {
    if (afterNo >= closedNo || created_no > closedNo) return fromNo
    if (madeMs > countedMs(drawer)) return 0
    const recall = recalls.find(({ at }) => madeMs <= getApiDateTimeMs(at))
    return Math.min(fromNo, recall ? closedNoOf(recall) : fromNo)
  }
  const rows = await queries.query<Changed>(
    `select * from records
      where business_id = $1 and branch_id = $2 and kind in ('sales', 'customer_payments', 'expenses')
        and lower(data->>'cash_register_id') = $3 and created_at >= $4 and created_no <= $5
        and (change_no > $6 or created_at > ($7::text)::timestamptz or data->>'made_at' > $7)
      order by id`,
    [...keysOf(drawer), untilNo, Math.min(fromNo, ...recalls.map(closedNoOf)), drawer.counted_at ?? null],
  )
  const late: Late = { changed: [], since: [], before: [] }
  const timeOf = (ms: number) => (isUncounted(drawer) || ms > countedMs(drawer) ? 'since' : 'before')
  const moved = new Set(movedSince(drawer, fromNo))
  const movedById = groupBy([...moved], ({ entry }) => entry.bill_id)
  const movedByReason = groupBy([...moved], ({ entry }) => entry.reason)
  const movedFor = ({ id, sale_number }: ShopRecord) =>
    new Set([...(movedById.get(id) ?? []), ...(movedByReason.get(reasonOfEdit(sale_number)) ?? [])])
  for (const row of rows) {
    const record = { ...toRecord(row), kind: row.kind }
    const sinceNo = sinceNoOf(row, madeMs(record))
    if (row.change_no <= sinceNo) continue
    const cents = cashSinceChange(drawer, row, record, sinceNo)
    // Tills move money between two drawers where one has taken it for a bill of the other.
    const ofBill = [...movedFor(record)].filter(one => moved.has(one))
    const allCents = cents + sumOf(ofBill, one => one.cents)
    // What stands there for a replaced edit nobody has sent: it came by the last one.
    const isOfBill = cents > 0 || ofBill.some(({ entry }) => entry.bill_id)
    if (isOfBill || allCents <= 0) for (const one of ofBill) moved.delete(one)
    if (!isOfBill || allCents <= 0) continue
    const stray = { ...record, cents: allCents }
    if (row.created_no > sinceNo) late[timeOf(madeMs(record))].push(stray)
    else late.changed.push({ ...stray, sent_by: lastChangerOf(record), deleted_by: null })
  }
  for (const { cents, entry } of moved)
    if (cents > 0 && isWithin(span, entry.late_no))
      late[timeOf(movedMs(entry))].push({
        ...{ ...drawer, kind: 'cash_registers', sent_by: entry.sent_by, cents },
        trouble: `"${firstText(entry.reason, 'cash in')}"`,
      })
  return late
}

interface Moved {
  cents: number
  entry: CashEntry
}

/** What came to it after a change since its close, and below 0 what went out. */
function movedSince(drawer: ShopRecord, changeNo: number): Moved[] {
  const lists = [
    [countedEntries(drawer, 'cash_ins'), 1],
    [readCashEntries(drawer.cash_outs), -1],
  ] as const
  return lists.flatMap(([entries, sign]) =>
    entries
      .filter(entry => Number(entry.late_no) > changeNo && !isCardEntry(entry))
      .map(entry => ({ entry, cents: sign * readCents(entry.amount) })),
  )
}
