import { setImmediate as othersTurn } from 'node:timers/promises'
import { readCents, toRupees } from '../../../common/money'
import type { CashRegisterFields, CountChange, HeldSum } from '../../../common/records/fields/registers'
import type { ShopRecord } from '../../../common/records/kinds'
import { incomeFieldsOf, named, sumFieldsOf } from '../../../common/register/closeFields'
import { movedUntil } from '../../../common/register/registerCash'
import { storedCashOf } from '../../../common/register/registerReport'
import {
  type RegisterFigures,
  registerFigures,
  summarizeRegister,
} from '../../../common/register/registerSummary'
import { plainText } from '../../../common/text/cleanText'
import { readNumber } from '../../../common/text/numbers'
import { readStoredList } from '../../../common/text/storedJson'
import { getApiDateTimeMs } from '../../../common/time/time'
import type { Queries } from '../../database/database'
import { pauses, withPauses } from '../../http/pauses'
import { DATA_OF_SUMS, readKnown } from '../read'
import type { RecordWriter } from '../write'
import type { Fields } from './effects'

export const DAY_MS = 86_400_000

export const timeOrNone = (time: unknown) => (time === 'null' || time === '' ? null : time)
export const isClosed = (register: ShopRecord | Fields) =>
  register.status === 'closed' || Boolean(timeOrNone(register.closed_at))

/** What was paid at a register, as far as it is here, deleted or not: in all, or from a moment on. Nothing leaves its drawer. */
export async function readTakings(
  records: Queries & Partial<Pick<RecordWriter, 'known'>>,
  kind: 'sales' | 'customer_payments' | 'expenses',
  { business_id, branch_id, opened_at, register_number }: ShopRecord,
  from?: unknown,
): Promise<ShopRecord[]> {
  // The opening has the time of its till, whose clock may run ahead of that of the bills.
  const fromMs = Math.max(0, getApiDateTimeMs(from) || getApiDateTimeMs(opened_at) - DAY_MS)
  const number = plainText(register_number)
  return readKnown(
    records,
    kind,
    `business_id = $1 and branch_id = $2 and created_at >= $3 and lower(data->>'cash_register_id') = $4`,
    [business_id, branch_id, new Date(fromMs), number],
    DATA_OF_SUMS,
  )
}

export function hasItsBills(closed: ShopRecord, sales: readonly ShopRecord[] = []): boolean {
  const counted = readNumber(closed.total_sales_count)
  return counted !== null && sales.length >= counted + Number(closed.refunds_count ?? 0)
}

/** Some devices send a close without a sum, and say no more. */
export const isUncounted = (register: ShopRecord) =>
  Boolean(register.closed_uncounted) || storedCashOf(register).counted === null

/** By the server's clock, where that of its till was off. */
export const madeMs = ({ made_at, created_at }: Fields) => getApiDateTimeMs(made_at ?? created_at)
/** What nobody has counted holds all that ever comes. */
export const countedMs = ({ closed_uncounted, counted_at, closed_at }: Fields) =>
  closed_uncounted ? Number.POSITIVE_INFINITY : getApiDateTimeMs(counted_at ?? closed_at)
function editedMs({ original_bill_data }: ShopRecord): number {
  const { edit_made_at, edited_at } = Object(original_bill_data)
  return getApiDateTimeMs(edit_made_at ?? edited_at)
}
const deletedMs = ({ deleted_at, delete_made_at }: ShopRecord) =>
  getApiDateTimeMs(deleted_at && (delete_made_at ?? deleted_at))
const earlierSums = ({ earlier_sums }: ShopRecord) =>
  readStoredList<Fields & { until: string; no?: number; changed_by?: number }>(earlier_sums)

/** What an expense or a payment keeps for the counts before a change of its money, which held what it said until then. */
export function keptForCounts(
  record: ShopRecord,
  { deleted_at, first_sum }: Fields,
  until: string,
  changed_by: number,
  no: number,
): Fields {
  if (deleted_at) return { delete_made_at: until }
  if (!first_sum) return {}
  const isBefore = (sum: { until: string }) => getApiDateTimeMs(sum.until) < getApiDateTimeMs(until)
  const earlier = earlierSums(record).filter(isBefore)
  // A change that comes later may have been made before one that is known: then that one says what stood there.
  const { amount, payment_method = null } = earlierSums(record).find(sum => !isBefore(sum)) ?? record
  return { earlier_sums: [...earlier, { until, no, amount, payment_method, changed_by }] }
}

