import { firstText } from '../../../../common/text/cleanText'
import { getCurrentUserContext } from '../../../auth/scope'
import { dedupeInitialStockMovementsForDisplay } from '../../../data/products/productLocalTwins'
import { getLocalProductById } from '../../../data/products/productLookups'
import { isLinked } from '../../../data/records/links'
import { readShopRowsByIds } from '../../../data/records/shopRows'
import type { Shop } from '../../../data/records/storedRows'
import { idsOfProduct, readMovementsOfProducts } from '../../../data/stock/movementReads'
import { getProductSaleHistoryPage } from '../../../data/stock/saleHistory'
import { mergeSaleRowsIntoStockMovementHistory } from '../../../data/stock/saleMovements'
import type { StockMovement } from '../../../data/stock/stockMovement'
import { buildSupplierBillIndexes, resolveMovementBillLabel } from '../../../data/suppliers/billOfMovement'
import { serverIdOf } from '../../../storage/database/records'

/** What `readHistory` reads. */
export const HISTORY_KINDS = [
  'stock_movements',
  'sales',
  'sale_items',
  'suppliers',
  'supplier_bills',
] as const

/** All movements of the product with its newest sales among them, newest first and each sale once. */
export async function readHistory(productId: number | string, sales: number) {
  const shop = await getCurrentUserContext()
  const ids = idsOfProduct(await getLocalProductById(productId), productId)
  const [stored, sold] = await Promise.all([
    readMovementsOfProducts(ids, shop),
    getProductSaleHistoryPage(ids, sales),
  ])
  // Rows of one moment stand in the order in which the server booked them.
  stored.sort((a, b) => serverIdOf(b) - serverIdOf(a))
  // A line may name the product by its local id, and the server's movement for that line by the server's.
  const ofProduct = (row: StockMovement) => ({ ...row, product_id: productId })
  const rows = mergeSaleRowsIntoStockMovementHistory(
    dedupeInitialStockMovementsForDisplay(stored).map(ofProduct),
    sold.rows.map(ofProduct),
  )
  return { rows: await withNames(rows, shop), hasMoreSales: sold.hasMore }
}

export async function withNames(rows: readonly StockMovement[], shop: Shop): Promise<StockMovement[]> {
  const named = (...fields: string[]) => [...new Set(rows.flatMap(row => fields.map(field => row[field])))]
  const [suppliers, bills] = await Promise.all([
    readShopRowsByIds('suppliers', named('supplier_id', 'supplier_local_id'), shop),
    readShopRowsByIds('supplier_bills', named('bill_id', 'supplier_bill_local_id'), shop),
  ])
  const billIndex = buildSupplierBillIndexes(bills)
  return rows.map(row => {
    const supplier = suppliers.find(one => isLinked(row, 'supplier_id', one))
    return {
      ...row,
      supplier_name: supplier?.supplier_name || supplier?.supplier_code || row.supplier_name,
      bill_number: resolveMovementBillLabel(row, billIndex),
    }
  })
}

export const userIdOf = (row: StockMovement) => firstText(row.created_by, row.cashier_id, row.user_id)

/** A till sends what others have left waiting there, so whose account sent it is told too. */
export function whoMoved(row: StockMovement, names?: ReadonlyMap<string, string>): string | undefined {
  const maker =
    firstText(row.added_by_name, row.created_by_name, row.cashier_name, row.employee_name) ||
    names?.get(userIdOf(row))
  const sender = names?.get(String(row.sent_by))
  return maker && sender ? `${maker}, sent by ${sender}` : maker
}
