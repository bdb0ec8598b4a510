import { isGivenBack } from '../../../common/products/stock'
import { readNumber } from '../../../common/text/numbers'
import type { TableRow } from '../../storage/database/schema'

/** Goods that came in or went out. Sales are not among them here: the server makes theirs. */
export interface StockMovement extends TableRow {
  product_id?: number | string | null
  product_name?: string | null
  item_code?: string | null
  movement_type?: string
  supplier_id?: number | string | null
  supplier_local_id?: string | null
  supplier_name?: string | null
  /** The bill it was received on: by server id, or by local id while the server does not know the bill. */
  bill_id?: number | string | null
  supplier_bill_local_id?: string | null
  bill_number?: string | null
  quantity?: number | string
  cost?: number | string | null
  stock_before?: number | null
  stock_after?: number | null
  notes?: string | null
  stock_remove_category?: string | null
  /** "need_return" or "returned"; null for a removal that nobody sends back. */
  stock_remove_return_status?: string | null
}

export function isStockInMovement(movement: Partial<StockMovement>): boolean {
  return String(movement.movement_type).toLowerCase() === 'in'
}

/** A stock-in that says where goods come from: one that only brings them back names neither supplier nor bill. */
export function isDelivery(movement: Partial<StockMovement>): boolean {
  return isStockInMovement(movement) && !isGivenBack(movement)
}

/** Goods that cost nothing: the whole stock-in, not a few free pieces among paid ones. */
export function isStockMovementFreeIssueStockIn(movement: Partial<StockMovement>): boolean {
  if (!isStockInMovement(movement) || !(Number(movement.quantity) > 0)) return false
  const isWhollyFree =
    movement.is_free_issue === true &&
    !readNumber(movement.free_issue_paid_qty) &&
    Number(movement.free_issue_free_qty) > 0
  return isWhollyFree || (movement.cost !== undefined && Number(movement.cost) === 0)
}
