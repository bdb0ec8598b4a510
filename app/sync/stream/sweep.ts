import { toEpochMs } from '../../../common/time'
import { branchScopeId } from '../../auth/scope'
import { isRowInBranchScope, sameNumericId } from '../../data/sync/rowScope'
import { getProductsInPages } from '../../storage/pages'
import { bulkDeleteByPk } from '../../storage/queries'
import { matchesSnapshotReceipt } from '../../storage/receipts'
import { storeOfTable } from '../../storage/records'
import { getAllFromTablesByTable } from '../../storage/rows'
import type { TableRow } from '../../storage/schema'
import type { StreamUser } from './streamKeys'

/** Many old rows beside few new ones are no leftovers but a snapshot that came in incomplete. */
export function isSafeEpochSweep(freshCount: number, staleCount: number): boolean {
  return staleCount < 40 || staleCount <= 8 * freshCount
}

interface Snapshot {
  epoch: number
  /** What changed after the snapshot was taken is no leftover. */
  cut: string
}

/** Removes what an earlier download left behind: rows that the server has deleted since. Never fails. */
export async function sweepStaleEpoch(
  tables: readonly string[],
  snapshot: Snapshot,
  user: StreamUser,
): Promise<void> {
  for (const table of tables) {
    // Old movements are not part of a snapshot.
    if (table === 'stock_movements') continue
    try {
      await sweepTable(table, snapshot, user)
    } catch (error) {
      console.warn(`[SyncV3] epoch sweep ${table} failed`, error)
    }
  }
}

async function sweepTable(table: string, { epoch, cut }: Snapshot, user: StreamUser): Promise<void> {
  const stored: TableRow[] =
    table === 'products' ? await getProductsInPages() : await getAllFromTablesByTable(table)
  const rows = stored.filter(
    row =>
      row.snapshot_epoch != null &&
      sameNumericId(row.business_id, user.business_id) &&
      isRowInBranchScope(table, row, branchScopeId(user)),
  )
  const isFresh = (row: TableRow) =>
    Number(row.snapshot_epoch) >= epoch || matchesSnapshotReceipt(row, table, epoch)
  const fresh = rows.filter(isFresh)
  const stale = rows.filter(row => !isFresh(row) && !(toEpochMs(row.updated_at) > toEpochMs(cut)))
  if (fresh.length === 0 || stale.length === 0) return
  if (!isSafeEpochSweep(fresh.length, stale.length)) {
    console.warn(`[SyncV3] epoch sweep ${table} skipped — ${stale.length} stale vs ${fresh.length} fresh`)
    return
  }
  await bulkDeleteByPk(
    storeOfTable(table),
    stale.map(row => row.pk),
  )
}