type Taken = Record<'sales' | 'customerPayments' | 'expenses', ShopRecord[]>

const inEach = (
  { sales, customerPayments, expenses }: Taken,
  change: (rows: ShopRecord[]) => ShopRecord[],
): Taken => ({
  sales: change(sales),
  customerPayments: change(customerPayments),
  expenses: change(expenses),
})

/** All that was paid into a drawer or out of it, as far as it is here. */
export async function readTaken(records: RecordWriter, register: ShopRecord): Promise<Taken> {
  const [sales, customerPayments, expenses] = await Promise.all([
    readTakings(records, 'sales', register),
    readTakings(records, 'customer_payments', register),
    readTakings(records, 'expenses', register),
  ])
  return { sales, customerPayments, expenses }
}

/** What of it a count of that time has found. */
async function takenBy(timeMs: number, taken: Taken): Promise<Taken> {
  const counted: Taken = { sales: [], customerPayments: [], expenses: [] }
  const pause = pauses()
  for (const kind of Object.values(TAKEN))
    for (const row of taken[kind]) {
      if (madeMs(row) <= timeMs) counted[kind].push(asCounted(row, timeMs))
      await pause()
    }
  return counted
}

/** What a count of that time should have found, as it was known then, or with what was mistyped put right since. */
export async function figuresAt(
  timeMs: number,
  register: ShopRecord,
  taken: Taken,
  { withCorrections = false } = {},
): Promise<RegisterFigures> {
  const isBefore = (row: ShopRecord) => madeMs(row) <= timeMs
  const counted = await takenBy(timeMs, taken)
  // An edit that leaves the total alone moves no money.
  const current = new Map(taken.sales.map(row => [row.id, row]))
  const asPaid = (row: ShopRecord) => {
    const now = current.get(row.id) ?? row
    return now.total_amount === row.total_amount && !now.deleted_at ? now : row
  }
  const corrected = withCorrections && {
    sales: counted.sales.map(asPaid),
    expenses: taken.expenses.filter(isBefore),
    customerPayments: taken.customerPayments.filter(isBefore),
  }
  return withPauses(
    registerFigures({ ...register, ...movedUntil(register, timeMs) }, { ...counted, ...corrected }),
  )
}

/** An edit that was made after the count was paid elsewhere, and what was deleted after it was still there. */
function asCounted(row: ShopRecord, timeMs: number): ShopRecord {
  const [isEdited, isDeleted] = [editedMs(row) > timeMs, deletedMs(row) > timeMs]
  const earlier = earlierSums(row).find(({ until }) => getApiDateTimeMs(until) > timeMs)
  // A drawer has thousands, and copies of them would take longer than their sum.
  if (!isEdited && !isDeleted && !earlier) return row
  const { total_amount = row.total_amount, payment_method = row.payment_method } = Object(
    isEdited && row.original_bill_data,
  )
  return { ...row, total_amount, payment_method, ...earlier, deleted_at: isDeleted ? null : row.deleted_at }
}

const NOTHING: Taken = { sales: [], customerPayments: [], expenses: [] }

const TAKEN = { sales: 'sales', customer_payments: 'customerPayments', expenses: 'expenses' } as const

/** One sum alone may come about by a sale and its refund, too. */
const saysTheSame = (closed: ShopRecord, figures: RegisterFigures) =>
  Object.entries(sumFieldsOf(figures)).every(([name, sum]) => (readNumber(closed[name]) ?? sum) === sum)

/** Each costs a look at the whole drawer, of which everybody's sales wait for the end. */
const MOST_TIMES = 50
const MOST_LOOKED_AT = 200_000

/**
 * Clocks differ, and a slow one may be right again when its close arrives: the count held what came before it if the sums
 * that its device has sent are those of just that.
 */
