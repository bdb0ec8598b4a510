import { getIndexedDBFactory } from '../../foundation/indexedDb'
import { answer } from './requests'

const STORE = 'settings'

/** One transaction on a database of one store, for what carries pictures and lies apart from what sync compares. */
export async function inSmallDatabase<T>(
  name: string,
  mode: IDBTransactionMode,
  run: (store: IDBObjectStore) => IDBRequest<T>,
  notSaved: string,
): Promise<T> {
  const opening = getIndexedDBFactory().open(name, 1)
  opening.onupgradeneeded = () => opening.result.createObjectStore(STORE)
  const database = await answer(opening)
  try {
    const transaction = database.transaction(STORE, mode, { durability: 'strict' })
    const request = run(transaction.objectStore(STORE))
    await new Promise<void>((resolve, reject) => {
      transaction.oncomplete = () => resolve()
      transaction.onabort = () => reject(transaction.error ?? new Error(notSaved))
    })
    return request.result
  } finally {
    database.close()
  }
}
