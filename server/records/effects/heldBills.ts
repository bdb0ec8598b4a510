import type { ShopRecord } from '../../../common/records/kinds'
import { isPartPayment, type PartPayment, partEntryOf } from '../../../common/register/partPayments'
import {
  cashCentsOf,
  countedEntries,
  endKeyOf,
  mergeCashEntries,
  PART_PAYMENT,
  partKeyOf,
  readCashEntries,
} from '../../../common/register/registerCash'
import type { SalePayment } from '../../../common/sale/records'
import { readStoredList } from '../../../common/text/storedJson'
import type { Queries } from '../../database/database'
import { Refusal } from '../../http/refusal'
import type { NewRow, RecordWriter } from '../write'
import type { Effects, Fields } from './effects'
import { findAlike } from './find'
import { findOwnDrawer, sumsOfMoves } from './intoDrawers'
import { expectLateMovements } from './lateCash'
import { marksOf } from './registers'

/** A bill that was put aside is sold or thrown away once. Nothing that arrives later opens it again. */
export const heldBills: Effects = {
  async create(records, rows) {
    const bills: NewRow[] = []
    for (const row of rows)
      bills.push({
        ...row,
        ...(await toldPayments(records, row, row.payments, row.sent_by ?? row.created_by)),
        status: row.status || 'held',
        user_id: row.user_id ?? row.created_by ?? null,
      })
    return records.createAll(bills)
  },
  clashOf(bill, { status, close_id }) {
    if (!bill.deleted_at || close_id === bill.close_id) return undefined
    const told = `Held bill #${bill.id} was already ${bill.status} at another till.`
    if (status === 'retrieved') return `${told} Please check that it is not sold twice.`
    // Whoever deletes a bill hands back what was paid on it.
    const wasPaidOn = Object(bill.payments).partial_payments?.length > 0
    return status === 'deleted' && wasPaidOn
      ? `${told} Please check the money that was given back for it.`
      : undefined
  },
  async change(records, bill, sent, personId) {
    if (bill.deleted_at) return {}
    const told =
      'payments' in sent && (await toldPayments(records, bill, sent.payments, personId, paidOn(bill)))
    const changes = { ...sent, ...told }
    const isClosing = changes.deleted_at || ['deleted', 'retrieved'].includes(String(changes.status))
    if (!isClosing) return changes
    const status = changes.status === 'retrieved' ? 'retrieved' : 'deleted'
    return { ...changes, status, deleted_at: changes.deleted_at ?? new Date().toISOString() }
  },
  async afterChange(records, before, after, madeAt = records.time.toISOString()) {
    // Tills change a held bill only to end it.
    if (!before.deleted_at) await listParts(records, after, madeAt)
  },
}

const paidOn = ({ payments }: Fields) =>
  readStoredList<SalePayment>(Object(payments).partial_payments).filter(isPartPayment)

/** The part payments of these keys, the first that was told first: whoever holds a bill again sends them once more. */
export async function findPartPayments(
  queries: Queries,
  { business_id, branch_id }: Fields,
  keys: readonly unknown[],
): Promise<PartPayment[]> {
  if (keys.length === 0) return []
  const rows = await queries.query<{ part: PartPayment }>(
    `select part from held_bills, jsonb_path_query(data, '$.payments.partial_payments[*]') part
      where business_id = $1 and branch_id = $2 and part->>'local_id' = any($3) order by id`,
    [business_id, branch_id, keys.map(String)],
  )
  return rows.map(({ part }) => part).filter(isPartPayment)
}

const NO_DRAWER = 'REG-NONE'

/** For each its drawer is worked out anew. */
const MOST_PARTS = 100

