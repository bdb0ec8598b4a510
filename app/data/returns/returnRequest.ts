import { soldProductId } from '../../../common/products/stock'
import { isQuickItem } from '../../../common/sale/lineKinds'
import type { StoredSaleLine } from '../../../common/sale/records'
import {
  isReturnOf,
  type ReturnableLine,
  type ReturnChoice,
  unitPriceOf,
} from '../../../common/sale/returnValue'
import { recordKey, serverIdOf } from '../../storage/database/records'
import type { TableRow } from '../../storage/database/schema'
import type { WriteTransaction } from '../../storage/database/writeTogether'
import type { OutboxChange } from '../../storage/outbox/queueChange'
import { findProductRow } from '../products/productLookups'
import type { BillReference, ReturnableBill } from './returnableBill'

/** Goods of one bill that a customer brings back. */
export interface ReturnRequest {
  /** Made when the cashier acts. The same request again stores nothing and gives the same answer. */
  local_id: string
  sale: BillReference
  /** With the lines as the cashier saw them. */
  choices: readonly ReturnChoice[]
}

export const ALREADY_BACK = 'This sale line has already been refunded or exchanged'
export const LINE_CHANGED = 'Sale line changed during this return; reload and try again'

/** The line as it is stored now; sync may have given it its server id since the cashier chose it. */
export function findChosenLine(bill: ReturnableBill, { line }: ReturnChoice): ReturnableLine | undefined {
  const ids = { local_sale_item_id: line.local_id, sale_item_id: serverIdOf(line) }
  return bill.lines.find(stored => isReturnOf(stored.line, ids))
}

/** What a line puts back on the shelf. A quick item was never there, so it returns money and no stock. */
export async function readGoods(tx: WriteTransaction, line: StoredSaleLine) {
  if (isQuickItem(line)) return null
  const product = await findProductRow(soldProductId(line), tx)
  return { product, product_id: serverIdOf(product ?? {}) || line.product_id }
}

/** How a refund and a token name their bill. */
export const linkToBill = ({ sale }: ReturnableBill) => ({
  sale_id: serverIdOf(sale) || null,
  local_sale_id: sale.local_id ?? null,
})

/** What a refunded line and a line of a token both say of their goods. */
export const describeGoods = ({ line, quantity }: ReturnChoice) => ({
  item_code: line.item_code ?? '',
  product_name: line.product_name ?? '',
  quantity,
  unit_price: unitPriceOf(line),
})

/** A stored record with these fields changed on this device. */
export function changedRow<Row extends { pk?: string }>(
  row: Row,
  fields: Partial<Row>,
  now: string,
): TableRow {
  return {
    ...row,
    ...fields,
    pk: String(row.pk),
    updated_at: now,
    _local_updated: true,
    _local_updated_at: now,
  }
}

export function updateOf(entity: string, row: StoredSaleLine, data: Record<string, unknown>): OutboxChange {
  return {
    entity,
    action: 'update',
    entity_id: serverIdOf(row) || null,
    local_id: row.local_id ?? null,
    data,
  }
}

/** A new record and its way to the server. */
export function newRow(
  [table, entity]: [table: string, entity: string],
  local_id: string,
  data: Record<string, unknown>,
  now: string,
): { row: TableRow; change: OutboxChange } {
  const times = { created_at: now, updated_at: now }
  const stored = { pk: recordKey(table, null, local_id), table, entity, server_id: null, local_id }
  return {
    row: { ...data, ...times, ...stored, _local_created: true, _local_updated_at: now },
    change: { entity, action: 'create', entity_id: null, local_id, data: { ...data, ...times } },
  }
}

export function drawCharacters(from: string, length: number): string {
  return Array.from(crypto.getRandomValues(new Uint32Array(length)), drawn => from[drawn % from.length]).join(
    '',
  )
}
