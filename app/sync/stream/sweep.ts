import { toEpochMs } from '../../../common/time/time'
import { branchScopeId } from '../../auth/scope'
import { isRowInBranchScope, sameNumericId } from '../../data/received/rowScope'
import { getMeta, setMeta } from '../../storage/database/meta'
import { storeOfTable } from '../../storage/database/records'
import type { TableRow } from '../../storage/database/schema'
import { recordsInPages } from '../../storage/reads/pages'
import { bulkDeleteByPk, countRecords, getStoreCount } from '../../storage/reads/queries'
import { matchesSnapshotReceipt } from '../../storage/upkeep/receipts'
import { type StreamUser, v3Keys } from './streamKeys'

/** Many old rows beside few new ones are no leftovers but a snapshot that came in incomplete. */
export function isSafeEpochSweep(freshCount: number, staleCount: number): boolean {
  return staleCount < 40 || staleCount <= 8 * freshCount
}

interface Snapshot {
  epoch: number
  /** What changed after the snapshot was taken is no leftover. */
  cut: string
}

/** Deleted bills arrive as changes. One that a download lacks was lost by the server, and this may be its last copy. */
const NEVER_SWEPT = [
  'sales',
  'sale_items',
  'sale_payments',
  // Old ones are not part of a snapshot.
  'stock_movements',
]
export const isSwept = (table: string) => !NEVER_SWEPT.includes(table)

const sparedKey = (user: StreamUser) => `${v3Keys(user).epoch}:spared`

/** The server was put back to a backup: what its next download lacks is no leftover, but waits to be recovered. */
export async function spareNextSweep(user: StreamUser): Promise<void> {
  await setMeta(sparedKey(user), true)
}

export const isSweepSpared = (user: StreamUser) => getMeta(sparedKey(user), false)

/** Looking for leftovers reads every row, and counting is quick. The first places of a device are written at sign-in. */
export const mayHaveLeftovers = async (): Promise<boolean> =>
  (await getStoreCount('products')) + (await countRecords('business_users')) > 0

/** Removes what an earlier download left behind: rows that the server has deleted since. Never fails. */
export async function sweepStaleEpoch(
  tables: readonly string[],
  snapshot: Snapshot,
  user: StreamUser,
): Promise<void> {
  if (await isSweepSpared(user)) return void (await setMeta(sparedKey(user), false))
  for (const table of tables.filter(isSwept)) {
    try {
      await sweepTable(table, snapshot, user)
    } catch (error) {
      console.warn(`[SyncV3] epoch sweep ${table} failed`, error)
    }
  }
}

async function sweepTable(table: string, { epoch, cut }: Snapshot, user: StreamUser): Promise<void> {
  let freshCount = 0
  const stale: string[] = []
  const judge = (row: TableRow) => {
    const isOurs =
      row.snapshot_epoch != null &&
      sameNumericId(row.business_id, user.business_id) &&
      isRowInBranchScope(table, row, branchScopeId(user))
    if (!isOurs) return
    const isFresh = Number(row.snapshot_epoch) >= epoch || matchesSnapshotReceipt(row, table, epoch)
    if (isFresh) freshCount++
    else if (!(toEpochMs(row.updated_at) > toEpochMs(cut))) stale.push(row.pk)
  }
  for await (const page of recordsInPages(table)) page.forEach(judge)

  if (freshCount === 0 || stale.length === 0) return
  if (isSafeEpochSweep(freshCount, stale.length)) await bulkDeleteByPk(storeOfTable(table), stale)
  else console.warn(`[SyncV3] epoch sweep ${table} skipped — ${stale.length} stale vs ${freshCount} fresh`)
}
