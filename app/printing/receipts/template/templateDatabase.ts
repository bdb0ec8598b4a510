import type { StoredReceiptSettings } from '../../../../common/receipt/receiptSettings'
import { getIndexedDBFactory } from '../../../foundation/indexedDb'
import { IDB_NAMES } from '../../../foundation/slot'
import { answer } from '../../../storage/database/requests'

const STORE = 'settings'

/** Templates carry logos of some hundred kilobytes, so they lie apart from what sync reads and compares. */
async function inStore<T>(
  mode: IDBTransactionMode,
  run: (store: IDBObjectStore) => IDBRequest<T>,
): Promise<T> {
  const opening = getIndexedDBFactory().open(IDB_NAMES.businessReceipt, 1)
  opening.onupgradeneeded = () => opening.result.createObjectStore(STORE)
  const database = await answer(opening)
  try {
    const transaction = database.transaction(STORE, mode)
    const request = run(transaction.objectStore(STORE))
    await new Promise<void>((resolve, reject) => {
      transaction.oncomplete = () => resolve()
      transaction.onabort = () =>
        reject(transaction.error ?? new Error('Receipt settings were not saved on this device'))
    })
    return request.result
  } finally {
    database.close()
  }
}

export const loadTemplate = (business: string): Promise<unknown> =>
  inStore('readonly', store => store.get(business))

export const saveTemplate = (business: string, template: StoredReceiptSettings) =>
  inStore('readwrite', store => store.put({ ...template }, business))
