import { isServerId } from '../../../common/records/ids'
import { Refusal } from '../../../common/refusal'
import { getIndexedDBFactory } from '../../foundation/indexedDb'
import { IDB_NAMES } from '../../foundation/slot'
import { APP_VERSION } from '../../foundation/version'
import { abandonConnection, openOfflineTransaction } from '../database/connection'
import { allOrNothing, answer, walk, withTimeLimit } from '../database/requests'
import {
  freshMarker,
  GIFT_VOUCHERS,
  IMPORT_MARKS,
  OFFLINE_STORES,
  type OutboxEntry,
  PENDING_SALES,
  type StoreName,
  type TableRow,
  VERSION_OF_DELETION,
} from '../database/schema'
import { EVERYTHING } from '../live/changes'
import { announceStored } from '../live/onStored'
import { startingWith } from '../reads/queries'
import { clearSnapshotReceiptCache } from './receiptCache'

const ALL_STORES = Object.values(OFFLINE_STORES)
const STORES_WITH_LOCAL_ROWS: StoreName[] = ['tables', 'products', 'stock_movements']
const OTHER_WINDOWS_LIMIT_MS = 10_000

export interface ClearOptions {
  /** Only after somebody has read what will be lost and has said yes to it. Nothing that runs by itself may. */
  acceptLoss?: boolean
}

/** Nothing was cleared. The message says why, in words for the staff. */
export class UnsentWorkError extends Error {
  /** Lower floors cannot import the class. */
  override name = 'UnsentWorkError'
}

const PENDING_CHANGES = 'Pending changes must finish syncing before offline data can be reset.'
const LOCAL_BILL = 'A local bill still needs to sync. Open Outbox and resolve it before resetting.'
const UNREADABLE = 'The offline data cannot be read. Bills that were not sent yet would be lost with it.'

const isWaiting = (entry: { status: string }) => entry.status !== 'applied' && entry.status !== 'synced'
const isLocal = (row: TableRow) => !isServerId(row.server_id ?? row.id)
/** The copy of the vouchers can be fetched again, but not what waiting bills did to them. */
const isOnlyHere = (row: TableRow) =>
  row.table?.startsWith(GIFT_VOUCHERS) ? Array.isArray(row.own) && row.own.length > 0 : isLocal(row)

export async function refuseUnsent(transaction: IDBTransaction): Promise<void> {
  await walk<OutboxEntry>(transaction.objectStore('outbox'), null, 'next', entry => {
    if (isWaiting(entry)) throw new UnsentWorkError(PENDING_CHANGES)
  })
  const refuseLocalBill = (sale: TableRow) => {
    if (isLocal(sale)) throw new UnsentWorkError(LOCAL_BILL)
  }
  await walk(transaction.objectStore('sales'), null, 'next', refuseLocalBill)
  for (const table of ['sales', PENDING_SALES]) {
    const ofTable = transaction.objectStore('tables').index('table')
    await walk(ofTable, IDBKeyRange.only(table), 'next', refuseLocalBill)
  }
}

/** The waiting changes, and the records that only this device knows. */
async function readUnsent(transaction: IDBTransaction): Promise<[StoreName, object][]> {
  const unsent: [StoreName, object][] = []
  await walk<OutboxEntry>(transaction.objectStore('outbox'), null, 'next', entry => {
    if (isWaiting(entry)) unsent.push(['outbox', entry])
  })
  // A paid edit is booked on its bill as that stands here.
  const paid = await answer(transaction.objectStore('tables').index('table').getAll(PENDING_SALES))
  const edited = new Set(paid.flatMap(({ sale_id }) => (sale_id ? String(sale_id) : [])))
  const isEdited = ({ table, server_id, local_id, sale_id, local_sale_id }: TableRow) =>
    (table === 'sales' && [server_id, local_id].some(id => edited.has(String(id)))) ||
    (table === 'sale_items' && [sale_id, local_sale_id].some(id => edited.has(String(id))))
  for (const store of STORES_WITH_LOCAL_ROWS) {
    await walk<TableRow>(transaction.objectStore(store), null, 'next', row => {
      if (isOnlyHere(row) || isEdited(row)) unsent.push([store, row])
    })
  }
  return unsent
}

/** Goods that an import booked here and its list has yet to count: without the mark somebody would book them again. */
async function readUncounted(transaction: IDBTransaction): Promise<[StoreName, object][]> {
  const marks = transaction.objectStore('meta').getAll(startingWith(IMPORT_MARKS))
  const uncounted = (await answer(marks)).filter(({ value }) => value?.status === 'local_saved')
  return uncounted.map(mark => ['meta', mark])
}

/**
 * Clears all local data once for a version; false when that was done before. Check and clearing are one
 * transaction, so that a bill made meanwhile in another window either prevents it or comes after it.
 */
export async function resetOfflineDBForUpdate(version: string): Promise<boolean> {
  if (!version) throw new Error('The update version is missing.')
  return clearStores(version, 'refuse', { isOnlyOnce: true })
}

