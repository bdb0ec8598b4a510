import { answer } from '../../storage/database/requests'
import type { TableRow } from '../../storage/database/schema'
import type { StoredKind } from '../../storage/live/changes'
import { onStored } from '../../storage/live/onStored'
import { read } from '../../storage/reads/queries'

/** With more changed rows than this, reading all anew is faster than reading each of them. */
const MOST_STALE = 2_000

/** The rows under these keys that are still there. */
export async function readRowsByKeys(keys: Iterable<IDBValidKey>): Promise<TableRow[]> {
  const store = await read('tables')
  const rows = await Promise.all([...keys].map(key => answer<TableRow | undefined>(store.get(key))))
  return rows.filter(row => row !== undefined)
}

/**
 * What `toValue` makes of many stored rows, read once and from then on only where some window has stored one. The
 * returned function always answers with what is stored now, whichever shop it belongs to. What only one screen needs
 * is kept `until` that is left.
 */
export function keepRows<Value>(
  kinds: readonly StoredKind[],
  readAll: (take: (rows: readonly TableRow[]) => void) => Promise<void>,
  toValue: (row: TableRow) => Value | null,
  until?: AbortSignal,
): () => Promise<Value[]> {
  const kept = new Map<string, Value>()
  let values: Value[] = []
  let stale: Set<string> | 'all' = 'all'
  let last: Promise<unknown> = Promise.resolve()

  const stop = onStored(kinds, changes => {
    for (const keys of kinds.map(kind => changes[kind] ?? [])) {
      if (stale === 'all' || keys === 'all' || stale.size + keys.length > MOST_STALE) stale = 'all'
      else for (const key of keys) stale.add(key)
    }
  })
  until?.addEventListener('abort', stop)

  function take(rows: readonly TableRow[]): void {
    for (const row of rows) {
      const value = row.deleted_at ? null : toValue(row)
      if (value) kept.set(row.pk, value)
    }
  }

  async function readStale(): Promise<void> {
    const keys = stale
    if (keys !== 'all' && keys.size === 0) return
    stale = new Set()
    try {
      if (keys === 'all') kept.clear()
      else for (const key of keys) kept.delete(key)
      await (keys === 'all' ? readAll(take) : readRowsByKeys(keys).then(take))
    } catch (error) {
      stale = 'all'
      throw error
    }
    values = [...kept.values()]
  }

  async function refresh(): Promise<Value[]> {
    await readStale()
    // A record that got its number right before was not under the key that was read.
    if (stale !== 'all') await readStale()
    return values
  }

  return () => {
    const next = last.then(refresh, refresh)
    last = next
    return next
  }
}
