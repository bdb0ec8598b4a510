import { creditCentsOf, isCreditMethod } from '../../../common/customers/credit'
import { readCents, sumOf } from '../../../common/money'
import type { CashEntry } from '../../../common/records/fields/registers'
import { isServerId } from '../../../common/records/ids'
import type { Kind, ShopRecord } from '../../../common/records/kinds'
import {
  changeEntries,
  countedEntries,
  entryKeyOf,
  isOfEdit,
  movedCents,
  movedUntil,
  PART_PAYMENT,
  partKeyOf,
  readCashEntries,
  reasonOfEdit,
} from '../../../common/register/registerCash'
import {
  applyRegisterNumberToRow,
  extractRegisterNumber,
  REGISTER_FIELDS,
  registerRefsOf,
  wasSoldAtRegister,
} from '../../../common/register/registers'
import { normalizePaymentMethod, splitPaymentAmount } from '../../../common/sale/classification'
import { isPaidWithGoods } from '../../../common/sale/returnValue'
import { ORDER_BILL_ID } from '../../../common/shop/orders'
import { hasPermission } from '../../../common/staff/permissions'
import { plainText } from '../../../common/text/cleanText'
import { getApiDateTimeMs } from '../../../common/time/time'
import { findMemberById } from '../../accounts/rights'
import type { Queries } from '../../database/database'
import { pauses } from '../../http/pauses'
import { type RecordRow, toRecord } from '../read'
import { without } from '../without'
import type { NewRow, RecordWriter } from '../write'
import { countedMs, DAY_MS, isClosed, isUncounted, madeMs } from './closeFigures'
import type { Fields } from './effects'

/** What lies in a drawer, or went out of it, as these records say. */
export const IN_A_DRAWER: readonly Kind[] = ['sales', 'customer_payments', 'expenses']

const numberFrom = (name: unknown) => extractRegisterNumber(name) ?? `REG-${name}`

/**
 * Server and devices find what was paid at a register by its number, from its opening on. Whatever else a new record
 * calls its register, and whatever day its till believed it to be, its money must lie in a drawer.
 */
export async function putIntoDrawers(records: RecordWriter, kind: Kind, rows: NewRow[]): Promise<void> {
  if (kind === 'cash_registers')
    for (const row of rows) {
      // Not every letter is the same in small for the database as here.
      const name = String(row.register_number || row.local_id || '').replace(UNSEEN, '')
      if (name) row.register_number = numberFrom(name)
    }
  if (!IN_A_DRAWER.includes(kind)) return
  const found = new Map<string, ShopRecord[]>()
  for (const row of rows) {
    await putIntoDrawer(records, row, found)
    if (kind !== 'expenses') row.names_no_register = extractRegisterNumber(row) === null || undefined
  }
}

async function putIntoDrawer(
  records: RecordWriter,
  row: NewRow,
  found: Map<string, ShopRecord[]>,
): Promise<void> {
  const names = registerRefsOf(row)
  const putInto = (drawer: Fields | undefined) =>
    Object.assign(row, applyRegisterNumberToRow(null, { ...row, ...namesOf(drawer) }))
  if (names.length === 0) {
    putInto(await findOwnDrawer(records, row))
    return
  }
  const number = extractRegisterNumber(row) ?? ''
  const isNamed =
    /^REG-[\w-]+$/i.test(number) &&
    row.cash_register_id === number &&
    REGISTER_FIELDS.every(name => !row[name] || row[name] === number)
  const isOld = getApiDateTimeMs(row.created_at) < records.time.getTime() - DAY_MS
  if (isNamed && !isOld) return
  const key = `${row.branch_id} ${names}`
  const registers = found.get(key) ?? (await findNamed(records, row, names))
  found.set(key, registers)
  if (!isNamed) putInto(registers[0])
  // Older registers may share a number. One that is still on its way was opened lately, too.
  const openedMs = Math.min(
    ...registers.map(({ opened_at }) => getApiDateTimeMs(opened_at)),
    records.time.getTime(),
  )
  if (getApiDateTimeMs(row.created_at) < openedMs - DAY_MS)
    row.created_at = new Date(Math.max(openedMs, madeMs(row))).toISOString()
}

const namesOf = (register: Fields | undefined) =>
  register && { register_number: extractRegisterNumber(register) }

/**
 * Tills name the drawer of their cash. Where a bill or payment lacks it, the money lies in that of whoever took it: the one
 * of its time, which may be closed by now, or else the open one. Nobody would miss it else.
 */
