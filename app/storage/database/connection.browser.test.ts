/*
 * Checks the opening and upgrading of the offline database, and the transactions built on it,
 * against a real IndexedDB. `openAt` plays a page of another version: it prepares an older
 * database for `openOfflineDB` to upgrade, or upgrades to a newer one while this window is still
 * in use. The later tests drive `openOfflineTransaction` and `writeTogether` through success,
 * refusal and failure, and mostly judge them by what is stored afterwards. Mocks and fake timers
 * are undone after a test, because they replace methods that the whole page shares.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { onAppEvent } from '../../foundation/events'
import { isNativeSqliteStorage } from '../../foundation/indexedDb'
import { markSaleInProgress } from '../../foundation/saleInProgress'
import { IDB_NAMES } from '../../foundation/slot'
import { APP_VERSION } from '../../foundation/version'
import { getAll, getAllByIndex, getById, getStoreCount } from '../reads/queries'
import { withoutOfflineDB } from '../testing'
import { openOfflineDB, openOfflineTransaction } from './connection'
import { answer } from './requests'
import { makePk, OFFLINE_DB_VERSION, OFFLINE_STORES } from './schema'
import { writeTogether } from './writeTogether'

beforeEach(withoutOfflineDB)
afterEach(() => {
  vi.restoreAllMocks()
  vi.useRealTimers()
})

/** As a page that runs another version opens the database. */
function openAt(
  version: number,
  upgrade: (db: IDBDatabase, transaction: IDBTransaction) => void,
): Promise<IDBDatabase> {
  // Goes past `openOfflineDB`, so that the test picks the version and the stores. There is no
  // handler for a blocked request: the promise just stays pending until the other connections
  // close.
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(IDB_NAMES.offline, version)
    request.onupgradeneeded = () => request.transaction && upgrade(request.result, request.transaction)
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })
}

test('keys name the server id where there is one', () => {
  // Zero counts as a server id; only a missing one leads to the local key.
  expect(makePk('sales', 0, 'x')).toBe('sales:0')
  expect(makePk('sales', null, 'x')).toBe('sales:local:x')
})

test('a new database holds the marker of its version and nothing else', async () => {
  const db = await openOfflineDB()
  expect([...db.objectStoreNames].sort()).toEqual(Object.keys(OFFLINE_STORES).sort())
  // The marker is written for a new database only; after the upgrade in the next test `meta` is
  // empty.
  expect(await getAll('meta')).toEqual([{ key: `fresh-update:${APP_VERSION}`, value: true }])
})

test('an upgrade adds what is missing and keeps every record', async () => {
  // The old store lacks the index on `product_name` and has a store that the schema no longer
  // knows. The upgrade must add the one, drop the other and leave the product alone.
  const older = await openAt(9, db => {
    const products = db.createObjectStore('products', { keyPath: 'pk' })
    products.createIndex('barcode', 'barcode')
    products.put({ pk: 'product:1', barcode: '479', product_name: 'Soap' })
    db.createObjectStore('sync_activity', { keyPath: 'id' })
  })
  // An upgrade cannot start while another connection is open, so the older one has to go first.
  older.close()

  const db = await openOfflineDB()
  expect(db.objectStoreNames.contains('sync_activity')).toBe(false)
  // The record is older than this index: IndexedDB fills a new index from the rows already stored.
  expect(await getAllByIndex('products', 'product_name', 'Soap')).toHaveLength(1)
  expect(await getAllByIndex('products', 'barcode', '479')).toHaveLength(1)
  expect(await getAll('meta')).toEqual([])
})

test('an upgrade of years of sales is waited for, and the staff read why', async () => {
  const older = await openAt(9, db => db.createObjectStore('tables', { keyPath: 'pk' }))
  older.close()
  const told = vi.fn()
  const stop = onAppEvent('appToast', told)
  // Only the timers are faked. The database's own events still arrive by themselves, so the
  // opening can be awaited.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
  const { createIndex } = IDBObjectStore.prototype
  vi.spyOn(IDBObjectStore.prototype, 'createIndex').mockImplementation(function (
    this: IDBObjectStore,
    ...index
  ) {
    // Each index that the upgrade creates seems to take ten seconds, so time limits and notices
    // that run on timers come due in the middle of the upgrade.
    vi.advanceTimersByTime(10_000)
    return createIndex.apply(this, index)
  })
  expect((await openOfflineDB()).version).toBe(OFFLINE_DB_VERSION)
  expect(localStorage.getItem('indexeddb-blocked')).toBeNull()
  expect(told).toHaveBeenCalled()
  told.mockClear()
  // Once the database is open, no timer left over from the waiting may tell the staff again.
  vi.advanceTimersByTime(10_000)
  expect(told).not.toHaveBeenCalled()
  stop()
})

