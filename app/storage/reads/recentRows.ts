import { getApiDateTimeMs } from '../../../common/time/time'
import type { StoreName, TableRow } from '../database/schema'
import { getAllByIndex, getByIndexRange } from './queries'
import { isOfBranch, LAST_TEXT } from './rows'

const timeOf = (row: TableRow) => getApiDateTimeMs(row.updated_at || row._local_updated_at || row.created_at)

/** Text that is no time cuts off nothing. */
const cutOffOf = (before: string | null) => (before ? getApiDateTimeMs(before) : 0)

function newestFirst(rows: TableRow[], cutOff: number, limit: number): TableRow[] {
  const timed = rows.map(row => ({ row, at: timeOf(row) }))
  return timed
    .filter(({ at }) => !cutOff || (at > 0 && at < cutOff))
    .sort((a, b) => b.at - a.at)
    .slice(0, Math.max(1, limit))
    .map(({ row }) => row)
}

/**
 * The latest changes of one kind before a moment, newest first. Reads a few times as many records as asked for,
 * since deleted ones and those after the moment fall away.
 */
export async function getRecentTablesByUpdatedAt(
  table: string,
  branchId: number | string | null = null,
  limit = 30,
  before: string | null = null,
  includeDeleted = false,
): Promise<TableRow[]> {
  if (!table) return []
  const cutOff = cutOffOf(before)
  const rows = await readRecent(table, branchId, limit * (cutOff ? 4 : 3) * (includeDeleted ? 2 : 1))
  const shown = rows.filter(row => (includeDeleted || !row.deleted_at) && isOfBranch(row, branchId))
  return newestFirst(shown, cutOff, limit)
}

async function readRecent(
  table: string,
  branchId: number | string | null,
  count: number,
): Promise<TableRow[]> {
  if (branchId == null) return getAllByIndex('tables', 'table', table).catch(() => [])
  const branch = Number(branchId)
  const range = IDBKeyRange.bound([table, branch, ''], [table, branch, LAST_TEXT])
  return getByIndexRange('tables', 'table_branch_updated', range, count, 'prev')
}

/** The same over a whole store; deleted records stay in. */
export async function getRecentStoreByUpdatedAt(
  store: StoreName,
  limit = 30,
  before: string | null = null,
  branchId: number | string | null = null,
): Promise<TableRow[]> {
  const cutOff = cutOffOf(before)
  const count = Math.max(limit, 30) * (cutOff ? 4 : 3) * (branchId == null ? 1 : 4)
  const rows = await getByIndexRange(store, 'updated_at', null, count, 'prev')
  return newestFirst(
    rows.filter(row => isOfBranch(row, branchId)),
    cutOff,
    limit,
  )
}