/** A bill that was sold has used them up: no drawer has them for another one. All drawers are looked through for it once. */
async function findEnded(
  records: RecordWriter,
  place: Fields,
  parts: readonly PartPayment[],
): Promise<Set<unknown>> {
  if (parts.length === 0) return new Set()
  const moveOfPart = ({ local_id }: PartPayment) => ['local_id', partKeyOf(local_id)] as const
  const sums = await sumsOfMoves(records, place, parts.map(moveOfPart))
  const ended = parts.filter(part => {
    const sum = sums.get(moveOfPart(part).join())
    return sum !== undefined && sum.claimants.size + sum.enders.size > 0
  })
  return new Set(ended.map(({ local_id }) => local_id))
}

/**
 * Whoever tells of a payment first has taken it, and nobody makes another sum of it later or takes it off its bill. Without
 * a drawer it would be missing in that which ends the bill.
 */
async function toldPayments(
  records: RecordWriter,
  { local_id, ...place }: NewRow | ShopRecord,
  payments: unknown,
  personId: unknown,
  told: readonly PartPayment[] = [],
): Promise<Fields> {
  const toldIds = new Set<unknown>(told.map(({ local_id }) => local_id))
  const parts = readStoredList<SalePayment>(Object(payments).partial_payments).filter(
    part => !toldIds.has(part.local_id),
  )
  if (parts.length + told.length === 0) return {}
  if (parts.length + told.length > MOST_PARTS)
    throw new Refusal(413, `A bill can be paid in at most ${MOST_PARTS} parts. Please finish it.`)
  const sent_by = Number(personId)
  const known = await findPartPayments(
    records,
    place,
    parts.flatMap(part => part.local_id || []),
  )
  const firstOf = new Map<unknown, PartPayment>(known.toReversed().map(one => [one.local_id, one]))
  const ended = await findEnded(records, place, [...firstOf.values()])
  const partial_payments: SalePayment[] = [...told]
  for (const part of parts) {
    const first = firstOf.get(part.local_id)
    const { amount: total_amount, method: payment_method } = part
    const created_at = part.created_at ?? records.time.toISOString()
    const taken = { ...place, kind: 'sales' as const, payment_method, total_amount, created_at, sent_by }
    const drawer = first || part.register_number ? part : await findOwnDrawer(records, taken)
    partial_payments.push({
      ...{ ...part, sent_by },
      local_id: part.local_id || `${local_id}-${created_at}-${total_amount}`,
      register_number: String(drawer?.register_number ?? NO_DRAWER),
      ...first,
      ...(ended.has(first?.local_id) && { register_number: NO_DRAWER }),
    })
  }
  return { payments: { ...Object(payments), partial_payments } }
}

/**
 * What was paid on a bill that is no longer held lies in the drawer that took it, until that lists a sale or a return of
 * it. Tills list it there too, under the same key: where that says less than the bill, the bill is right.
 */
async function listParts(records: RecordWriter, bill: ShopRecord, held_until: string): Promise<void> {
  for (const part of paidOn(bill)) {
    const { register_number } = part
    const [drawer] = await findAlike(records, 'cash_registers', bill, { register_number })
    if (!drawer) continue
    const isEnded = readCashEntries(drawer.ended_parts).some(
      ({ local_id }) => local_id === endKeyOf(part.local_id),
    )
    const entry = { ...partEntryOf(part), ...(isEnded && { held_until }) }
    const list = entry.method === 'cash' ? 'cash_ins' : 'other_takings'
    const others = readCashEntries(drawer[list]).flatMap(one => {
      if (one.local_id !== part.local_id) return one
      // Other money of that name stays, under another one.
      return one.reason === PART_PAYMENT ? [] : { ...one, local_id: `${one.local_id}+` }
    })
    const marks = marksOf(records, drawer, part.sent_by ?? bill.sent_by ?? bill.created_by)
    const entries = mergeCashEntries(others, [{ ...entry, ...marks }])
    const countedIn = (entries: unknown) => cashCentsOf(countedEntries({ ...drawer, [list]: entries }, list))
    if (countedIn(drawer[list]) >= countedIn(entries)) continue
    const changed = await records.update('cash_registers', drawer, { [list]: entries })
    await expectLateMovements(records, { ...drawer, [list]: others }, changed)
  }
}
