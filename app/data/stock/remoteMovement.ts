/*
 * Brings a product's stored stock up to date from a movement made elsewhere. `stockLeftBy` first
 * works out the stock from the movement alone; then the product is read, judged by `isNews` and
 * written in one transaction, so no local sale slips in between. A failed write is logged and
 * gives false, just as when nothing changed.
 */
import { moveStock } from '../../../common/products/stock'
import { readNumber } from '../../../common/text/numbers'
import { nowIsoUtc } from '../../../common/time/time'
import type { TableRow } from '../../storage/database/schema'
import { writeTogether } from '../../storage/database/writeTogether'
import { findProductRow } from '../products/productLookups'
import { productStockFreshnessMs } from '../products/stockFreshness'
import { movedAtMs } from './saleMovements'
import type { StockMovement } from './stockMovement'

/**
 * Shows the stock that a movement made elsewhere has left, until the server's own product record comes. True when the
 * product changed: where something newer is known of it, it stays.
 */
export async function applyRemoteStockMovementToProduct(movement: StockMovement): Promise<boolean> {
  const productId = movement.product_id || movement.productId
  const stock = stockLeftBy(movement)
  if (!productId || stock === null) return false
  const changed = await writeTogether(['products'], async tx => {
    const product = await findProductRow(productId, tx)
    if (!product || !isNews(product, stock, movedAtMs(movement))) return null
    const now = nowIsoUtc()
    const average = readNumber(movement.average_cost_after)
    const edited = {
      ...product,
      stock,
      ...(average !== null && { average_cost: average }),
      _last_stock_movement_at: movement.created_at || movement.updated_at || now,
      _local_updated_at: now,
    }
    tx.put('products', edited)
    return edited
  }).catch(error => {
    console.warn('[StockMovements] The stock of a movement made elsewhere could not be stored:', error)
    return null
  })
  return changed !== null
}

function isNews(product: TableRow, stock: number, movedAt: number): boolean {
  const knownAt = productStockFreshnessMs(product)
  const known = readNumber(product.stock)
  // A time of 0 on either side settles nothing, so the movement then doesn't count as older.
  const isOlder = movedAt > 0 && knownAt > 0 && movedAt < knownAt
  // An older movement still fills in a stock that is unknown. At equal times it counts only if it
  // leaves a different stock.
  return !(isOlder && known !== null) && !(known === stock && movedAt <= knownAt)
}

function stockLeftBy(movement: StockMovement): number | null {
  const before = readNumber(movement.stock_before)
  const quantity = readNumber(movement.quantity) ?? 0
  // A recorded result goes before one worked out from the stock before.
  const after = readNumber(movement.stock_after) ?? stockAfter(movement, before, quantity)
  // The opening stock of an import, which came with the product and once more as a movement.
  const isDoubled = /initial stock/i.test(movement.notes ?? '') && quantity > 0 && before === quantity
  // An opening stock of 5, recorded as 5 before and 10 after, is shown as 5.
  return isDoubled && after === 2 * quantity ? quantity : after
}

function stockAfter(movement: StockMovement, before: number | null, quantity: number): number | null {
  if (before === null || quantity <= 0) return null
  const type = String(movement.movement_type).toLowerCase()
  // From 10, a sale of 3 leaves 7 and a return of 3 leaves 13. Any other type gives null, and the
  // product is not touched.
  if (type === 'out' || type === 'sale') return moveStock(before, -quantity)
  return type === 'in' || type === 'return' ? moveStock(before, quantity) : null
}
