/*
 * Builds the movement history of one product and, unless told otherwise, puts its sale lines in
 * place of the outgoing movements made for the same sales. Movements are read, filtered, sorted
 * and labelled first, because the sale lines take their stock before and after from them. Only
 * then are the movements that a loaded sale line covers dropped. Store fields are stripped at the
 * very end, as the steps before work on whole rows.
 */
import { normalizeSaleNumberKey } from '../../../common/sale/saleNumber'
import { getCurrentUserContext } from '../../auth/scope'
import { serverIdOf, stripStoreFields } from '../../storage/database/records'
import { dedupeInitialStockMovementsForDisplay } from '../products/productLocalTwins'
import { getLocalProductById } from '../products/productLookups'
import { listShopRows } from '../records/shopRows'
import type { SupplierBill } from '../suppliers/billNumbers'
import { buildSupplierBillIndexes, resolveMovementBillLabel } from '../suppliers/billOfMovement'
import { listLocalSuppliers } from '../suppliers/suppliers'
import { migrateStockMovementsToStore } from './migrateMovements'
import { idsOfProduct, readMovementsOfProducts } from './movementReads'
import { loadProductSaleHistoryRows } from './saleHistory'
import { extractSaleNumberFromText, newestFirst, type StockRanges } from './saleMovements'
import { isStockInMovement, type StockMovement } from './stockMovement'

type ShownMovement = Partial<StockMovement>
const shown = (rows: readonly StockMovement[]): ShownMovement[] => rows.map(stripStoreFields)

/** The history of one product, under whichever of its ids it is asked for. */
export async function getProductStockMovements(
  productId: number | string,
  movementType: 'in' | 'out' | null = null,
  { resolveAliases = true, enrichLabels = true, includeSaleRows = true } = {},
): Promise<ShownMovement[]> {
  // Must come before the read below, which would otherwise miss movements not yet moved to their
  // store.
  await migrateStockMovementsToStore()
  const shop = await getCurrentUserContext()
  // Inactive products are included so that their history can still be opened.
  const product = await getLocalProductById(productId, { includeInactive: true })
  const ids = idsOfProduct(product, productId)
  const all = await readMovementsOfProducts(resolveAliases ? ids : [productId], shop)
  const ofType = all.filter(row => !movementType || String(row.movement_type).toLowerCase() === movementType)
  const sorted = newestFirst(ofType)
  const movements = resolveAliases ? dedupeInitialStockMovementsForDisplay(sorted) : sorted
  const labelled = enrichLabels ? await enrichStockMovementLabels(movements) : movements
  // Sales only take goods out, so a list of stock-ins needs none.
  if (!includeSaleRows || movementType === 'in') return shown(labelled)

  const sold = await loadProductSaleHistoryRows(ids, shop, rangesOf(labelled))
  // Empty numbers are dropped, or a sale without one could hide movements whose notes name no
  // sale.
  const soldNumbers = new Set(sold.map(row => normalizeSaleNumberKey(row.sale_number)).filter(Boolean))
  // The line says more than the movement that the server made of it.
  const byHand = labelled.filter(
    row => isStockInMovement(row) || !soldNumbers.has(extractSaleNumberFromText(row.notes)),
  )
  return shown([...byHand, ...sold])
}

/** What the movements of sales know of the stock before and after, by bill and quantity, or by bill alone. */
function rangesOf(movements: readonly StockMovement[]): StockRanges {
  // The first row for a key stays, and as the rows come newest first, that is the newest.
  const ranges = new Map<string, StockMovement>()
  for (const row of movements) {
    const bill = isStockInMovement(row) ? '' : extractSaleNumberFromText(row.notes)
    // Compares with null, not for falsiness, since a stock of 0 is a real value.
    if (!bill || row.stock_before == null || row.stock_after == null) continue
    // If a bill has rows with quantities 2 and 3, each gets its own key, while the bare bill key
    // keeps the row met first.
    for (const key of [`${bill}|${Number(row.quantity)}`, bill]) if (!ranges.has(key)) ranges.set(key, row)
  }
  return ranges
}

/** Adds the names of supplier and bill, and shows opening stock as what it is: everything from nothing. */
async function enrichStockMovementLabels(movements: readonly StockMovement[]): Promise<StockMovement[]> {
  const [suppliers, bills] = await Promise.all([
    listLocalSuppliers(),
    listShopRows<SupplierBill>('supplier_bills'),
  ])
  const billIndex = buildSupplierBillIndexes(bills)
  // Each supplier is entered under its server id and its local id, since a movement may carry
  // either.
  const supplierNames = new Map(
    suppliers.flatMap(row =>
      [serverIdOf(row), row.local_id].flatMap(id =>
        id ? [[String(id), row.supplier_name || row.supplier_code] as const] : [],
      ),
    ),
  )
  return movements.map(row => {
    const quantity = Number(row.quantity)
    // An opening entry of 10 is shown as going from 0 to 10, whatever stock was stored with it.
    const isOpening = isStockInMovement(row) && quantity > 0 && /initial stock entry/i.test(row.notes ?? '')
    return {
      ...row,
      ...(isOpening && { stock_before: 0, stock_after: quantity }),
      supplier_name:
        row.supplier_name || (supplierNames.get(String(row.supplier_id || row.supplier_local_id)) ?? null),
      bill_number: resolveMovementBillLabel(row, billIndex) || null,
    }
  })
}
