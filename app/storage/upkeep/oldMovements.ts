import {
  isMovementSynced,
  MOVEMENTS_OUT_FROM,
  SALE_MOVEMENT_DAYS,
} from '../../../common/records/fingerprints'
import { getMeta, setMeta } from '../database/meta'
import { bulkDeleteByPk, getByIndexRange } from '../reads/queries'

const DAY_MS = 86_400_000
const DONE_UNTIL = 'stock_movements:pruned_until'

/** Removes the movements that a new device would not get any more, day by day, from where the last call ended. */
export async function pruneOldMovements(): Promise<number> {
  const end = Date.now() - SALE_MOVEMENT_DAYS * DAY_MS
  let pruned = 0
  for (let from = await getMeta(DONE_UNTIL, MOVEMENTS_OUT_FROM); from < end; ) {
    const until = Math.min(from + DAY_MS, end)
    const [start, stop] = [from, until].map(ms => new Date(ms).toISOString())
    const range = IDBKeyRange.bound(start, stop, false, true)
    const rows = await getByIndexRange('stock_movements', 'updated_at', range)
    const old = rows.filter(row => !isMovementSynced(row)).map(row => row.pk)
    await bulkDeleteByPk('stock_movements', old)
    pruned += old.length
    from = until
    await setMeta(DONE_UNTIL, from)
  }
  return pruned
}
