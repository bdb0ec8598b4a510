/*
 * Keeps a copy of the session in IndexedDB, as one row for the token and one for the user.
 * Reading, writing and deleting each run in a single transaction over a shared connection, which
 * is opened at the first use. They resolve only after that transaction has completed.
 */
import { getIndexedDBFactory } from '../foundation/indexedDb'
import { IDB_NAMES, lsUnderscore } from '../foundation/slot'
import type { Session, SessionUser } from './types'

const STORE = 'auth'
export const TOKEN_KEY = lsUnderscore('token')
export const USER_KEY = lsUnderscore('user')

interface AuthRecord {
  key: string
  value: unknown
  expires_at: string | null
  stored_at: string
}

export interface DatabaseCopy extends Session {
  storedAt: string
}

let connection: Promise<IDBDatabase> | undefined

function openAuthDB(): Promise<IDBDatabase> {
  // The promise is kept before the database is open, so calls made meanwhile share one attempt. A
  // failed attempt is forgotten below, or every later call would get the same error.
  connection ??= new Promise<IDBDatabase>((resolve, reject) => {
    const request = getIndexedDBFactory().open(IDB_NAMES.auth, 1)
    request.onupgradeneeded = () => {
      if (request.result.objectStoreNames.contains(STORE)) return
      request.result.createObjectStore(STORE, { keyPath: 'key' }).createIndex('expires_at', 'expires_at')
    }
    request.onsuccess = () => {
      const database = request.result
      // Another window may delete or upgrade it at any time; the next call opens it again.
      const forget = () => {
        connection = undefined
      }
      database.onclose = forget
      // An open connection would block the other window's upgrade or deletion. Closing it from
      // here fires no close event, so it has to be forgotten explicitly.
      database.onversionchange = () => {
        database.close()
        forget()
      }
      resolve(database)
    }
    request.onerror = () => reject(request.error)
  }).catch(error => {
    connection = undefined
    throw error
  })
  return connection
}

/** Runs the requests of one transaction; both rows of a session are written or read together. */
async function inStore<T>(mode: IDBTransactionMode, run: (store: IDBObjectStore) => T): Promise<T> {
  const transaction = (await openAuthDB()).transaction(STORE, mode, { durability: 'strict' })
  // All requests must be made synchronously in here: a transaction without open requests commits
  // by itself.
  const requests = run(transaction.objectStore(STORE))
  await new Promise<void>((resolve, reject) => {
    // Only now are the results of the requests certain to be there. A failed request aborts the
    // transaction and so ends in the rejection.
    transaction.oncomplete = () => resolve()
    transaction.onabort = () => reject(transaction.error)
  })
  return requests
}

export async function readDatabaseCopy(): Promise<DatabaseCopy | null> {
  const requests = await inStore('readonly', store => [store.get(TOKEN_KEY), store.get(USER_KEY)])
  const [token, user] = requests.map(request => request.result as AuthRecord | undefined)
  if (typeof token?.value !== 'string' || !token.value) return null
  // Only this module writes the row, always with the whole user.
  return { token: token.value, user: (user?.value as SessionUser) ?? null, storedAt: token.stored_at }
}

export async function writeDatabaseCopy({ token, user }: Session): Promise<void> {
  const stored_at = new Date().toISOString()
  const record = (key: string, value: unknown): AuthRecord => ({ key, value, expires_at: null, stored_at })
  await inStore('readwrite', store => {
    store.put(record(TOKEN_KEY, token))
    // Without a user the old row has to go, or the new token would be read back with the former
    // person.
    if (user) store.put(record(USER_KEY, user))
    else store.delete(USER_KEY)
  })
}

export async function deleteDatabaseCopy(): Promise<void> {
  await inStore('readwrite', store => {
    store.delete(TOKEN_KEY)
    store.delete(USER_KEY)
  })
}
