/*
 * Runs the offline database against a second connection, an import worker and a killed worker, in
 * real browser storage. Before each test the database is deleted, and only then does listening for
 * changes begin, so that the deletion itself is not among the announced changes. The tests then
 * hold up, interrupt or race an operation and check what is left in the stores.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { IDB_NAMES } from '../foundation/slot'
import { commitLocalSale } from './commits/sale'
import { contents, fill, row, saleOf } from './commits/testing'
import { bulkUpsert } from './database/bulk'
import { openOfflineDB } from './database/connection'
import { OFFLINE_DB_VERSION } from './database/schema'
import { importRowsInWorker } from './database/workers/importRows'
import type { StoredChanges } from './live/changes'
import { onStored } from './live/onStored'
import { getAll, getStoreCount } from './reads/queries'
import { withoutOfflineDB } from './testing'
import { deleteAndRecreateDB } from './upkeep/clearing'

// Browser storage is shared by windows and workers. In the desktop shell one window has its databases to itself.

const announced: StoredChanges[] = []
/**
 * Does nothing at first, so that the cleanup can run even when the setup fails before it has
 * subscribed.
 */
let stopListening = () => {}

beforeEach(async () => {
  await withoutOfflineDB()
  announced.length = 0
  stopListening = onStored(['customers'], changes => announced.push(changes))
})
afterEach(() => {
  stopListening()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

/**
 * A bare connection, as another window would hold it. Without a version it opens the database as
 * it stands; the upgrade handler runs only when the database is new or the version rises. It
 * ignores version changes unless a test gives it a handler, and so blocks them.
 */
const openElsewhere = (version?: number) =>
  new Promise<IDBDatabase>(resolve => {
    const request = indexedDB.open(IDB_NAMES.offline, version)
    request.onupgradeneeded = () => request.result.createObjectStore('meta', { keyPath: 'key' })
    request.onsuccess = () => resolve(request.result)
  })

const customers = (count: number) =>
  Array.from({ length: count }, (_, i) => ({
    pk: `customers:${i}`,
    table: 'customers',
    name: `Customer ${i}`,
  }))

const sentBill = { pk: 'sales:7', table: 'sales', server_id: 7 }
const localBill = { pk: 'sales:local:a', table: 'sales', server_id: null }

test('an opening that another window blocks ends in time, and serves the next operation when it comes late', async () => {
  const older = await openElsewhere(9)
  vi.useFakeTimers()
  const opening = openOfflineDB()
  const queued = openOfflineDB()
  // Collected before the clock moves, so that both rejections already have a handler when they
  // come.
  const failures = Promise.allSettled([opening, queued])
  await vi.advanceTimersByTimeAsync(15_000)
  expect(await failures).toMatchObject([
    {
      reason: {
        message: 'IndexedDB open timeout - database may be blocked or browser storage quota exceeded',
      },
    },
    { status: 'rejected' },
  ])
  expect(localStorage.getItem('indexeddb-blocked')).toBe('true')

  vi.useRealTimers()
  // Closing the old connection unblocks the request that is still pending. The flag in
  // localStorage goes once that late opening succeeds, and the count then works on the upgraded
  // database.
  older.close()
  await expect.poll(() => localStorage.getItem('indexeddb-blocked')).toBeNull()
  expect(await getStoreCount('tables')).toBe(0)
})

test('a first download is written by the worker, and told without its keys', async () => {
  await openOfflineDB()
  // The spy sees this page only, because a worker has its own IDBDatabase prototype. No call here
  // means that the rows were written over there.
  const transactions = vi.spyOn(IDBDatabase.prototype, 'transaction')
  await bulkUpsert('tables', customers(12_000), { initialImport: true })
  expect(transactions).not.toHaveBeenCalled()
  expect(await getStoreCount('tables')).toBe(12_000)
  expect(announced).toEqual([{ customers: 'all' }])
})

test('a failed import stops the worker, and the next one starts another', async () => {
  await openOfflineDB()
  // Without pk the store finds no key in the row, and the write fails.
  const broken = customers(1).map(({ name }) => ({ name }))
  await expect(importRowsInWorker(IDB_NAMES.offline, 'tables', broken)).rejects.toThrow('key path')
  await expect(importRowsInWorker('MissingDB', 'tables', customers(1))).rejects.toThrow('not initialized')
  // The refused import must not leave an empty database under the wrong name.
  expect((await indexedDB.databases()).map(({ name }) => name)).not.toContain('MissingDB')
  expect(await importRowsInWorker(IDB_NAMES.offline, 'tables', customers(1))).toBe(true)
})

test('a till killed in the middle of a sale has all of it or nothing, and can repeat it', async () => {
  // 40 lines of 0.1 take 4 from a stock of 10, which leaves 6. The comparisons are exact, so a
  // rounding error from adding up 0.1 would fail them.
  const sale = saleOf(Array.from({ length: 40 }, () => ({ product_id: 7, quantity: 0.1 })))
  // Killed a little later each time, until the sale is through.
  for (let delayInMs = 0, isThrough = false; !isThrough; delayInMs = delayInMs * 1.2 + 2) {
    // Each round starts from an empty database. The delays grow as 0, 2, 4.4, 7.28 ms and so on,
    // which tries early moments closely and still reaches the end of the commit.
    await withoutOfflineDB()
    await fill({ products: [row('product', 7, { stock: 10 })] })
    const till = new Worker(new URL('./commits/killedTill.worker.ts', import.meta.url), { type: 'module' })
    const isCommitting = new Promise(resolve => till.addEventListener('message', resolve, { once: true }))
    till.postMessage(sale)
    await isCommitting
    await new Promise(resolve => setTimeout(resolve, delayInMs))
    till.terminate()

    const { tables, products, outbox } = await contents()
    isThrough = tables.length > 0
    // All of it is 41 rows, the bill and its 40 lines, with one outbox entry and the stock
    // reduced. Any mixture of the two outcomes fails.
    expect([tables.length, outbox.length, products[0]?.stock]).toEqual(isThrough ? [41, 1, 6] : [0, 0, 10])
    await commitLocalSale(sale)
    // The stock is 6 either way: a lost sale is booked now, and a saved one must not be taken from
    // the stock twice.
    expect((await contents()).products[0]?.stock).toBe(6)
  }
})

test('a bill that another window makes while a deletion waits for it is kept', async () => {
  await fill({ tables: [sentBill] })
  const otherWindow = await openElsewhere()
  // The first check of the deletion has passed by now, as it saw only the sent bill. Its version
  // change calls this handler; close() lets the write finish, so the second check, inside the
  // version change, finds the local bill and aborts.
  otherWindow.onversionchange = () => {
    otherWindow.transaction('tables', 'readwrite').objectStore('tables').put(localBill)
    otherWindow.close()
  }
  await expect(deleteAndRecreateDB()).rejects.toThrow('A local bill still needs to sync')
  expect(await getAll('tables')).toHaveLength(2)
})

test('a deletion that another window holds up is reported, and does not happen behind its back', async () => {
  await fill({ tables: [sentBill] })
  const otherWindow = await openElsewhere()
  // Only setTimeout is faked, and before the deletion starts, so that its limit of 10 seconds runs
  // on this clock.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const deletion = expect(deleteAndRecreateDB({ acceptLoss: true })).rejects.toThrow(
    'Close all other windows',
  )
  await vi.advanceTimersByTimeAsync(10_000)
  await deletion
  vi.useRealTimers()

  // Now the waiting version change gets its turn, but too late: it deletes nothing and aborts,
  // which leaves the old version number and the row in place.
  otherWindow.close()
  expect((await openOfflineDB()).version).toBe(OFFLINE_DB_VERSION)
  expect(await getAll('tables')).toHaveLength(1)
})
