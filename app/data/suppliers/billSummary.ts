import { readCents, sumOf, toCents, toRupees } from '../../../common/money'
import { readNumber } from '../../../common/text/numbers'
import { isStockInMovement, type StockMovement } from '../stock/stockMovement'

export type BillStatus = 'PENDING' | 'IN PROGRESS' | 'COMPLETED' | 'EMPTY'

/** How far a bill has been entered as stock. Amounts are rupees. */
export interface SupplierBillSummary {
  productCount: number
  totalCost: number
  totalQuantity: number
  saleValue: number
  profit: number
  /** Percent of the cost. */
  profitMargin: number
  /** Percent of the bill's amount; above 100 when more was entered than billed. */
  completion: number
  /** What is left to enter. */
  difference: number
  status: BillStatus
  /** What has left the stock again. It was delivered and billed all the same, so it is in no other figure. */
  removedCost: number
}

/** Goods that came in on a bill, or were taken out again: then quantity and values are negative. */
export interface SupplierBillLedgerItem {
  movement: StockMovement
  /** Empty for a line that names no product. */
  productId: string
  product_name: string
  item_code: string
  is_removed: boolean
  quantity: number
  unit_cost: number
  line_cost: number
  selling_price: number
  line_sale_value: number
}

interface LineProduct {
  id?: unknown
  local_id?: unknown
  product_name?: unknown
  item_code?: unknown
  selling_price?: unknown
  display_price?: unknown
}

export function toLedgerItem(movement: StockMovement, product?: LineProduct | null): SupplierBillLedgerItem {
  const is_removed = !isStockInMovement(movement)
  const quantity = Math.abs(readNumber(movement.quantity) ?? 0) * (is_removed ? -1 : 1)
  const unit_cost = readNumber(movement.cost) || readNumber(movement.unit_cost) || 0
  const selling_price = readNumber(product?.selling_price) || readNumber(product?.display_price) || 0
  return {
    movement,
    // The product's own: its lines may name it by two ids.
    productId: String(product?.id || product?.local_id || movement.product_id || ''),
    product_name: String(product?.product_name || movement.item_code || 'Unknown Product'),
    item_code: String(product?.item_code || movement.item_code || ''),
    is_removed,
    quantity,
    unit_cost,
    line_cost: unit_cost * quantity,
    selling_price,
    line_sale_value: selling_price * quantity,
  }
}

export function summariseBill(
  billAmount: unknown,
  items: readonly SupplierBillLedgerItem[],
): SupplierBillSummary {
  const added = items.filter(item => !item.is_removed)
  const removed = items.filter(item => item.is_removed)
  // In cents, or a bill that was entered in full could miss "COMPLETED" by a billionth.
  const billed = readCents(billAmount)
  const cost = toCents(sumOf(added, item => item.line_cost))
  const sale = toCents(sumOf(added, item => item.line_sale_value))
  const completion = billed > 0 ? (cost * 100) / billed : 0
  return {
    productCount: new Set(added.map(item => item.productId).filter(Boolean)).size,
    totalCost: toRupees(cost),
    totalQuantity: sumOf(added, item => item.quantity),
    saleValue: toRupees(sale),
    profit: toRupees(sale - cost),
    profitMargin: cost > 0 ? ((sale - cost) * 100) / cost : 0,
    completion,
    difference: toRupees(billed - cost),
    status: statusOf(completion, billed),
    removedCost: toRupees(toCents(sumOf(removed, item => -item.line_cost))),
  }
}

function statusOf(completion: number, billed: number): BillStatus {
  if (completion >= 100) return 'COMPLETED'
  if (completion > 0) return 'IN PROGRESS'
  return billed === 0 ? 'EMPTY' : 'PENDING'
}
