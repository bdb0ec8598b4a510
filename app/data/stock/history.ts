import type { StoredSale, StoredSaleLine } from '../../../common/sale/records'
import { normalizeSaleNumberKey } from '../../../common/sale/saleNumber'
import { getApiDateTimeMs, getSlDayBoundsMs } from '../../../common/time/time'
import { getCurrentUserContext } from '../../auth/scope'
import { serverIdOf, stripStoreFields } from '../../storage/database/records'
import { getAllFromTablesByTableMulti } from '../../storage/reads/rows'
import { dedupeInitialStockMovementsForDisplay } from '../products/productLocalTwins'
import { getLocalProductById } from '../products/productLookups'
import { listShopRows } from '../records/shopRows'
import { extractEmbeddedSaleItems } from '../sales/mergeSaleLines'
import { isVisible, SALE_LINE_TABLES, SALE_TABLES } from '../sales/storedSales'
import type { SupplierBill } from '../suppliers/billNumbers'
import { buildSupplierBillIndexes, resolveMovementBillLabel } from '../suppliers/billOfMovement'
import { listLocalSuppliers } from '../suppliers/suppliers'
import { migrateStockMovementsToStore } from './migrateMovements'
import { idsOfProduct, readMovementsOfBranch, readMovementsOfProducts, type Shop } from './movementReads'
import { loadProductSaleHistoryRows } from './saleHistory'
import {
  extractSaleNumberFromText,
  mergeSaleRowsIntoStockMovementHistory,
  movedAtMs,
  newestFirst,
  type StockRanges,
  toSaleMovements,
} from './saleMovements'
import { isStockInMovement, type StockMovement } from './stockMovement'

type ShownMovement = Partial<StockMovement>
const shown = (rows: readonly StockMovement[]): ShownMovement[] => rows.map(stripStoreFields)

export interface MovementFilter {
  movement_type?: 'in' | 'out'
  product_id?: number | string
  supplier_id?: number | string
  /** Days or times; the last day counts to its end. */
  date_from?: string
  date_to?: string
}

/** The movements of the branch with its sales among them, newest first. */
export async function getLocalStockMovements(
  filter: MovementFilter = {},
  { includeSaleRows = true } = {},
): Promise<ShownMovement[]> {
  const shop = await getCurrentUserContext()
  const isWanted = movementTest(filter)
  const { movement_type: type, supplier_id: supplier } = filter
  const movements = (await readMovementsOfBranch(shop)).filter(
    row =>
      isWanted(row) &&
      (!type || row.movement_type === type) &&
      (!supplier || Number(row.supplier_id) === Number(supplier)),
  )
  const hasSales = includeSaleRows && type !== 'in'
  const sold = hasSales ? (await loadBranchSaleOutRows(shop)).filter(isWanted) : []
  return shown(mergeSaleRowsIntoStockMovementHistory(movements, sold))
}

function movementTest({ product_id, date_from, date_to }: MovementFilter) {
  const from = date_from ? getApiDateTimeMs(date_from) : 0
  const to = date_to ? getSlDayBoundsMs(date_to).endMs : Number.POSITIVE_INFINITY
  return (row: StockMovement) => {
    const at = movedAtMs(row)
    const isInTime = (!date_from && !date_to) || (at > 0 && at >= from && at <= to)
    return isInTime && (!product_id || String(row.product_id) === String(product_id))
  }
}

const SEARCHED = ['item_code', 'notes', 'supplier_name', 'bill_number', 'product_name'] as const

export async function searchLocalStockMovements(query: string): Promise<ShownMovement[]> {
  const text = query.trim().toLowerCase()
  const rows = await getLocalStockMovements()
  return rows.filter(row =>
    SEARCHED.some(field =>
      String(row[field] ?? '')
        .toLowerCase()
        .includes(text),
    ),
  )
}

async function loadBranchSaleOutRows(shop: Shop): Promise<StockMovement[]> {
  const read = async <Row extends StoredSale>(tables: readonly string[]) =>
    (await getAllFromTablesByTableMulti<Row>(tables, shop.branch_id)).filter(row => isVisible(row, shop))
  const [sales, lines] = await Promise.all([
    read<StoredSale>(SALE_TABLES),
    read<StoredSaleLine>(SALE_LINE_TABLES),
  ])
  const withLines = new Set(lines.map(line => normalizeSaleNumberKey(line.sale_number)))
  const embedded = sales
    .filter(sale => !withLines.has(normalizeSaleNumberKey(sale.sale_number)))
    .flatMap(sale =>
      (extractEmbeddedSaleItems(sale) ?? []).map(line => ({
        ...line,
        sale_number: sale.sale_number,
        sale_id: serverIdOf(sale) || null,
        local_sale_id: sale.local_id,
      })),
    )
  return toSaleMovements([...lines, ...embedded], sales)
}

/** The history of one product, under whichever of its ids it is asked for. */
export async function getProductStockMovements(
  productId: number | string,
  movementType: 'in' | 'out' | null = null,
  { resolveAliases = true, enrichLabels = true, includeSaleRows = true } = {},
): Promise<ShownMovement[]> {
  await migrateStockMovementsToStore()
  const shop = await getCurrentUserContext()
  const product = await getLocalProductById(productId, { includeInactive: true })
  const ids = idsOfProduct(product, productId)
  const all = await readMovementsOfProducts(resolveAliases ? ids : [productId], shop)
  const ofType = all.filter(row => !movementType || String(row.movement_type).toLowerCase() === movementType)
  const sorted = newestFirst(ofType)
  const movements = resolveAliases ? dedupeInitialStockMovementsForDisplay(sorted) : sorted
  const labelled = enrichLabels ? await enrichStockMovementLabels(movements) : movements
  if (!includeSaleRows || movementType === 'in') return shown(labelled)

  const sold = await loadProductSaleHistoryRows(ids, shop, rangesOf(labelled))
  const soldNumbers = new Set(sold.map(row => normalizeSaleNumberKey(row.sale_number)).filter(Boolean))
  // The line says more than the movement that the server made of it.
  const byHand = labelled.filter(
    row => isStockInMovement(row) || !soldNumbers.has(extractSaleNumberFromText(row.notes)),
  )
  return shown([...byHand, ...sold])
}

/** What the movements of sales know of the stock before and after, by bill and quantity, or by bill alone. */
function rangesOf(movements: readonly StockMovement[]): StockRanges {
  const ranges = new Map<string, StockMovement>()
  for (const row of movements) {
    const bill = isStockInMovement(row) ? '' : extractSaleNumberFromText(row.notes)
    if (!bill || row.stock_before == null || row.stock_after == null) continue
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
  const supplierNames = new Map(
    suppliers.flatMap(row =>
      [serverIdOf(row), row.local_id].flatMap(id =>
        id ? [[String(id), row.supplier_name || row.supplier_code] as const] : [],
      ),
    ),
  )
  return movements.map(row => {
    const quantity = Number(row.quantity)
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