export async function findOwnDrawer(
  records: RecordWriter,
  row: NewRow & Fields,
): Promise<Fields | undefined> {
  if (!(await isTakenAtTill(records, row))) return undefined
  const takers = [row.cashier_id, row.created_by, row.sent_by].filter(isServerId).map(String)
  const drawers = await records.query<Fields>(
    `select data->>'register_number' as register_number, data->>'status' as status,
            data->>'opened_at' as opened_at, data->>'closed_at' as closed_at
       from cash_registers
      where business_id = $1 and branch_id = $2 and deleted_at is null
        and (data->>'cashier_id' = any($3) or data->>'created_by' = any($3))
      order by array_position($3, data->>'cashier_id'), id desc`,
    [row.business_id, row.branch_id, takers],
  )
  const takenMs = getApiDateTimeMs(row.created_at)
  const openedMs = ({ opened_at }: Fields) => getApiDateTimeMs(opened_at)
  const isOpen = (drawer: Fields) => !isClosed(drawer)
  return (
    drawers.find(
      one => openedMs(one) <= takenMs && (isOpen(one) || takenMs <= getApiDateTimeMs(one.closed_at)),
    ) ?? drawers.find(one => isOpen(one) && openedMs(one) <= takenMs + DAY_MS)
  )
}

async function isTakenAtTill(queries: Queries, row: Fields): Promise<boolean> {
  const { business_id, kind, created_by, sent_by } = row
  const sum = kind === 'sales' ? row.total_amount : row.amount
  const { cash = 0 } = splitPaymentAmount(row.payment_method, sum)
  if (cash === 0) return false
  if (kind === 'sales') return !(await isOfOrder(queries, row))
  if (kind !== 'customer_payments') return false
  // In the office it may go elsewhere. Anybody can send it in the name of a colleague.
  for (const id of new Set([created_by, sent_by ?? created_by])) {
    const member = await findMemberById(queries, Number(id) || 0, Number(business_id))
    if (!member || !hasPermission(member.role, member.grants, 'customers', 'add_payment')) return true
  }
  return false
}

/** No till has taken the money of an online order. */
export const isOfOrder = async (queries: Queries, bill: Fields) => Boolean(await findOrderOf(queries, bill))

/** In a restored backup it waits for the bill that a device gives back. */
export async function findOrderOf(queries: Queries, { business_id, id = null, local_id }: Fields) {
  const text = String(local_id ?? '')
  const orderId = Number.parseInt(text.slice(ORDER_BILL_ID.length), 10)
  if (!text.startsWith(ORDER_BILL_ID) || !isServerId(orderId)) return undefined
  const [order] = await queries.query<{ created_at: Date }>(
    `select created_at from shop_orders where business_id = $1 and id = $2
        and case when $3::bigint is null then bills = '[]' else bills @> jsonb_build_array(jsonb_build_object('id', $3)) end`,
    [business_id, orderId, id],
  )
  return order
}

/**
 * Tills sell into an open drawer only, so whoever makes up a bill of none has paid nothing. What another till has opened
 * may still be on its way.
 */
export async function liesInDrawer(records: RecordWriter, bill: Pick<ShopRecord, 'business_id'> & Fields) {
  const number = extractRegisterNumber(bill)
  if (!number && !bill.names_no_register) return !(await isOrderUnpaid(records, bill))
  const drawers = 'select from cash_registers where business_id = $1 and branch_id = $2'
  const [found] = await records.query<{ is_there: boolean }>(
    number
      ? `select exists (${drawers} and lower(data->>'register_number') = $3) as is_there`
      : // Older shops have sold without any.
        `select not exists (${drawers}) as is_there`,
    [bill.business_id, bill.branch_id, ...(number ? [plainText(number)] : [])],
  )
  return found?.is_there === true
}

/** The bill of an online order is made before the money comes: with the goods, or at a till, whose drawer says so. */
async function isOrderUnpaid(records: RecordWriter, bill: Fields) {
  const orders = await records.query(
    `select from shop_orders where business_id = $1 and bills @> $2 and status <> 'completed'`,
    [bill.business_id, JSON.stringify([{ id: bill.id }])],
  )
  if (orders.length === 0) return false
  const taken = await takenForEdits(records, bill)
  const dueCents = readCents(bill.total_amount) - creditCentsOf(bill)
  return sumOf([...taken.values()], cents => cents) < dueCents
}

/** By what drawers name a move of money. */
type Move = readonly [name: 'reason' | 'local_id', value: string]

export const ofEdits = ({ sale_number }: Fields): Move => ['reason', reasonOfEdit(sale_number)]

