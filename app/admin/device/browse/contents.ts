/*
 * Reads the local database for browsing: counts of all sources for the overview, and the rows of
 * one selection up to a cap. `loadRows` lets `readRows` choose the reader by type, then sorts what
 * came and redacts it unless the source is exempt. The functions at the end turn an overview into
 * plain text.
 */
import { redact } from '../../../../common/text/redact'
import type { SessionUser } from '../../../auth/types'
import { answer } from '../../../storage/database/requests'
import { OFFLINE_STORES, type StoreName } from '../../../storage/database/schema'
import { read } from '../../../storage/reads/queries'
import {
  getCappedRowsForViewerGenericTable,
  getCappedRowsForViewerStore,
  getTablesStoreStats,
} from '../../../storage/reads/viewerRows'
import { listUnsyncedGhostRecords } from '../../../storage/upkeep/inspection'
import { formatBytes, type Row, sortViewerRows } from './viewerCells'

export const VIEWER_LOAD_MORE_STEP = 3500
export const VIEWER_MAX_ROW_CAP = 40_000
/** The end of a long table comes newest first as it is. */
const MOST_SORTED_OF_A_PART = 1200
/**
 * Kinds that fit are read without a branch filter. The anchors demand the whole name, so `users`
 * fits and `sales_users` would not.
 */
const OF_EVERY_BRANCH = /^(users?|user_permissions?|business_users?|business(es)?)$/
/** The longest of all. Everywhere else may be hashes of PINs, passwords that wait to be sent, or codes of vouchers. */
const HOLDS_NO_SECRETS = /^(products|stock_movements)$/

/**
 * Tying StoreName to the type `store` lets `readRows` pass the name on to the store reader without
 * a cast.
 */
export type Selection = { type: 'nosid' | 'table'; name: string } | { type: 'store'; name: StoreName }
export const UNSYNCED = { type: 'nosid', name: '_no_server_id' } as const

export interface Overview {
  /** The unsynced rows, the stores, and the kinds in `tables`. */
  sources: (Selection & { count: number })[]
  /**
   * Null where the browser offers no estimate or the estimate fails.
   */
  storage: StorageEstimate | null
}

export async function loadOfflineDbOverview(): Promise<Overview> {
  const countStore = async (name: StoreName) =>
    ({ type: 'store', name, count: await answer((await read(name)).count()) }) as const
  const stores = await Promise.all(Object.values(OFFLINE_STORES).sort().map(countStore))
  const { byType } = await getTablesStoreStats()
  const tables = Object.entries(byType).map(([name, count]) => ({ type: 'table', name, count }) as const)
  // A failure here counts as no unsynced rows, so the rest of the overview still appears. A
  // failure while counting stores or tables rejects the whole.
  const unsynced = await listUnsyncedGhostRecords().catch(() => [])
  return {
    sources: [{ ...UNSYNCED, count: unsynced.length }, ...stores, ...tables],
    storage: (await navigator.storage?.estimate?.().catch(() => null)) ?? null,
  }
}

export interface LoadedRows {
  rows: Row[]
  /** Of a kind, in all branches. */
  total: number
  truncated: boolean
}

export async function loadRows(selection: Selection, user: SessionUser, cap: number): Promise<LoadedRows> {
  const { rows, total, truncated } = await readRows(selection, user, cap)
  // A truncated part of 1,200 rows or more keeps the order of its reader. A shorter part is
  // sorted, and so is a complete list of whatever length. Redaction follows afterwards, so the
  // sort still compares the stored keys.
  const ordered = truncated && rows.length >= MOST_SORTED_OF_A_PART ? rows : sortViewerRows(rows)
  return {
    rows: HOLDS_NO_SECRETS.test(selection.name) ? ordered : ordered.map(row => redact(row)),
    total,
    truncated,
  }
}

async function readRows({ type, name }: Selection, user: SessionUser, limit: number): Promise<LoadedRows> {
  if (type === 'store') return getCappedRowsForViewerStore(name, limit)
  if (type === 'table') {
    // Null stands for no branch, both for the kinds above and for a user whose `branch_id` is
    // missing or 0.
    const branchId = OF_EVERY_BRANCH.test(name) ? null : user.branch_id || null
    return getCappedRowsForViewerGenericTable(name, { branchId, limit })
  }
  // The limit is not applied: this list is read whole, so its total is its length and there is
  // never more to load.
  const rows = await listUnsyncedGhostRecords()
  return { rows, total: rows.length, truncated: false }
}

/**
 * A missing quota drops the second half. A usage of 1,536 with a quota of 1,048,576 reads "Site
 * storage: 1.5 KB / 1 MB".
 */
export const describeStorage = ({ usage, quota }: StorageEstimate) =>
  `Site storage: ${formatBytes(usage)}${quota ? ` / ${formatBytes(quota)}` : ''}`

export function summaryText({ sources, storage }: Overview, user: SessionUser): string {
  return [
    'Offline database summary',
    `User: ${user.username || user.email || '—'} (id ${user.id})`,
    ...(storage ? [`${describeStorage(storage)} (this origin; includes IndexedDB and cache)`] : []),
    '---',
    ...sources.map(({ name, count }) => `${name}: ${count} rows`),
  ].join('\n')
}
