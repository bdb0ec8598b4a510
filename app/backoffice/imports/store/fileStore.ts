/*
 * Keeps imported workbooks and the import settings of each file in IndexedDB, under keys made of
 * the user key and the file id. Reads and writes go through `transact`, which opens the database,
 * runs the work in one transaction and closes it again. Names lie in an index beside the
 * workbooks, so that a list needs no file contents; both are written and removed together.
 * Settings live in `progress`: they outlast `clearImportFiles`, but go with `deleteImportFile`.
 */
import type { FileImportSettings } from '../../../../common/imports/fileSettings'
import { Refusal } from '../../../../common/refusal'
import { getIndexedDBFactory } from '../../../foundation/indexedDb'
import { IDB_NAMES } from '../../../foundation/slot'
import { answer } from '../../../storage/database/requests'

/** A workbook as this device keeps it. */
export interface ImportFileRecord {
  fileId: string
  name: string
  bytes: Uint8Array<ArrayBuffer>
  /** Of the file on disk, where somebody has connected it so that the balance is written back. */
  handle?: FileSystemFileHandle | null
  shared_business_id?: number
}

type RowRates = NonNullable<FileImportSettings['rowRates']>

/** `files` holds a second copy of a workbook on devices that have imported for long. It is emptied, and never read. */
const STORES = ['files', 'workbooks', 'workbookIndex', 'progress'] as const
type Store = (typeof STORES)[number]

/** Whose files they are: two businesses may well have the same workbook. */
export const userKeyOf = (userId: number | string, sourceBusinessId: number | string) =>
  `${userId}:source:${sourceBusinessId}`

/**
 * The closing colon keeps users and businesses apart: the range for `7:source:1` starts at
 * `7:source:1:` and so leaves out `7:source:12:a`.
 */
const allOf = (userKey: string) => IDBKeyRange.bound(`${userKey}:`, `${userKey}:\uffff`)

/**
 * `work` may await only requests of this transaction. IndexedDB commits by itself once no request
 * is pending, and a later one would fail.
 */
async function transact<Result>(
  userKey: string,
  names: Store[],
  mode: IDBTransactionMode,
  work: (store: (name: Store) => IDBObjectStore) => Result | Promise<Result>,
): Promise<Result> {
  if (!userKey) throw new Refusal('Sign in before selecting an import file.')
  const opening = getIndexedDBFactory().open(`${IDB_NAMES.offline}:ProductImportFiles`, 3)
  // Only absent stores are created, so an upgrade leaves the contents of the others alone.
  opening.onupgradeneeded = () => {
    const missing = STORES.filter(name => !opening.result.objectStoreNames.contains(name))
    for (const name of missing) opening.result.createObjectStore(name)
  }
  const database = await answer(opening)
  try {
    const transaction = database.transaction(names, mode)
    return await new Promise<Result>((resolve, reject) => {
      // The async wrapper turns an error thrown at once into a rejection, so that both kinds take
      // the same way to the abort below.
      const working = (async () => work(name => transaction.objectStore(name)))()
      let cause: unknown
      working.catch(error => {
        // An abort by hand leaves `transaction.error` null, so the error of `work` is kept here
        // and passed on as the cause. The abort also undoes writes that were already made.
        cause = error
        if (!transaction.error) transaction.abort()
      })
      // Waits for the commit: a finished request alone does not prove that the change was stored.
      transaction.oncomplete = () => resolve(working)
      transaction.onabort = () =>
        reject(transaction.error ?? new Error('File storage was interrupted.', { cause }))
    })
  } finally {
    // An open connection would hold up a later upgrade or deletion of the database.
    database.close()
  }
}

export function getImportFile(userKey: string, fileId: string): Promise<ImportFileRecord | undefined> {
  return transact(userKey, ['workbooks'], 'readonly', store =>
    answer(store('workbooks').get(`${userKey}:${fileId}`)),
  )
}

export function saveImportFile(userKey: string, file: ImportFileRecord): Promise<void> {
  const { fileId, name, shared_business_id: business_id } = file
  const key = `${userKey}:${fileId}`
  return transact(userKey, ['files', 'workbooks', 'workbookIndex'], 'readwrite', store => {
    store('workbooks').put(file, key)
    store('workbookIndex').put({ userId: userKey, fileId, name, business_id }, key)
    store('files').delete(userKey)
  })
}

/** The workbooks that lie on this device. */
export function listImportWorkbooks(userKey: string): Promise<Pick<ImportFileRecord, 'fileId' | 'name'>[]> {
  return transact(userKey, ['workbookIndex'], 'readonly', store =>
    answer(store('workbookIndex').getAll(allOf(userKey))),
  )
}

/** What was imported, and the rates, stay. */
export function clearImportFiles(userKey: string): Promise<void> {
  return transact(userKey, ['files', 'workbooks', 'workbookIndex'], 'readwrite', store => {
    store('workbooks').delete(allOf(userKey))
    store('workbookIndex').delete(allOf(userKey))
    store('files').delete(userKey)
  })
}

export function deleteImportFile(userKey: string, fileId: string): Promise<void> {
  const names: Store[] = ['workbooks', 'workbookIndex', 'progress']
  return transact(userKey, [...names, 'files'], 'readwrite', store => {
    for (const name of names) store(name).delete(`${userKey}:${fileId}`)
    store('files').delete(userKey)
  })
}

export function getImportProgress(userKey: string, fileId: string): Promise<FileImportSettings | undefined> {
  return transact(userKey, ['progress'], 'readonly', store =>
    answer(store('progress').get(`${userKey}:${fileId}`)),
  )
}

/** Read and written in one transaction, so that two windows never lose each other's changes. */
export function updateImportProgress(
  userKey: string,
  fileId: string,
  change: (settings: FileImportSettings) => FileImportSettings,
): Promise<FileImportSettings> {
  const key = `${userKey}:${fileId}`
  return transact(userKey, ['progress'], 'readwrite', async store => {
    // A file without settings starts from empty ones. If `change` throws, the `put` is never
    // reached and the stored settings stay.
    const changed = change((await answer(store('progress').get(key))) ?? { progress: {}, exchangeRate: '' })
    store('progress').put(changed, key)
    return changed
  })
}

/** The rates of single rows never leave this device. */
export async function getRowRates(userKey: string, fileId: string): Promise<RowRates> {
  return (await getImportProgress(userKey, fileId))?.rowRates ?? {}
}

export async function saveRowRates(
  userKey: string,
  fileId: string,
  rowId: string,
  values: RowRates[string],
): Promise<RowRates> {
  const { rowRates = {} } = await updateImportProgress(userKey, fileId, settings => {
    const before = settings.rowRates?.[rowId]
    // The calculator is merged one level deeper than the other values: a stored `originalRate` of
    // 50 survives a save that brings only `clearanceBasis`. Spread last below, the merged
    // calculator wins over the partial one in `values`.
    const calculator = values.calculator && { calculator: { ...before?.calculator, ...values.calculator } }
    return {
      ...settings,
      rowRates: { ...settings.rowRates, [rowId]: { ...before, ...values, ...calculator } },
    }
  })
  return rowRates
}