/**
 * Tills move money between two drawers where one has taken it for a bill of the other. Each entry belongs to one move, so
 * that no money stands for two.
 */
export function moveOf(entry: CashEntry): Move {
  return isOfEdit(entry)
    ? ['reason', String(entry.reason)]
    : ['local_id', partKeyOf(String(entry.local_id || entryKeyOf(entry)))]
}

/** Change from the safe, say, was put in for no bill: nothing that goes out for one can be that. */
const paidForBills = (drawer: ShopRecord) =>
  countedEntries(drawer, 'cash_ins').filter(entry => entry.reason === PART_PAYMENT || isOfEdit(entry))

/** What a drawer lists of a move. Which part payments have ended only its whole lists tell. */
export function entriesOf(drawer: ShopRecord, move: Move) {
  const counted = { ...drawer, cash_ins: paidForBills(drawer) }
  return changeEntries(counted, entries => entries.filter(entry => isOfMove(entry, move)))
}

const isOfMove = (entry: CashEntry, move: Move) => moveOf(entry).join() === move.join()

/** The drawers of a branch that list entries of these moves. */
async function readMoved(queries: Queries, { business_id, branch_id }: Fields, moves: readonly Move[]) {
  const rows = await queries.query<RecordRow>(
    `select register.* from cash_registers register, lateral (select data::text as listed offset 0) as lists
      where business_id = $1 and branch_id = $2
        and exists (select from unnest($3::text[]) as names (name) where position(name in listed) > 0)`,
    // The other half may have a longer name.
    [business_id, branch_id, moves.map(([, value]) => JSON.stringify(value).slice(0, -1))],
  )
  return rows.map(row => toRecord<'cash_registers'>(row))
}

/** The same with no other entries. */
const drawersWith = async (queries: Queries, place: Fields, move: Move): Promise<ShopRecord[]> =>
  (await readMoved(queries, place, [move])).map(drawer => ({ ...drawer, ...entriesOf(drawer, move) }))

/** Of one move, in all drawers of a branch together. */
export interface MovedSum {
  /** In cents by method, below 0 where more has gone out than has come in. */
  left: Map<string, number>
  /** All cash that has gone out, whatever came in. */
  outCents: number
  isTaken: boolean
  /** Who says that his drawer lacks it. */
  claimants: Set<unknown>
  /** Who says that its bill has ended where it was taken. */
  enders: Set<unknown>
}

export async function sumsOfMoves(
  queries: Queries,
  place: Fields,
  moves: readonly Move[],
): Promise<Map<string, MovedSum>> {
  const sums = new Map(
    moves.map((move): [string, MovedSum] => [
      move.join(),
      { left: new Map(), outCents: 0, isTaken: false, claimants: new Set(), enders: new Set() },
    ]),
  )
  const sumOfEntry = (entry: CashEntry) => sums.get(moveOf(entry).join())
  const add = (entry: CashEntry, method: string, cents: number) => {
    const left = sumOfEntry(entry)?.left
    left?.set(method, (left.get(method) ?? 0) + cents)
  }
  const pause = pauses()
  for (const drawer of await readMoved(queries, place, moves)) {
    await pause()
    // What goes in or out is cash, whatever else it is called.
    for (const entry of paidForBills(drawer)) add(entry, 'cash', movedCents({ cash_ins: [entry] }))
    for (const entry of readCashEntries(drawer.other_takings)) {
      const method = normalizePaymentMethod(entry.method)
      // No drawer expects cash that stands there, nor what comes with the goods.
      if (method !== 'cash' && !isPaidWithGoods(method)) add(entry, method, readCents(entry.amount))
    }
    for (const entry of readCashEntries(drawer.cash_ins)) {
      const sum = sumOfEntry(entry)
      if (sum) sum.isTaken = true
    }
    for (const entry of readCashEntries(drawer.cash_outs)) {
      const cents = movedCents({ cash_outs: [entry] })
      add(entry, 'cash', cents)
      const sum = sumOfEntry(entry)
      if (sum) sum.outCents -= cents
      sum?.claimants.add(entry.sent_by ?? entry.created_by)
    }
    for (const entry of readCashEntries(drawer.ended_parts)) {
      const sum = sumOfEntry(entry)
      sum?.enders.add(entry.sent_by ?? entry.created_by)
      if (sum) sum.isTaken = true
    }
  }
  return sums
}

/** What drawers have taken in all for edits of a bill, in cents by method. */
export async function takenForEdits(queries: Queries, bill: Fields): Promise<Map<string, number>> {
  const move = ofEdits(bill)
  return (await sumsOfMoves(queries, bill, [move])).get(move.join())?.left ?? new Map()
}

