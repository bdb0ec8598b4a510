import type { StoredSale, StoredSaleLine } from '../../../common/sale/records'
import { getCurrentUserContext } from '../../auth/scope'
import { idValueForms } from '../../storage/reads/rows'
import { saleNumberLookupKeys } from '../sales/findSale'
import { readByIndex, SALE_LINE_TABLES, SALE_TABLES } from '../sales/storedSales'
import type { Shop } from './movementReads'
import { movedAtMs, newestFirst, type StockRanges, toSaleMovements } from './saleMovements'
import type { StockMovement } from './stockMovement'

/** What was sold of one product, known under any of the ids. */
export async function loadProductSaleHistoryRows(
  productIds: readonly unknown[],
  shop: Shop,
  ranges?: StockRanges,
): Promise<StockMovement[]> {
  const lines = await readLinesOf(productIds, shop)
  return toSaleMovements(lines, await readSalesOf(lines, shop), ranges)
}

function readLinesOf(productIds: readonly unknown[], shop: Shop): Promise<StoredSaleLine[]> {
  const ids = [...new Set(productIds.flatMap(idValueForms))]
  return readByIndex<StoredSaleLine>('table_product_id', SALE_LINE_TABLES, ids, shop)
}

async function readSalesOf(lines: readonly StoredSaleLine[], shop: Shop): Promise<StoredSale[]> {
  const read = (index: string, ids: readonly unknown[]) =>
    readByIndex<StoredSale>(index, SALE_TABLES, [...new Set(ids)], shop)
  const unnamed = lines.filter(line => !line.sale_id && !line.local_sale_id)
  const found = await Promise.all([
    read(
      'table_server_id',
      lines.flatMap(line => idValueForms(line.sale_id)),
    ),
    read(
      'table_local_id',
      lines.map(line => line.local_sale_id),
    ),
    read(
      'table_sale_number',
      unnamed.flatMap(line => saleNumberLookupKeys(line.sale_number)),
    ),
  ])
  return found.flat()
}

export interface SaleHistoryPage {
  rows: StockMovement[]
  /** Where the next page begins. */
  nextBeforeUpdatedAt: string | null
  hasMore: boolean
}

/** The newest sales of a product, page by page. Sales of one moment stay on one page, or the next would skip them. */
export async function getProductSaleHistoryPage(
  productIds: readonly unknown[] | string | number,
  {
    limit = 6,
    beforeUpdatedAt,
    rangeMaps,
  }: { limit?: number; beforeUpdatedAt?: string | null; rangeMaps?: StockRanges } = {},
): Promise<SaleHistoryPage> {
  const shop = await getCurrentUserContext()
  const lines = newestFirst(await readLinesOf([productIds].flat(), shop))
  const before = beforeUpdatedAt ? movedAtMs({ created_at: beforeUpdatedAt }) : Number.POSITIVE_INFINITY
  // Each line costs a look-up of its sale, and a product that sells well has thousands: only so many as fill the page.
  for (let count = 2 * Math.max(1, limit); ; count *= 4) {
    const oldestAt = movedAtMs(lines[count - 1] ?? {})
    // Lines of one moment, and those that leave the time to their sale, are in no order yet.
    const newest = lines.filter(line => movedAtMs(line) >= oldestAt || movedAtMs(line) === 0)
    const sold = newestFirst(toSaleMovements(newest, await readSalesOf(newest, shop), rangeMaps))
    const older = sold.filter(row => !beforeUpdatedAt || (movedAtMs(row) > 0 && movedAtMs(row) < before))
    const page = firstPage(older, limit)
    if (page.hasMore || newest.length === lines.length) return page
  }
}

function firstPage(sold: readonly StockMovement[], limit: number): SaleHistoryPage {
  let end = Math.min(sold.length, Math.max(1, limit))
  const lastAt = movedAtMs(sold[end - 1] ?? {})
  while (end < sold.length && movedAtMs(sold[end] ?? {}) === lastAt) end++
  const rows = sold.slice(0, end)
  return { rows, nextBeforeUpdatedAt: rows.at(-1)?.created_at ?? null, hasMore: end < sold.length }
}