async function clearStores(
  version: string,
  unsent: 'refuse' | 'keep' | 'lose',
  { isOnlyOnce = false } = {},
): Promise<boolean> {
  const transaction = await openOfflineTransaction(ALL_STORES, 'readwrite')
  const marker = freshMarker(version)
  const clear = async () => {
    if (isOnlyOnce && (await answer(transaction.objectStore('meta').get(marker.key)))?.value === true)
      return false
    if (unsent === 'refuse') await refuseUnsent(transaction)
    const kept = unsent === 'lose' ? [] : await readUncounted(transaction)
    if (unsent === 'keep') kept.push(...(await readUnsent(transaction)))
    for (const store of ALL_STORES) transaction.objectStore(store).clear()
    transaction.objectStore('meta').put(marker)
    for (const [store, record] of kept) transaction.objectStore(store).put(record)
    return true
  }
  const isCleared = await allOrNothing(transaction, clear, 'Offline reset failed.')
  clearSnapshotReceiptCache()
  if (isCleared) announceStored(EVERYTHING)
  return isCleared
}

/** Empties the local copy, and deletes the database when it can't be emptied. Refuses while anything is unsent. */
export async function clearOfflineDB({ acceptLoss = false }: ClearOptions = {}): Promise<true> {
  try {
    await clearStores(APP_VERSION, acceptLoss ? 'lose' : 'refuse')
  } catch (error) {
    if (error instanceof UnsentWorkError) throw error
    console.warn('[offlineDB] clearOfflineDB failed (database may be blocked):', error)
    return deleteAndRecreateDB({ acceptLoss })
  }
  await clearApiCaches()
  return true
}

/**
 * Makes room for another user: only the work that the server does not have yet stays. It carries its own business
 * and branch, and goes out when somebody with access to them signs in.
 */
export async function clearSentData(): Promise<void> {
  await clearStores(APP_VERSION, 'keep')
  await clearApiCaches()
}

async function clearApiCaches(): Promise<void> {
  try {
    const names = await caches.keys()
    await Promise.all(names.filter(name => name.includes('api-cache')).map(name => caches.delete(name)))
  } catch (error) {
    console.warn('[offlineDB] api-cache clear failed (non-fatal):', error)
  }
}

/** Deletes a damaged database; the next operation creates it anew. Refuses while anything is or may be unsent. */
export async function deleteAndRecreateDB({ acceptLoss = false }: ClearOptions = {}): Promise<true> {
  if (!acceptLoss) await refuseUnsentOrUnreadable()
  abandonConnection(new Error('The offline database is being deleted'))
  try {
    // Asked once more at the very moment: another window may have sold something since.
    await deleteWhenAlone(IDB_NAMES.offline, acceptLoss ? undefined : refuseUnsent)
  } catch (error) {
    console.error('[offlineDB] Failed to delete database:', error)
    throw error
  }
  clearSnapshotReceiptCache()
  announceStored(EVERYTHING)
  return true
}

async function refuseUnsentOrUnreadable(): Promise<void> {
  const check = async () => refuseUnsent(await openOfflineTransaction(ALL_STORES, 'readonly', 1))
  try {
    await withTimeLimit(check(), 5_000, 'no answer')
  } catch (cause) {
    throw cause instanceof UnsentWorkError ? cause : new UnsentWorkError(UNREADABLE, { cause })
  }
}

/**
 * A deletion that other windows hold up can't be taken back: it would happen when they close, and take with it
 * the bills that they make until then. So this first asks for a version change, which it can still refuse when
 * its turn comes too late, or when `check` then finds a reason against it.
 */
export function deleteWhenAlone(
  name: string,
  check?: (transaction: IDBTransaction) => Promise<void>,
): Promise<void> {
  const factory = getIndexedDBFactory()
  return new Promise((resolve, reject) => {
    let isTooLate = false
    const timer = setTimeout(() => {
      isTooLate = true
      reject(
        new Refusal(
          'Close all other windows of this application and try again. They still use the offline data.',
        ),
      )
    }, OTHER_WINDOWS_LIMIT_MS)

    const remove = () => {
      if (isTooLate) return
      const removal = factory.deleteDatabase(name)
      removal.onsuccess = () => {
        clearTimeout(timer)
        resolve()
      }
      removal.onerror = () => {
        clearTimeout(timer)
        reject(removal.error)
      }
    }
    const turn = factory.open(name, VERSION_OF_DELETION)
    turn.onblocked = () => console.warn('[offlineDB] Database delete blocked (may have open connections)')
    turn.onupgradeneeded = async () => {
      const { transaction } = turn
      try {
        if (check && transaction) await check(transaction)
        remove() // Waits behind this version change, before anybody else's turn.
      } catch (error) {
        clearTimeout(timer)
        reject(error)
      }
      transaction?.abort()
    }
    turn.onerror = event => {
      event.preventDefault()
      // What can't even be opened is in nobody's use.
      if (turn.error?.name !== 'AbortError') remove()
    }
  })
}
