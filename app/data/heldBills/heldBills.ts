import { readCents, sumOf, toRupees } from '../../../common/money'
import { newLocalId } from '../../../common/records/ids'
import { readSoundList, soundRecord } from '../../../common/records/soundRecord'
import { Refusal } from '../../../common/refusal'
import type { SalePayment } from '../../../common/sale/records'
import { readNumber } from '../../../common/text/numbers'
import { getApiDateTimeMs, nowIsoUtc } from '../../../common/time/time'
import { getCurrentUserContext } from '../../auth/scope'
import { recordKey } from '../../storage/database/records'
import type { TableRow } from '../../storage/database/schema'
import { writeTogether } from '../../storage/database/writeTogether'
import { isRecord } from '../../storage/outbox/payloadTimes'
import { queueChange } from '../../storage/outbox/queueChange'
import { queueRecordEdit } from '../../storage/outbox/unsyncedEdits'
import { getAllByIndex, getAllKeysByIndex } from '../../storage/reads/queries'
import { isClosedHeldBill, normaliseHeldBillRow } from '../merge/heldBills'
import { entitiesOf } from '../records/createRecord'
import { keepRows, readRowsByKeys } from '../records/keptRows'
import type { Identified } from '../records/links'
import { findShopRow } from '../records/shopRows'
import { belongsToScope, type PosScope, requirePosWriteScope } from '../tillScope'

type Fields = Record<string, unknown>

/** A cart that was put aside. It is closed once, as retrieved or deleted, and then stays as history. */
export type HeldBill = TableRow & {
  items: Fields[]
  customer: Fields | null
  /** Off the whole bill, beside the discounts of its lines. */
  discount_amount: number
  tax_amount: number
  total: number
  notes?: string | null
  payments: { partial_payments: readonly SalePayment[]; percent_off?: unknown }
}

interface BillToHold {
  _scope?: PosScope
  items: readonly { line_total: number }[]
  customer?: Fields | null
  discountAmount?: number
  taxAmount?: number
  notes?: string
  /** Money that was taken already, and the percent behind the discount: both come back with the bill. */
  partialPayments?: readonly SalePayment[]
  percentOff?: unknown
}

const STORES = ['tables', 'outbox'] as const

export async function saveHeldBill(bill: BillToHold): Promise<HeldBill> {
  const { business_id, branch_id, user_id } = requirePosWriteScope(await getCurrentUserContext(), bill._scope)
  if (bill.items.length === 0) throw new Refusal('Cannot hold an empty bill')
  const now = nowIsoUtc()
  const local_id = newLocalId()
  const data = buildHeldBillPayload(bill, local_id)
  const row = toHeldBill({
    ...data,
    pk: recordKey('held_bills', null, local_id),
    table: 'held_bills',
    entity: 'held_bill',
    id: null,
    server_id: null,
    business_id,
    branch_id,
    created_by: user_id,
    created_at: now,
    updated_at: now,
    _local_updated_at: now,
  })
  const change = { entity: 'held_bill', action: 'create', entity_id: null, local_id } as const
  await writeTogether(
    STORES,
    tx => {
      tx.put('tables', row)
      queueChange(tx, row, { ...change, data }, now)
    },
    { durability: 'strict' },
  )
  return row
}

function buildHeldBillPayload(bill: BillToHold, local_id: string) {
  const { items, customer = null, discountAmount = 0, taxAmount = 0 } = bill
  const subtotalCents = sumOf(items, line => readCents(line.line_total))
  const client_created_at = Date.now()
  const payments = {
    discount_amount: discountAmount,
    tax_amount: taxAmount,
    partial_payments: bill.partialPayments ?? [],
    percent_off: bill.percentOff ?? null,
    customer,
    local_id,
    client_created_at,
  }
  return {
    cart: items,
    cart_data: items,
    payments,
    payments_data: payments,
    notes: bill.notes?.trim() ?? '',
    subtotal: toRupees(subtotalCents),
    total: toRupees(subtotalCents - readCents(discountAmount) + readCents(taxAmount)),
    items_count: items.length,
    local_id,
    client_created_at,
  }
}