async function timeOfCount(closed: ShopRecord, taken: Taken): Promise<number> {
  const saidMs = countedMs(closed)
  const rows = Object.values(taken).flat()
  const later = rows
    .flatMap(row => [
      ...[madeMs(row), editedMs(row), deletedMs(row)],
      ...earlierSums(row).map(({ until }) => getApiDateTimeMs(until)),
    ])
    .filter(ms => ms > saidMs)
    .sort((a, b) => a - b)
  const most = Math.min(MOST_TIMES, MOST_LOOKED_AT / rows.length)
  const times = [saidMs, ...later.slice(0, most), ...later.slice(-1)]
  for (const ms of times) {
    if (saysTheSame(closed, await figuresAt(ms, closed, taken))) return ms
    await othersTurn()
  }
  return saidMs
}

/**
 * A close says what its device knew, and its sums follow the bills and expenses that are here: otherwise money could be
 * taken and nothing would be missing. Some of the bills that the device has counted may still be on their way; until then
 * what it says has come in stands. What a till that did not know of the close has moved after it lay in no count.
 */
export async function figuresOfClose(
  records: RecordWriter,
  closed: ShopRecord,
  late: readonly ShopRecord[] = [],
): Promise<Fields> {
  const taken = await readTaken(records, closed)
  const { expected, counted: cash } = storedCashOf(closed)
  const lateIds = new Set(late.map(({ id }) => id))
  const heard = inEach(taken, rows => rows.filter(({ id }) => !lateIds.has(id)))
  const isNew = late.length === 0 || !closed.counted_at
  const latestMs = records.time.getTime() + DAY_MS
  const countMs = Math.min(isNew ? await timeOfCount(closed, heard) : countedMs(closed), latestMs)
  const untilMs = countMs || Number.POSITIVE_INFINITY
  const all = await withPauses(registerFigures(closed, taken))
  await othersTurn()
  const known = await figuresAt(untilMs, closed, taken)
  await othersTurn()

  const sums = sumFieldsOf(known)
  const saidIn = readCents(expected) + paidOutCents({ ...sums, total_expenses: 0, ...closed })
  const isComplete = hasItsBills(closed, (await takenBy(untilMs, taken)).sales)
  const expectedCents = isComplete
    ? readCents(known.expectedBalance)
    : Math.max(readCents(known.expectedBalance), saidIn - paidOutCents(sums))
  const difference = toRupees(readCents(cash) - expectedCents)
  const sinceCents = readCents(all.expectedBalance) - readCents(known.expectedBalance)
  return {
    ...shouldHold(records, closed, expectedCents + sinceCents, late.length === 0 ? expectedCents : undefined),
    ...(countMs > 0 && { counted_at: closed.closed_uncounted ? null : new Date(countMs).toISOString() }),
    ...(late.length === 0 && { closed_no: records.lastNumber(closed.business_id) + 1 }),
    cash_after_close: toRupees(sinceCents),
    ...sums,
    edited_bills_count: all.editedBillsCount,
    ...(!isComplete && incomeAsSaid(closed, incomeFieldsOf(known))),
    ...named(toRupees(expectedCents), 'expected_balance', 'expected_cash'),
    ...(cash !== null && named(difference, 'difference', 'cash_difference')),
  }
}

/** What has left a drawer without any bill, as its close says. */
const paidOutCents = ({ total_expenses, cash_out_total, cash_in_total }: Fields) =>
  readCents(total_expenses) + readCents(cash_out_total) - readCents(cash_in_total)

/** The device's own count of its bills, if it has sent one, tells later whether all of them are here. */
function incomeAsSaid(
  { total_sales_count, sales_by_method, ...closed }: ShopRecord,
  here: Record<string, number>,
): Fields {
  const most = Object.entries(here).map(([name, value]) => [
    name,
    Math.max(value, readNumber(closed[name]) ?? value),
  ])
  return { ...Object.fromEntries(most), total_sales_count, ...(sales_by_method ? { sales_by_method } : {}) }
}

/** What has gone into a closed drawer and out of it since its count, which stands. */
export async function cashSince(records: RecordWriter, closed: ShopRecord): Promise<Fields> {
  const taken = await readTaken(records, closed)
  const { expectedBalance } = await withPauses(registerFigures(closed, taken))
  const expectedCents = readCents(storedCashOf(closed).expected)
  const sinceCents = readCents(expectedBalance) - expectedCents
  return {
    cash_after_close: toRupees(sinceCents),
    ...shouldHold(records, closed, expectedCents + sinceCents),
  }
}

/** Whether it counts a drawer that is taken up again. Its sum says what that should hold from then on. */
export const isOfRecall = ({ right, adjustment }: CountChange) =>
  right === 'recall' || adjustment !== undefined

