/*
 * Reads the stock-ins of one product and prepares them for display. The product is looked up
 * first, because its movements may be stored under several ids; the rows are then sorted, freed of
 * doubles and labelled. The fields that belong to the store are removed last.
 */
import { getCurrentUserContext } from '../../auth/scope'
import { serverIdOf, stripStoreFields } from '../../storage/database/records'
import { dedupeInitialStockMovementsForDisplay } from '../products/productLocalTwins'
import { getLocalProductById } from '../products/productLookups'
import { listRecords } from '../records/listRecords'
import { buildSupplierBillIndexes, resolveMovementBillLabel } from '../suppliers/billOfMovement'
import { listLocalSuppliers } from '../suppliers/suppliers'
import { migrateStockMovementsToStore } from './migrateMovements'
import { idsOfProduct, readStockInsOfProducts } from './movementReads'
import { newestFirst } from './saleMovements'
import type { StockMovement } from './stockMovement'

/** The goods of a product that came in, newest first, under whichever of its ids it is asked for. */
export async function getProductStockIns(productId: number | string): Promise<Partial<StockMovement>[]> {
  // Has to finish before the read below, which would otherwise miss rows that are still to be
  // moved into the store.
  await migrateStockMovementsToStore()
  const shop = await getCurrentUserContext()
  const product = await getLocalProductById(productId, { includeInactive: true })
  const stockIns = newestFirst(await readStockInsOfProducts(idsOfProduct(product, productId), shop))
  return (await withLabels(dedupeInitialStockMovementsForDisplay(stockIns))).map(stripStoreFields)
}

/** Adds the names of supplier and bill, and shows opening stock as what it is: everything from nothing. */
async function withLabels(stockIns: readonly StockMovement[]): Promise<StockMovement[]> {
  // Suppliers and bills are read once for the whole list, not for each row.
  const [suppliers, bills] = await Promise.all([listLocalSuppliers(), listRecords('supplier_bills')])
  const billIndex = buildSupplierBillIndexes(bills)
  // Each supplier is entered under its server id and its local id, as text, so a movement finds it
  // by either.
  const supplierNames = new Map(
    suppliers.flatMap(row =>
      [serverIdOf(row), row.local_id].flatMap(id =>
        id ? [[String(id), row.supplier_name || row.supplier_code] as const] : [],
      ),
    ),
  )
  return stockIns.map(row => {
    const quantity = Number(row.quantity)
    // An opening entry of 12 pieces is shown as going from 0 to 12, whatever the row has stored.
    const isOpening = quantity > 0 && /initial stock entry/i.test(row.notes ?? '')
    return {
      ...row,
      ...(isOpening && { stock_before: 0, stock_after: quantity }),
      supplier_name:
        row.supplier_name || (supplierNames.get(String(row.supplier_id || row.supplier_local_id)) ?? null),
      bill_number: resolveMovementBillLabel(row, billIndex) || null,
    }
  })
}