/** A stored row in any of the shapes that tills have written. */
export function toHeldBill(row: Fields): HeldBill {
  const bill = normaliseHeldBillRow(row)
  const items = readSoundList<Fields>('sale_items', bill.items)
  const [discountCents, taxCents] = [readCents(bill.discount_amount), readCents(bill.tax_amount)]
  const linesCents = sumOf(items, line => readCents(line.line_total))
  const total =
    readNumber(bill.total) ?? readNumber(bill.total_amount) ?? toRupees(linesCents - discountCents + taxCents)
  const customer = isRecord(bill.customer) ? soundRecord('customers', bill.customer) : null
  const payments = isRecord(bill.payments) ? bill.payments : {}
  const paid: readonly SalePayment[] = readSoundList('sales.partial_payments', payments.partial_payments)
  // Normalising has filled in what a held bill has beside its lines and sums.
  return {
    ...bill,
    items,
    payments: { ...payments, partial_payments: paid },
    customer: customer?.name
      ? { ...customer, customer_name: customer.customer_name || customer.name }
      : customer,
    discount_amount: toRupees(discountCents),
    tax_amount: toRupees(taxCents),
    total,
  } as HeldBill
}

const ROWS_AT_ONCE = 500

/** Closed bills pile up over the years, and the till asks after every sale: so each of them is read once. */
const readOpenRows = keepRows(
  ['held_bills'],
  async take => {
    const keys = await getAllKeysByIndex('tables', 'table', 'held_bills')
    for (let start = 0; start < keys.length; start += ROWS_AT_ONCE)
      take(await readRowsByKeys(keys.slice(start, start + ROWS_AT_ONCE)))
  },
  row => (isClosedHeldBill(row) ? null : row),
)

async function ofThisBranch(rows: readonly TableRow[]): Promise<HeldBill[]> {
  const shop = await getCurrentUserContext()
  return rows
    .filter(row => belongsToScope(row, shop))
    .map(toHeldBill)
    .filter(bill => bill.items.length > 0)
}

export const heldAtMs = (bill: HeldBill) =>
  Number(bill.client_created_at) || getApiDateTimeMs(bill.created_at)

/** The open ones of this branch, newest first. */
export async function getHeldBills(): Promise<HeldBill[]> {
  const bills = await ofThisBranch(await readOpenRows())
  return bills.sort((a, b) => heldAtMs(b) - heldAtMs(a))
}

/** The closed ones, the last closed first. */
export async function getHeldBillHistory(limit: number): Promise<HeldBill[]> {
  const closedAtMs = (bill: HeldBill) => getApiDateTimeMs(bill.deleted_at || bill.updated_at)
  const rows = await getAllByIndex('tables', 'table', 'held_bills')
  const closed = (await ofThisBranch(rows)).filter(isClosedHeldBill)
  return closed.sort((a, b) => closedAtMs(b) - closedAtMs(a)).slice(0, limit)
}

/** Closes a bill and gives it as it was stored. Null when it is closed already: of two who ask, one gets it. */
export async function closeHeldBill(
  bill: Identified,
  disposition: 'retrieved' | 'deleted',
  scope?: PosScope,
): Promise<HeldBill | null> {
  const shop = requirePosWriteScope(await getCurrentUserContext(), scope)
  return writeTogether(
    STORES,
    async tx => {
      const stored = await findShopRow('held_bills', bill, shop, tx)
      if (!stored || isClosedHeldBill(stored)) return null
      const now = nowIsoUtc()
      // By `close_id` the server tells a second till that took the bill from a request that came twice.
      const data = {
        status: disposition,
        held_disposition: disposition,
        deleted_at: now,
        close_id: newLocalId(),
      }
      tx.put('tables', { ...stored, ...data, updated_at: now, _local_updated_at: now })
      await queueRecordEdit(tx, stored, { entities: entitiesOf('held_bills'), action: 'delete', data }, now)
      return toHeldBill(stored)
    },
    { durability: 'strict' },
  )
}