/** Older ones are put together, with the least of them. */
const MOST_SUMS = 200

/**
 * What a closed drawer should hold by all that is known, after which change. A new close has `shown` the first sum: what has
 * come to it since was in no count, nor what has come to light between two recalls and neither of them has shown.
 */
function shouldHold(
  records: RecordWriter,
  closed: ShopRecord,
  cents: number,
  shownCents?: number,
): Pick<CashRegisterFields, 'held_sums'> {
  const { count_changes, recall_cash_adjustment } = closed
  const { adjustment = recall_cash_adjustment, missing } =
    readStoredList<CountChange>(count_changes).findLast(isOfRecall) ?? {}
  const lessCents = Math.min(0, readCents(adjustment)) - readCents(recall_cash_adjustment)
  // The close before it has shown that much too much.
  const untoldCents = Math.min(lessCents, Math.max(0, lessCents + Math.min(0, readCents(missing))))
  const no = records.lastNumber(closed.business_id) + 1
  const now = { no, sum: toRupees(cents + untoldCents) }
  if (shownCents !== undefined) return { held_sums: [{ no, sum: toRupees(shownCents) }, now] }
  const sums = heldSumsOf(closed)
  if (sums.at(-1)?.sum === now.sum) return {}
  const [first, second, ...later] = sums
  const isFull = sums.length > MOST_SUMS && first && second
  const kept = isFull ? [{ ...first, sum: Math.min(first.sum, second.sum) }, ...later] : sums
  return { held_sums: [...kept, now] }
}

function heldSumsOf(closed: ShopRecord): readonly HeldSum[] {
  const known = readStoredList<HeldSum>(closed.held_sums)
  if (known.length > 0) return known
  // Older closes kept none.
  const cents = readCents(storedCashOf(closed).expected) + readCents(closed.cash_after_close)
  return [{ no: Number(closed.closed_no ?? 0), sum: toRupees(cents) }]
}

/** What a closed drawer should hold by what is known after a change, or with 0 as its close has shown. */
export function heldCentsAt(closed: ShopRecord, changeNo: number): number {
  const sums = heldSumsOf(closed)
  return readCents((sums.findLast(({ no }) => no <= changeNo) ?? sums[0])?.sum)
}

/**
 * How much was missing in a closed drawer after a change, and still is after a later one; below 0 where it held too much.
 * What the close itself has shown was missing before.
 */
export function missingBetween(drawer: ShopRecord, ...numbers: [number, number]): number {
  const countedCents = isUncounted(drawer) ? 0 : readCents(storedCashOf(drawer).counted)
  return Math.min(...numbers.map(number => heldCentsAt(drawer, number) - countedCents))
}

/** The cash that a record has brought into its drawer since a change, or below 0 has taken out of it. */
export function cashSinceChange(
  { register_number }: ShopRecord,
  { kind, created_no, change_no }: { kind: keyof typeof TAKEN; created_no: number; change_no: number },
  record: ShopRecord,
  sinceNo: number,
): number {
  const cashOf = (row: ShopRecord) =>
    readCents(
      summarizeRegister({ register_number: String(register_number) }, { ...NOTHING, [TAKEN[kind]]: [row] })
        .expectedBalance,
    )
  return cashOf(record) - (created_no > sinceNo ? 0 : cashOf(knownUntil(sinceNo, { ...record, change_no })))
}

/** Who has changed the money of a record last. */
export const lastChangerOf = (record: ShopRecord) =>
  record.deleted_by ?? earlierSums(record).at(-1)?.changed_by ?? Object(record.original_bill_data).edited_by

/** What was known of a record until a change. */
function knownUntil(changeNo: number, record: ShopRecord & { change_no: number }): ShopRecord {
  const isLate = (no: unknown) => Number(no) > changeNo
  const edits = readStoredList<Fields>(Object(record.original_bill_data).edits)
  const { no, ...paid } = edits.find(one => isLate(one.no)) ?? {}
  const { amount = record.amount, ...sum } = Object(earlierSums(record).find(({ no }) => isLate(no)))
  return {
    ...record,
    ...paid,
    ...('until' in sum && { amount, payment_method: sum.payment_method }),
    deleted_at: isLate(record.deleted_no ?? record.change_no) ? null : record.deleted_at,
  }
}