/**
 * What an edit says was paid for an online order, in cents by method, and no drawer has taken. What was paid ahead, by bank
 * say, lies in none.
 */
export const missingForEdits = async (queries: Queries, bill: Fields) =>
  missingOf(bill, await takenForEdits(queries, bill))

function missingOf(bill: Fields, taken: Map<string, number>): [string, number][] {
  const first = Object(bill.original_bill_data)
  const ordered = splitPaymentAmount(first.payment_method, first.total_amount)
  return Object.entries(splitPaymentAmount(bill.payment_method, bill.total_amount)).map(
    ([method, amount]) => {
      const isAhead = method !== 'cash' && !isPaidWithGoods(method)
      const ahead = isAhead ? readCents(ordered[method]) : 0
      return [method, Math.max(0, readCents(amount) - ahead - (taken.get(method) ?? 0))]
    },
  )
}

export const UNPAID_ORDER = ', an online order that no till was paid for'

/** A till that is paid for an online order edits its bill, and its drawer says so. */
export async function isUnpaidOrder(queries: Queries, bill: Fields): Promise<boolean> {
  if (!(await isOfOrder(queries, bill))) return false
  const taken = await takenForEdits(queries, bill)
  const missing = missingOf(bill, taken)
  // A single rupee in a drawer pays for no order.
  return (
    missing.every(([method]) => (taken.get(method) ?? 0) <= 0) ||
    missing.some(([method, cents]) => cents > 0 && !isCreditMethod(method))
  )
}

/** The cash of a move that counts of other drawers have held, or will, or that is told to lie there since. */
export async function countedElsewhere(
  queries: Queries,
  drawer: Pick<ShopRecord, 'id'> & Fields,
  move: Move,
  /** `isPaidIn`: whatever has gone out again. */
  { isCounted = false, isPaidIn = false } = {},
): Promise<number> {
  const others = (await drawersWith(queries, drawer, move))
    .filter(one => one.id !== drawer.id)
    // An open one may be closed without that money, unless it was counted when it was taken up again.
    .map(one =>
      isCounted && !isClosed(one) ? { ...one, ...movedUntil(one, getApiDateTimeMs(one.recalled_at)) } : one,
    )
  return sumOf(others, one =>
    // One that has closed by itself expects all of it, and so does its account.
    isCounted && one.closed_uncounted ? movedCents(one) : heldIn(isPaidIn ? { ...one, cash_outs: [] } : one),
  )
}

function heldIn(drawer: ShopRecord): number {
  if (!isClosed(drawer)) return movedCents(drawer)
  if (isUncounted(drawer)) return 0
  // What came after the close and says that it was there before was not if the drawer lacks as much.
  const late = changeEntries(movedUntil(drawer, countedMs(drawer)), entries =>
    entries.filter(({ late_no }) => late_no),
  )
  const lackingCents = Math.min(Math.max(0, movedCents(late)), Math.max(0, -readCents(drawer.difference)))
  return movedCents(drawer) - lackingCents
}

/** Devices write some names with characters that nobody sees. */
const UNSEEN = /[^\x21-\x7e]/g

async function findNamed(
  records: RecordWriter,
  { business_id, branch_id = null }: NewRow,
  names: string[],
): Promise<ShopRecord[]> {
  const seen = names.map(name => name.replace(UNSEEN, ''))
  const numbers = seen.map(name => numberFrom(name).toLowerCase())
  const rows = await records.query<RecordRow>(
    `select * from cash_registers
      where business_id = $1 and branch_id = $2 and deleted_at is null
        and (id::text = any($3) or lower(local_id) = any($3) or lower(data->>'register_number') = any($4))`,
    [business_id, branch_id, seen, numbers],
  )
  const registers = rows.map(row => toRecord<'cash_registers'>(row))
  // The id that a device gave to one may be the number of another.
  const numbered = registers.filter(({ register_number }) => numbers.includes(plainText(register_number)))
  return numbered.length > 0 ? numbered : registers
}

/**
 * What lies in a drawer stays there, and no later change puts a bill or payment into one. Another drawer that pays for its
 * edit says so itself. An expense may turn out to have come out of the till.
 */
export const keptInDrawer = (kind: Kind, record: ShopRecord, changes: Fields): Fields =>
  IN_A_DRAWER.includes(kind) && (kind !== 'expenses' || wasSoldAtRegister(record))
    ? without(changes, REGISTERS)
    : changes
const REGISTERS = new Set<string>([...REGISTER_FIELDS, 'registerNumber', 'cashRegisterId'])
