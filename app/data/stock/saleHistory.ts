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
  const ids = [...new Set(productIds.flatMap(idValueForms))]
  const lines = await readByIndex<StoredSaleLine>('table_product_id', SALE_LINE_TABLES, ids, shop)
  return toSaleMovements(lines, await readSalesOf(lines, shop), ranges)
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
  const sold = newestFirst(await loadProductSaleHistoryRows([productIds].flat(), shop, rangeMaps))
  const before = beforeUpdatedAt ? movedAtMs({ created_at: beforeUpdatedAt }) : Number.POSITIVE_INFINITY
  const older = sold.filter(row => !beforeUpdatedAt || (movedAtMs(row) > 0 && movedAtMs(row) < before))
  let end = Math.min(older.length, Math.max(1, limit))
  const lastAt = movedAtMs(older[end - 1] ?? {})
  while (end < older.length && movedAtMs(older[end] ?? {}) === lastAt) end++
  const rows = older.slice(0, end)
  return { rows, nextBeforeUpdatedAt: rows.at(-1)?.created_at ?? null, hasMore: end < older.length }
}
