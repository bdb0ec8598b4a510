import { openOfflineTransaction } from '../database/connection'
import { answer, type BatchStore, walk, withTimeLimit } from '../database/requests'
import type { StoreName, TableRow } from '../database/schema'
import { writeTogether } from '../database/writeTogether'
import { clearSnapshotReceiptCache } from '../upkeep/receiptCache'
import { traced } from './slowReads'

export type Query = IDBValidKey | IDBKeyRange

const DELETES_PER_TRANSACTION = 200
const FEW_KEYS = 200
const END_OF_TEXT = '\uffff'

/** A store to read from: make the first request at once. */
export async function read(store: StoreName): Promise<IDBObjectStore> {
  return (await openOfflineTransaction(store, 'readonly')).objectStore(store)
}

/** Every key that begins with `prefix`. */
export function startingWith(prefix: string): IDBKeyRange {
  return IDBKeyRange.bound(prefix, prefix + END_OF_TEXT)
}

/** Keys that are neither empty nor repeated. */
function usable<K extends IDBValidKey>(keys: readonly (K | null | undefined)[]): K[] {
  return [...new Set(keys)].filter((key): key is K => key != null && key !== '')
}

export async function getById<T = TableRow>(store: StoreName, key: IDBValidKey): Promise<T | null> {
  return (await answer((await read(store)).get(key), `Failed to read ${store} by pk`)) ?? null
}

/**
 * The records that exist, by key. `bulkRead` reads one range in place of single keys where most of it is asked for, or
 * nothing is there: for imports, whose keys follow each other.
 */
export async function getByIds<T = TableRow>(
  store: StoreName,
  keys: readonly (IDBValidKey | null | undefined)[],
  { bulkRead = false } = {},
): Promise<Map<IDBValidKey, T>> {
  const wanted = usable(keys)
  const found = new Map<IDBValidKey, T>()
  if (!wanted.length) return found
  const source: BatchStore = await read(store)
  if (source.getMany) return answer(source.getMany<T>(wanted), 'Batch record read aborted')

  if (bulkRead && wanted.length > FEW_KEYS) {
    const ordered = wanted.toSorted((a, b) => indexedDB.cmp(a, b))
    const range = IDBKeyRange.bound(ordered[0], ordered.at(-1))
    if ((await answer(source.count(range))) < wanted.length * 4) {
      const isWanted = new Set(wanted)
      for (const record of await answer(source.getAll(range))) {
        const key = record[source.keyPath as string]
        if (isWanted.has(key)) found.set(key, record)
      }
      return found
    }
  }
  const records = await Promise.all(wanted.map(key => answer(source.get(key))))
  wanted.forEach((key, i) => {
    if (records[i]) found.set(key, records[i])
  })
  return found
}

export async function getRowsByPkPrefix<T = TableRow>(store: StoreName, prefix: string): Promise<T[]> {
  if (!prefix) return []
  return answer((await read(store)).getAll(startingWith(prefix)), `pk prefix read failed: ${store}`)
}

/** Of those that share a store. */
export const countRecords = async (table: string): Promise<number> =>
  answer((await read('tables')).index('table').count(table))

/** Never fails: a store that can't be read seems to be empty, so decide nothing that matters on the answer. */
export async function getAll<T = TableRow>(store: StoreName): Promise<T[]> {
  try {
    const source = await read(store)
    return await withTimeLimit(answer(source.getAll()), 10_000, 'no answer')
  } catch (error) {
    console.warn(`[offlineDB] Failed to read all of ${store}:`, error)
    return []
  }
}

export async function getStoreCount(store: StoreName): Promise<number> {
  let source: IDBObjectStore
  try {
    source = await read(store)
  } catch (error) {
    console.warn(`[offlineDB] Failed to count ${store}:`, error)
    return 0
  }
  return answer(source.count(), `Failed to count ${store}`)
}

export async function deleteByPk(store: StoreName, key: IDBValidKey): Promise<true> {
  try {
    await writeTogether([store], tx => tx.delete(store, key))
  } catch (cause) {
    throw new Error(`Failed to delete from ${store}`, { cause })
  }
  if (store === 'meta') clearSnapshotReceiptCache()
  return true
}

