/*
 * Gives a developer three views of the offline database: its structure, the speed of typical
 * reads, and the records that have no server id. The first two also print a table on the console.
 * They only read, and each goes through the stores or kinds one after another. The structure comes
 * from the open database itself, while the kinds searched for unsent records are a fixed list.
 */
import { openOfflineTransaction } from '../database/connection'
import { OFFLINE_DB_VERSION, OFFLINE_STORES, type TableRow } from '../database/schema'
import { getAll, getAllByIndex, getStoreCount } from '../reads/queries'
import { getAllFromTablesByEntity, getRecentTablesByBranch, getTablesByTableAndBranch } from '../reads/rows'

interface StoreReport {
  keyPath: string | string[] | null
  autoIncrement: boolean
  count: number
  indexes: { name: string; keyPath: string | string[]; unique: boolean }[]
}

/** For the developer's console: every store with its rows and indexes. */
export async function inspectOfflineDB(): Promise<{ version: number; stores: Record<string, StoreReport> }> {
  const stores: Record<string, StoreReport> = {}
  for (const name of Object.values(OFFLINE_STORES)) {
    // Counted before the transaction below is opened. A transaction with no request finishes by
    // itself during a wait, and store.index() throws on a finished one, so nothing may be awaited
    // between opening it and reading the indexes.
    const count = await getStoreCount(name)
    const store = (await openOfflineTransaction(name, 'readonly')).objectStore(name)
    const indexes = Array.from(store.indexNames, index => {
      const { keyPath, unique } = store.index(index)
      return { name: index, keyPath, unique }
    })
    stores[name] = { keyPath: store.keyPath, autoIncrement: store.autoIncrement, count, indexes }
  }
  console.table(
    Object.entries(stores).map(([store, { count, indexes }]) => ({
      store,
      rows: count,
      indexes: indexes.map(({ name }) => name).join(', '),
    })),
  )
  // The version is the constant from the schema, not a number read from the connection.
  return { version: OFFLINE_DB_VERSION, stores }
}

interface Timing {
  label: string
  ms: number | 'ERR'
  count: number | string
}

/** For the developer's console: how long the usual reads take on this device. */
export async function benchOfflineDB(branchId: number | null = null): Promise<Timing[]> {
  const reads: [label: string, read: () => Promise<unknown>][] = [
    ['count(tables)', () => getStoreCount('tables')],
    ['count(products)', () => getStoreCount('products')],
    ['count(outbox)', () => getStoreCount('outbox')],
    ['getAll(products) [SLOW: full scan]', () => getAll('products')],
    ["getAllByIndex(tables,'table','expenses')", () => getAllByIndex('tables', 'table', 'expenses')],
  ]
  // Tested against null, so that a branch 0 would be measured too.
  if (branchId != null) {
    reads.push(
      [
        `getTablesByTableAndBranch('expenses', ${branchId})`,
        () => getTablesByTableAndBranch('expenses', branchId),
      ],
      [
        `getRecentTablesByBranch('sales', ${branchId}, 50)`,
        () => getRecentTablesByBranch('sales', branchId, 50),
      ],
    )
  }
  const timings: Timing[] = []
  // One read at a time, so that they don't slow each other down and blur the times.
  for (const [label, read] of reads) {
    const startedAt = performance.now()
    try {
      const result = await read()
      // Rounded to a tenth: 12.345 ms becomes 123 tenths, shown as 12.3.
      const ms = Math.round((performance.now() - startedAt) * 10) / 10
      timings.push({ label, ms, count: Array.isArray(result) ? result.length : Number(result != null) })
    } catch (error) {
      // A failed read becomes a row with its error text, and the remaining reads still run.
      timings.push({ label, ms: 'ERR', count: String(error) })
    }
  }
  console.table(timings)
  return timings
}

/**
 * Singular and plural are both searched, as a row is found only under the exact name it was stored
 * with. Local records of a kind that is not listed here don't show up.
 */
const LOCAL_KINDS = [
  ...['sales', 'sale', 'customers', 'customer', 'expenses', 'expense', 'supplier_bills', 'supplier_bill'],
  ...['timecards', 'timecard', 'attendances', 'attendance', 'customer_payments', 'customer_payment'],
  ...['exchange_tokens', 'exchange_token', 'transactions', 'transaction', 'held_bills', 'held_bill'],
  'pos_v3_printers',
]

export type GhostRecord = TableRow & { _no_server_id: true; _viewer_entity: string }

/** Records made on this device to which the server never gave an id, newest first. */
export async function listUnsyncedGhostRecords(): Promise<GhostRecord[]> {
  // Keyed by pk, because the same row can be found by its table and again by its entity. The first
  // find wins.
  const ghosts = new Map<string, GhostRecord>()
  for (const kind of LOCAL_KINDS) {
    const lists = await Promise.all([
      getAllByIndex('tables', 'table', kind).catch(() => []),
      getAllFromTablesByEntity(kind).catch(() => []),
    ])
    for (const row of lists.flat()) {
      // 'sales:local:a' without a server id qualifies by its key, another row by its local_id.
      // Once the server has given an id, neither matters.
      const isGhost = !hasServerId(row) && (row.pk.includes(':local:') || Boolean(row.local_id))
      if (!isGhost || ghosts.has(row.pk)) continue
      // The two extra fields go on a copy for display; the stored row stays as it is.
      ghosts.set(row.pk, { ...row, _no_server_id: true, _viewer_entity: row.table || row.entity || kind })
    }
  }
  // Compared as text, which puts ISO dates in order of time. A row with neither date yields an
  // empty text and sorts last.
  const madeAt = (row: TableRow) => String(row.created_at || row._local_updated_at || '')
  return [...ghosts.values()].sort((a, b) => (madeAt(a) < madeAt(b) ? 1 : -1))
}

/**
 * id is asked only when server_id is null or undefined. Text that is no number becomes NaN, and
 * NaN > 0 is false, as it is for 0.
 */
const hasServerId = (row: TableRow) => Number(row.server_id ?? row.id) > 0
