import { noteCleared, noteDeleted, noteWritten, type StoredChanges } from '../live/changes'
import { announceCommit, announceStored } from '../live/onStored'
import { openOfflineTransaction } from './connection'
import { allOrNothing, answer } from './requests'
import type { StoreName, TableRow } from './schema'

type Query = IDBValidKey | IDBKeyRange

/** What an atomic write may do. Reads are awaited, writes are not: if one fails, everything fails. */
export interface WriteTransaction {
  get<T = TableRow>(store: StoreName, key: IDBValidKey): Promise<T | null>
  getAll<T = TableRow>(store: StoreName, query?: Query): Promise<T[]>
  getAllByIndex<T = TableRow>(store: StoreName, index: string, query: Query): Promise<T[]>
  put(store: StoreName, record: object): void
  /** Fails when the key exists. Gives the key, which the outbox makes itself: a number. */
  add(store: StoreName, record: object): Promise<IDBValidKey>
  delete(store: StoreName, key: Query): void
  clear(store: StoreName): void
  /** Called once everything is stored, and never when it is not. */
  afterCommit(listener: () => void): void
}

export interface WriteOptions {
  /** `strict` survives a power cut: for what nobody could enter again (sales, refunds, money). */
  durability?: 'relaxed' | 'strict'
  /** What failed, for the rare end to which the database gives no reason. */
  failure?: string
}

/**
 * Stores everything that `work` writes, or nothing. Resolves with the result of `work` once it is committed and
 * `onStored` has told of it. If `work` throws, nothing is stored and its error comes back; if the database fails,
 * its own error does.
 *
 * Inside `work` await only the reads of the transaction: during any other wait the database would end it.
 *
 *     await writeTogether(['tables', 'outbox'], async tx => {
 *       const bill = await tx.get<Bill>('tables', pk)
 *       if (!bill) throw new Error('The bill is gone')
 *       tx.put('tables', { ...bill, notes })
 *     })
 */
export async function writeTogether<T>(
  stores: readonly StoreName[],
  work: (tx: WriteTransaction) => T | Promise<T>,
  { durability = 'relaxed', failure }: WriteOptions = {},
): Promise<T> {
  const transaction = await openOfflineTransaction(stores, 'readwrite', 3, durability)
  const changes: StoredChanges = {}
  const listeners: (() => void)[] = []
  const tx = {
    ...writesOf(transaction, changes),
    afterCommit: (listener: () => void) => listeners.push(listener),
  }
  const workAndAnnounce = async () => {
    const result = await work(tx)
    announceCommit(changes)
    return result
  }
  const result = await allOrNothing(transaction, workAndAnnounce, failure)
  announceStored(changes)
  for (const listener of listeners) listener()
  return result
}

function writesOf(
  transaction: IDBTransaction,
  changes: StoredChanges,
): Omit<WriteTransaction, 'afterCommit'> {
  const store = (name: StoreName) => transaction.objectStore(name)
  return {
    get: (name, key) => heard(answer(store(name).get(key)).then(record => record ?? null)),
    getAll: (name, query) => heard(answer(store(name).getAll(query))),
    getAllByIndex: (name, index, query) => heard(answer(store(name).index(index).getAll(query))),
    add(name, record) {
      noteWritten(changes, name, record)
      return heard(answer(store(name).add(record)))
    },
    put(name, record) {
      noteWritten(changes, name, record)
      store(name).put(record)
    },
    delete(name, key) {
      noteDeleted(changes, name, key)
      store(name).delete(key)
    },
    clear(name) {
      noteCleared(changes, name)
      store(name).clear()
    },
  }
}

/** A failed request fails the whole transaction, which is where it is heard, also when nobody awaits it here. */
function heard<T>(reading: Promise<T>): Promise<T> {
  reading.catch(() => {})
  return reading
}
