import { isNativeSqliteStorage } from '../../foundation/indexedDb'
import { IDB_NAMES } from '../../foundation/slot'
import { changesOfRows } from '../live/changes'
import { announceStored } from '../live/onStored'
import { isUiRecentlyActive } from './busy'
import { openOfflineDB, openOfflineTransaction } from './connection'
import { putRows } from './putRows'
import { abort, isDiskFull, withTimeLimit } from './requests'
import type { StoreName } from './schema'
import { importRowsInWorker } from './workers/importRows'

const ROWS_PER_TRANSACTION = 200
const ROWS_PER_IMPORT_TRANSACTION = 5_000
/** In the shell's SQLite everything else waits for the running transaction. */
const ROWS_PER_SQL_IMPORT_TRANSACTION = 256

export interface BulkOptions {
  /** Part of an initial snapshot: large transactions, no pauses. */
  initialImport?: boolean
  /** Keeps a stored record that is newer than the incoming one. */
  preserveNewer?: boolean
  /** Asked before each transaction; false ends the import with an error. */
  isCurrent?: () => boolean
}

/**
 * Stores complete records, replacing those of the same key, in portions that leave the interface room. Rows
 * written before a failure stay written. What must be stored together goes through `writeTogether`.
 */
export async function bulkUpsert(
  store: StoreName,
  rows: readonly object[] | null | undefined,
  options: BulkOptions = {},
): Promise<void> {
  if (!rows?.length) return
  const { initialImport = false, preserveNewer = false, isCurrent } = options

  if (initialImport && rows.length > ROWS_PER_TRANSACTION) {
    await openOfflineDB() // The worker writes into an existing database only.
    const onWritten = (slice: readonly object[]) => announceStored(changesOfRows(store, slice))
    if (await importRowsInWorker(IDB_NAMES.offline, store, rows, { preserveNewer, isCurrent, onWritten }))
      return
  }

  const importSize = isNativeSqliteStorage() ? ROWS_PER_SQL_IMPORT_TRANSACTION : ROWS_PER_IMPORT_TRANSACTION
  const size = initialImport ? importSize : ROWS_PER_TRANSACTION
  const count = Math.ceil(rows.length / size)
  for (let chunk = 1; chunk <= count; chunk++) {
    if (isCurrent && !isCurrent()) throw new Error('Initial import scope changed')
    try {
      await writeChunk(
        store,
        rows.slice((chunk - 1) * size, chunk * size),
        preserveNewer,
        `${chunk}/${count}`,
      )
    } catch (error) {
      console.error(`[offlineDB] Failed to upsert chunk ${chunk}/${count} into ${store}:`, error)
      throw error
    }
    if (!initialImport && chunk < count) await pause(isUiRecentlyActive() ? 48 : 10)
  }
}

const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

async function writeChunk(
  store: StoreName,
  rows: readonly object[],
  preserveNewer: boolean,
  number: string,
): Promise<void> {
  const limitInMs = Math.min(240_000, Math.max(90_000, 8_000 + 200 * rows.length))
  const transaction = await openOfflineTransaction(store, 'readwrite')
  try {
    await withTimeLimit(
      putRows(transaction, store, rows, preserveNewer, `Bulk upsert aborted in ${store}`),
      limitInMs,
      `Bulk upsert timeout for chunk ${number} in ${store}`,
    )
  } catch (error) {
    abort(transaction)
    throw isDiskFull(error)
      ? new Error(`Storage quota exceeded while storing ${store}`, { cause: error })
      : error
  }
  announceStored(changesOfRows(store, rows))
}
