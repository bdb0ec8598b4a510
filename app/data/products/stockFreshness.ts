import { getApiDateTimeMs } from '../../../common/time/time'
import type { TableRow } from '../../storage/database/schema'
import { getReceiptStockSnapshotAt } from '../../storage/upkeep/receipts'

/** A time further ahead comes from a clock that is wrong, and would keep every later news of the stock out. */
const MOST_AHEAD_MS = 300_000

/** How new the stored stock of a product is, in milliseconds; 0 when nothing tells. */
export function productStockFreshnessMs(product: TableRow): number {
  const times = [
    getReceiptStockSnapshotAt(product),
    product._stock_snapshot_at,
    product._last_stock_movement_at,
    product._stock_updated_at,
  ].map(time => getApiDateTimeMs(time))
  return Math.max(0, ...times.filter(ms => ms <= Date.now() + MOST_AHEAD_MS))
}
