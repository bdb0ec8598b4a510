import { readCents, toCents, toRupees } from '../money'
import { isServerId } from '../records/ids'
import { readNumber } from '../text/numbers'
import { isCharge, isExchangeReturn, isQuickItem, isRefundLine } from './lineKinds'
import type { NewSaleLineRecord, NewSaleRecord, SalePayloadItem, SaleSyncItem } from './records'

/** A line of the bill with its sums worked out and its cost still to come. */
export interface BillLine {
  given: SalePayloadItem
  quantity: number
  unitPrice: number
  /** Negative where the line gives value back. */
  totalCents: number
  discountCents: number
  /** Per unit; 0 when the till does not know it. */
  unitCost: number
}

interface LineCost {
  unitCost: number
  /** Of all units, never negative. */
  costCents: number
}

export interface CostedLine extends BillLine, LineCost {}

/** What the lines of a sale repeat of it. */
type SaleOfLine = Pick<NewSaleRecord, 'local_id' | 'sale_number' | 'business_id' | 'branch_id' | 'updated_at'>

export function toBillLine(given: SalePayloadItem): BillLine {
  const quantity = readNumber(given.quantity) ?? 0
  const unitPrice = readNumber(given.unit_price) ?? 0
  const discountCents = readCents(given.discount_amount)
  const cents = readCents(given.line_total) || toCents(quantity * unitPrice) - discountCents
  const givesBack = isExchangeReturn(given) || isRefundLine(given)
  return {
    given,
    quantity,
    unitPrice,
    totalCents: givesBack ? -Math.abs(cents) : cents,
    discountCents: givesBack ? 0 : discountCents,
    unitCost: readNumber(given.cost_price) ?? 0,
  }
}

/** An added amount costs nothing. */
export function costAt(line: BillLine, unitCost: number): LineCost {
  if (isCharge(line.given)) return { unitCost: 0, costCents: 0 }
  return { unitCost, costCents: toCents(Math.abs(line.quantity) * unitCost) }
}

/** Goods that come back bring their cost back. */
export function profitCents({ given, totalCents, costCents }: CostedLine): number {
  return isExchangeReturn(given) || isRefundLine(given) ? totalCents + costCents : totalCents - costCents
}

/** The stored line of a sale. `localId` is the line's own, for ever. */
export function toLineRecord(line: CostedLine, localId: string, sale: SaleOfLine): NewSaleLineRecord {
  const { given } = line
  return {
    pk: `sale_items:local:${localId}`,
    server_id: null,
    table: 'sale_items',
    entity: 'sale_items',
    local_id: localId,
    sale_id: null,
    local_sale_id: sale.local_id,
    sale_number: sale.sale_number,
    business_id: sale.business_id,
    branch_id: sale.branch_id,
    product_id: given.product_id ?? null,
    source_product_id: given.source_product_id || null,
    ...describeLine(given),
    warranty: given.warranty?.trim() || null,
    quantity: line.quantity,
    unit_price: line.unitPrice,
    line_total: toRupees(line.totalCents),
    cost_price: line.unitCost,
    line_cost: toRupees(line.costCents),
    line_profit: toRupees(profitCents(line)),
    discount_amount: toRupees(line.discountCents),
    status: 'active',
    is_exchange_return: isExchangeReturn(given),
    is_charge: isCharge(given),
    is_quick_item: isQuickItem(given),
    is_refund: isRefundLine(given),
    is_exchange: isExchangeReturn(given) || Boolean(given.exchange_token_id),
    skip_stock_movement: Boolean(given.skip_stock_movement) || isRefundLine(given),
    stock_before: null,
    stock_after: null,
    refund_original_sale_id: given.refund_original_sale_id || null,
    refund_original_sale_number: given.refund_original_sale_number || null,
    refund_original_sale_item_id: given.refund_original_sale_item_id || null,
    _local_product_unresolved: Boolean(given._local_product_unresolved),
    _local_created: true,
    _local_updated_at: sale.updated_at,
  }
}

/** What a line says about its product and the exchange it belongs to, in every form in which it is stored or sent. */
function describeLine(line: SalePayloadItem) {
  return {
    item_code: line.item_code || '',
    product_name: line.product_name || '',
    variant_name: line.variant_name || null,
    category_id: line.category_id ?? null,
    category_name: line.category_name || null,
    supplier_id: isServerId(line.supplier_id) ? Number(line.supplier_id) : null,
    exchange_token_id: line.exchange_token_id || null,
    exchange_original_bill: line.exchange_original_bill || null,
    exchange_sale_item_id: line.exchange_sale_item_id || null,
    exchange_line_id: line.exchange_line_id || null,
    ...(line.gift_voucher_code && { gift_voucher_code: line.gift_voucher_code }),
  }
}

/** The line on its way to the server. */
export function toSyncItem(line: NewSaleLineRecord): SaleSyncItem {
  return {
    local_id: line.local_id,
    product_id: line.product_id,
    ...describeLine(line),
    warranty: line.warranty,
    quantity: line.quantity,
    unit_price: line.unit_price,
    line_total: line.line_total,
    cost_price: line.cost_price,
    line_cost: line.line_cost,
    line_profit: line.line_profit,
    discount_amount: line.discount_amount,
    business_id: line.business_id,
    branch_id: line.branch_id,
    status: line.status,
    is_exchange_return: line.is_exchange_return,
    is_charge: line.is_charge || line.is_quick_item,
    is_quick_item: line.is_quick_item,
    is_refund: line.is_refund,
    is_exchange: line.is_exchange,
    skip_stock_movement: line.skip_stock_movement,
    stock_before: line.stock_before,
    stock_after: line.stock_after,
  }
}