test('a window of a newer version upgrades beside this one, and both go on selling', async () => {
  await writeTogether(['tables'], tx => tx.put('tables', { pk: 'sales:1', table: 'sales', till: 'A' }))
  const endSale = markSaleInProgress()
  let isUpgraded = false
  // Not awaited yet: where the windows take turns, the upgrade may only come through after this
  // window has finished its work.
  const upgrading = openAt(OFFLINE_DB_VERSION + 1, (_, upgrade) => {
    isUpgraded = true
    upgrade.objectStore('tables').createIndex('till', 'till')
  })
  expect(await getStoreCount('tables')).toBe(1)
  // In a browser the upgrade needs every older connection closed. That it has run shows that this
  // window let go of its own even during a sale, and the count above was answered all the same.
  expect(isUpgraded).toBe(isNativeSqliteStorage()) // There the windows take turns.
  endSale()
  const newer = await upgrading
  // The database now has a higher version than this window knows. Opening it with the lower number
  // would fail with a `VersionError`, so this write proves that the window copes with the newer
  // one.
  await writeTogether(['tables'], tx => tx.put('tables', { pk: 'sales:2', table: 'sales', till: 'A' }))
  expect(await getStoreCount('tables')).toBe(2)
  // The first bill was stored before the index existed, the second by a window that does not know
  // it. Both must be found through it.
  const bills = newer.transaction('tables').objectStore('tables').index('till').getAll('A')
  expect(await answer(bills)).toHaveLength(2)
  expect(localStorage.getItem('indexeddb-blocked')).toBeNull()
  newer.close()
})

test('everybody who asks during the opening gets the same connection', async () => {
  const open = vi.spyOn(indexedDB, 'open')
  // All ten calls start before the first opening can finish, so they have to share the one that is
  // pending.
  const connections = await Promise.all(Array.from({ length: 10 }, openOfflineDB))
  expect(new Set(connections).size).toBe(1)
  expect(open).toHaveBeenCalledOnce()
})

test('a transaction over rows covers the receipts, and is still active when it is handed over', async () => {
  const transaction = await openOfflineTransaction('tables', 'readwrite')
  expect([...transaction.objectStoreNames]).toEqual(['meta', 'tables'])
  // This put is itself a check: it throws if the transaction has become inactive, which happens
  // when control goes back to the event loop with no request pending.
  transaction.objectStore('tables').put({ pk: 'sales:1' })
})

test('a transaction that cannot be opened is tried three times', async () => {
  const open = vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementation(() => {
    throw new DOMException('gone', 'NotFoundError')
  })
  await expect(openOfflineTransaction('outbox', 'readonly')).rejects.toThrow('gone')
  expect(open).toHaveBeenCalledTimes(3)
})

test('what is written together is stored together', async () => {
  const id = await writeTogether(['tables', 'outbox'], async tx => {
    tx.put('tables', { pk: 'sales:1', total: 5 })
    // The put is not awaited, yet this read sees it, since requests of one transaction run in
    // order. The key from `add` becomes the result of `writeTogether`.
    const sale = await tx.get<{ pk: string; total: number }>('tables', 'sales:1')
    return tx.add('outbox', { entity: 'sales', status: 'pending', data: sale })
  })
  expect(await getById('outbox', id)).toMatchObject({ data: { total: 5 } })
})

test.each<[string, Parameters<typeof writeTogether>[1], string | RegExp]>([
  [
    'a refusal',
    async tx => {
      tx.put('tables', { pk: 'sales:1' })
      // Waiting for this read makes sure that the put has been carried out, so the refusal must
      // undo a write and not merely skip it.
      await tx.get('tables', 'sales:1')
      throw new Error('Sale belongs to another branch')
    },
    'Sale belongs to another branch',
  ],
  [
    'a write that the database refuses',
    async tx => {
      tx.put('tables', { pk: 'sales:1' })
      // The key is taken by the line before, so this request fails later, as an event and not as
      // an exception. The pattern covers the wording of both database engines.
      tx.add('tables', { pk: 'sales:1' })
      await tx.get('tables', 'sales:1')
    },
    /Key already exists|UNIQUE constraint/,
  ],
  [
    'a record without key',
    tx => {
      tx.put('tables', { pk: 'sales:1' })
      // Without `pk` the put throws at once, while the valid put before it is already under way
      // and must be undone as well.
      tx.put('tables', { id: 2 })
    },
    /key path|Invalid database key/,
  ],
])('%s leaves nothing behind and says why', async (_case, work, reason) => {
  await expect(writeTogether(['tables'], work)).rejects.toThrow(reason)
  expect(await getStoreCount('tables')).toBe(0)
})

test('an atomic write that waits for something else fails loudly', async () => {
  const write = writeTogether(['tables'], async tx => {
    tx.put('tables', { pk: 'sales:1' })
    // IndexedDB commits a transaction by itself once nothing is pending, so after this timer the
    // second put comes too late. The caller must get an error, not half a write that looks
    // complete.
    await new Promise(resolve => setTimeout(resolve, 50))
    tx.put('tables', { pk: 'sales:2' })
  })
  await expect(write).rejects.toThrow('waited for something else')
})
