/*
 * Reads rows for a viewer without loading a very long store whole. Both row readers count first
 * and fetch everything when the count fits the cap; otherwise a cursor walks backwards from the
 * highest key and the result is marked as truncated. A complete read of a store comes in ascending
 * key order, a truncated one in descending order.
 */
import { answer, walk } from '../database/requests'
import type { StoreName, TableRow } from '../database/schema'
import { read } from './queries'
import { getAllFromTablesByTable, LAST_TEXT } from './rows'

/** What the database viewer shows of a store: all of it, or the end of a long one. */
export interface CappedRows {
  rows: TableRow[]
  total: number
  truncated: boolean
}

async function readEnd(
  source: IDBObjectStore | IDBIndex,
  range: IDBKeyRange | null,
  cap: number,
  failure?: string,
): Promise<TableRow[]> {
  const rows: TableRow[] = []
  // push returns the new length, so with a cap of 3 the callback answers true, true and then false
  // at the third row.
  await walk<TableRow>(source, range, 'prev', row => rows.push(row) < cap, failure)
  return rows
}

export async function getCappedRowsForViewerStore(store: StoreName, cap = 8000): Promise<CappedRows> {
  const source = await read(store)
  const total = await answer(source.count())
  if (total <= cap) return { rows: await answer(source.getAll()), total, truncated: false }
  const rows = await readEnd(source, null, cap, 'getCappedRowsForViewerStore: cursor failed')
  return { rows, total, truncated: true }
}

/** One kind of the generic rows; `total` counts every branch. */
export async function getCappedRowsForViewerGenericTable(
  table: string,
  { branchId = null, limit = 8000 }: { branchId?: number | string | null; limit?: number } = {},
): Promise<CappedRows> {
  if (!table) return { rows: [], total: 0, truncated: false }
  const store = await read('tables')
  const total = await answer(store.index('table').count(table))
  if (total <= limit) return { rows: await getAllFromTablesByTable(table, branchId), total, truncated: false }
  // Number(null) is 0, which would pass for a branch, so null is tested apart. Text such as 'all'
  // gives NaN and reads every branch.
  const branch = Number(branchId)
  const rows =
    branchId == null || Number.isNaN(branch)
      ? await readEnd(store.index('table'), IDBKeyRange.only(table), limit)
      : await readEnd(
          store.index('table_branch_updated'),
          IDBKeyRange.bound([table, branch, ''], [table, branch, LAST_TEXT]),
          limit,
        )
  return { rows, total, truncated: true }
}

/** How many generic rows there are of each kind. From the index alone: no row is read. */
export async function getTablesStoreStats(): Promise<{ total: number; byType: Record<string, number> }> {
  const store = await read('tables')
  const index = store.index('table')
  const byType: Record<string, number> = {}
  for (let rest: IDBKeyRange | null = null; ; ) {
    const cursor: IDBCursor | null = await answer(index.openKeyCursor(rest))
    if (!cursor) return { total: await answer(store.count()), byType }
    byType[String(cursor.key)] = await answer(index.count(cursor.key))
    // The open bound jumps past the other rows of the same kind: after 'customers' the next cursor
    // stands on the first greater key, so there is one step per kind, not per row.
    rest = IDBKeyRange.lowerBound(cursor.key, true)
  }
}
