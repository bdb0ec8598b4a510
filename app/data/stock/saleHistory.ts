import type { StoredSale, StoredSaleLine } from '../../../common/sale/records'
import { getCurrentUserContext } from '../../auth/scope'
import { idValueForms } from '../../storage/reads/rows'
import { readByIndex, type Shop } from '../records/storedRows'
import { saleNumberLookupKeys } from '../sales/findSale'
import { SALE_LINE_TABLES, SALE_TABLES } from '../sales/storedSales'
import { movedAtMs, newestFirst, toSaleMovements } from './saleMovements'
import type { StockMovement } from './stockMovement'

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

/** The newest sales of a product that is known under these ids. */
export async function getProductSaleHistoryPage(
  productIds: readonly unknown[],
  limit: number,
): Promise<{ rows: StockMovement[]; hasMore: boolean }> {
  const shop = await getCurrentUserContext()
  const lines = newestFirst(await readLinesOf(productIds, shop))
  // Each line costs a look-up of its sale, and a product that sells well has thousands: only so many as fill the page.
  for (let count = 2 * limit; ; count *= 4) {
    const oldestAt = movedAtMs(lines[count - 1] ?? {})
    // Lines of one moment, and those that leave the time to their sale, are in no order yet.
    const newest = lines.filter(line => movedAtMs(line) >= oldestAt || movedAtMs(line) === 0)
    const sold = newestFirst(toSaleMovements(newest, await readSalesOf(newest, shop)))
    const hasMore = sold.length > limit
    if (hasMore || newest.length === lines.length) return { rows: sold.slice(0, limit), hasMore }
  }
}