/** Deletes in portions, so that nobody waits long. What was deleted before a failure stays deleted. */
export async function bulkDeleteByPk(
  store: StoreName,
  keys: readonly (IDBValidKey | null | undefined)[],
): Promise<void> {
  const wanted = usable(keys)
  for (let start = 0; start < wanted.length; start += DELETES_PER_TRANSACTION) {
    const batch = wanted.slice(start, start + DELETES_PER_TRANSACTION)
    const deletion = writeTogether(
      [store],
      tx => {
        for (const key of batch) tx.delete(store, key)
      },
      { failure: `bulkDeleteByPk aborted in ${store}` },
    )
    await withTimeLimit(deletion, 30_000, `bulkDeleteByPk timeout in ${store}`)
  }
  if (store === 'meta' && wanted.length) clearSnapshotReceiptCache()
}

export async function getAllByIndex<T = TableRow>(
  store: StoreName,
  index: string,
  query: Query,
): Promise<T[]> {
  return traced(`getAllByIndex(${store}.${index})`, async () =>
    answer((await read(store)).index(index).getAll(query), 'IndexedDB index getAll failed'),
  )
}

export async function getAllKeysByIndex(
  store: StoreName,
  index: string,
  query: Query,
): Promise<IDBValidKey[]> {
  return traced(`getAllKeysByIndex(${store}.${index})`, async () =>
    answer((await read(store)).index(index).getAllKeys(query), 'IndexedDB index getAllKeys failed'),
  )
}

/** One list for each usable key, in order. A key that can't be read gives an empty list unless `strict`. */
export async function getAllByIndexBatch<T = TableRow>(
  store: StoreName,
  index: string,
  keys: readonly (IDBValidKey | null | undefined)[],
  { strict = false } = {},
): Promise<T[][]> {
  const wanted = usable(keys)
  if (!wanted.length) return []
  const source = (await read(store)).index(index)
  return Promise.all(
    wanted.map(async key => {
      try {
        return await answer(source.getAll(key))
      } catch (error) {
        if (strict) throw error
        return []
      }
    }),
  )
}

/** Records in index order, the other way round for "prev". */
export async function getByIndexRange<T = TableRow>(
  store: StoreName,
  index: string,
  range: IDBKeyRange | null,
  limit: number | null = null,
  direction: 'next' | 'prev' = 'next',
): Promise<T[]> {
  if (!limit && direction === 'next') {
    return traced(`getByIndexRange(${store}.${index})`, async () =>
      answer((await read(store)).index(index).getAll(range), 'IndexedDB index getAll(range) failed'),
    )
  }
  return traced(`getByIndexRange(${store}.${index}, limit=${limit})`, async () => {
    const source: IDBIndex & Partial<ReadsBackwards> = (await read(store)).index(index)
    if (source.getAllRecords) {
      const found = source.getAllRecords({ query: range, count: limit || undefined, direction })
      return (await answer(found, 'IndexedDB index cursor failed')).map(({ value }) => value as T)
    }
    const records: T[] = []
    await walk<T>(source, range, direction, record => {
      records.push(record)
      return records.length !== limit
    })
    return records
  })
}

/** Newer browsers read a stretch from its end in one request, others need one step for each record. */
interface ReadsBackwards {
  getAllRecords(options: {
    query: IDBKeyRange | null
    count?: number
    direction: IDBCursorDirection
  }): IDBRequest<{ value: unknown }[]>
}

/** Until `visit` returns false. It runs inside the transaction and must not wait. */
export async function forEachByIndexRange<T = TableRow>(
  store: StoreName,
  index: string,
  range: IDBKeyRange | null,
  direction: 'next' | 'prev',
  visit: (record: T) => unknown,
): Promise<void> {
  await walk((await read(store)).index(index), range, direction, visit)
}

/**
 * The keys of the records whose index key passes the test. No record is read for it: for searches that go through
 * everything because no index has what was typed.
 */
export async function findKeysByIndex(
  store: StoreName,
  index: string,
  range: IDBKeyRange,
  test: (indexKey: IDBValidKey) => boolean,
): Promise<IDBValidKey[]> {
  const request = (await read(store)).index(index).openKeyCursor(range)
  const found: IDBValidKey[] = []
  return new Promise((resolve, reject) => {
    request.onerror = () => reject(new Error('IndexedDB key search failed', { cause: request.error }))
    request.onsuccess = () => {
      const cursor = request.result
      if (!cursor) {
        resolve(found)
        return
      }
      if (test(cursor.key)) found.push(cursor.primaryKey)
      cursor.continue()
    }
  })
}
