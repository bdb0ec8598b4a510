import { getIndexedDBFactory } from '../indexedDb'
import { IDB_NAMES } from '../slot'
import type { LogEntry } from './entry'

interface LogFilter {
  level?: string
  synced?: boolean
  startDate?: Date
  endDate?: Date
}

let connection: IDBDatabase | null = null
let opening: Promise<IDBDatabase> | null = null

function forget(): void {
  connection = null
  opening = null
}

/** The one connection of the page. It is opened again after the browser or another window has closed it. */
export function openLogDB(): Promise<IDBDatabase> {
  if (connection) return Promise.resolve(connection)
  opening ??= new Promise<IDBDatabase>((resolve, reject) => {
    const request = getIndexedDBFactory().open(IDB_NAMES.logs, 1)
    request.onupgradeneeded = () => {
      const store = request.result.createObjectStore('logs', { keyPath: 'id', autoIncrement: true })
      for (const field of ['level', 'synced', 'created_at', 'request_id']) store.createIndex(field, field)
    }
    request.onerror = () => reject(new Error('Failed to open log database', { cause: request.error }))
    request.onsuccess = () => {
      const database = request.result
      database.onclose = () => {
        console.warn('IndexedDB connection closed, will reopen on next access')
        forget()
      }
      // Another window deletes or upgrades the database; holding on would block it.
      database.onversionchange = () => {
        database.close()
        forget()
      }
      connection = database
      resolve(database)
    }
  }).catch(error => {
    forget()
    throw error
  })
  return opening
}

async function openStore(mode: IDBTransactionMode, operation: string): Promise<IDBObjectStore> {
  const begin = async () => (await openLogDB()).transaction('logs', mode).objectStore('logs')
  try {
    return await begin()
  } catch (error) {
    // A connection that is just closing refuses new transactions; a fresh one does not.
    console.warn(`Failed to open database for ${operation}, retrying:`, error)
    forget()
    return begin()
  }
}

/** Resolves with the first request's result once everything is stored, or fails with the cause in the message. */
async function inStore<Result>(
  mode: IDBTransactionMode,
  operation: string,
  failure: string,
  work: (store: IDBObjectStore) => IDBRequest<Result>,
): Promise<Result> {
  const because = (text: string, error: unknown) =>
    new Error(`${text}: ${error instanceof Error ? error.message : 'Unknown error'}`, { cause: error })
  try {
    const store = await openStore(mode, operation)
    return await new Promise<Result>((resolve, reject) => {
      const { transaction } = store
      transaction.onabort = () => reject(transaction.error)
      const request = work(store)
      transaction.oncomplete = () => resolve(request.result)
    })
  } catch (error) {
    throw because(failure, error)
  }
}

/** The store gives the key; an `id` in the entry is not used. */
export function addLog(entry: LogEntry): Promise<IDBValidKey> {
  const { id: _, ...record } = entry
  return inStore('readwrite', 'addLog', 'Failed to add log entry', store => store.add(record))
}

/** Writes changed entries back in their places. */
export async function updateLogs(entries: LogEntry[]): Promise<void> {
  if (entries.length === 0) return
  await inStore('readwrite', 'updateLogs', 'Failed to update logs', store =>
    entries.map(entry => store.put(entry)).reduce((_, last) => last),
  )
}

/** Oldest first. */
export function getAllLogs(): Promise<LogEntry[]> {
  return inStore<LogEntry[]>('readonly', 'getAllLogs', 'Failed to get logs', store => store.getAll())
}

/** Newest first; both dates belong to the range. */
export async function getLogsByFilter(filter: LogFilter = {}): Promise<LogEntry[]> {
  const { level, synced } = filter
  const from = filter.startDate?.toISOString() ?? ''
  const until = filter.endDate?.toISOString() ?? '~'
  const found = await inStore<LogEntry[]>('readonly', 'getLogsByFilter', 'Failed to get logs', store =>
    level
      ? store.index('level').getAll(level)
      : store.index('created_at').getAll(IDBKeyRange.lowerBound(from)),
  )
  return found
    .filter(
      entry =>
        (synced === undefined || Boolean(entry.synced) === synced) &&
        entry.created_at >= from &&
        entry.created_at <= until,
    )
    .sort((a, b) => b.created_at.localeCompare(a.created_at))
}

export async function deleteLogs(ids: IDBValidKey[]): Promise<void> {
  if (ids.length === 0) return
  await inStore('readwrite', 'deleteLogs', 'Failed to delete logs', store =>
    ids.map(id => store.delete(id)).reduce((_, last) => last),
  )
}

export async function clearAllLogs(): Promise<void> {
  await inStore('readwrite', 'clearAllLogs', 'Failed to clear logs', store => store.clear())
}

/** Deletes entries that are marked as sent and older than so many days. Gives their number, 0 when it cannot. */
export async function pruneSyncedLogs(days = 14): Promise<number> {
  const endDate = new Date(Date.now() - days * 24 * 60 * 60 * 1000)
  try {
    const old = await getLogsByFilter({ synced: true, endDate })
    await deleteLogs(old.flatMap(entry => entry.id ?? []))
    return old.length
  } catch {
    return 0
  }
}
