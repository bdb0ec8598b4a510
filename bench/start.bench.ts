/*
 * Times what a till reads after its start, the newest 50 bills and a catalogue of 10,000 products,
 * against bare IndexedDB reads. The rows are stored once, before the test. In each round our side
 * calls forgetConnection before it reads, while the bare side opens a connection of its own and
 * closes it again.
 */
import { beforeAll, test } from 'vitest'
import { IDB_NAMES } from '../app/foundation/slot'
import { bulkUpsert } from '../app/storage/database/bulk'
import { forgetConnection, openOfflineDB } from '../app/storage/database/connection'
import { getProductsInPages } from '../app/storage/reads/pages'
import { getRecentTablesByBranch } from '../app/storage/reads/rows'
import { compare } from './compare'

const shop = { business_id: 1, branch_id: 2 }
const STORED = { initialImport: true }

beforeAll(async () => {
  // Rows are a minute apart: row 60 is an hour younger than row 0. ISO texts sort as their times
  // do, so the index on created_at has a clear newest end.
  const row = (kind: string, table: string, index: number) => ({
    pk: `${kind}:${index + 1}`,
    table,
    server_id: index + 1,
    ...shop,
    created_at: new Date(1.7e12 + index * 60_000).toISOString(),
    name: `Milk powder ${index}`,
    price: 1250.5,
  })
  await bulkUpsert(
    'products',
    Array.from({ length: 10_000 }, (_, i) => row('product', 'products', i)),
    STORED,
  )
  await bulkUpsert(
    'tables',
    Array.from({ length: 40_000 }, (_, i) => row('sales', 'sales', i)),
    STORED,
  )
})

function openBare(): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    // Without a version the database opens as it stands, so its stores must exist already; the
    // writes before the test see to that.
    const request = indexedDB.open(IDB_NAMES.offline)
    request.onsuccess = () => resolve(request.result)
    request.onerror = reject
  })
}

function read(request: IDBRequest<unknown[]>): Promise<unknown[]> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = reject
  })
}

function readNewest(index: IDBIndex, count: number): Promise<unknown[]> {
  return new Promise((resolve, reject) => {
    const rows: unknown[] = []
    const request = index.openCursor(IDBKeyRange.bound(['sales', 2, ''], ['sales', 2, '\uffff']), 'prev')
    request.onerror = reject
    request.onsuccess = () => {
      if (request.result) rows.push(request.result.value)
      // The walk ends at the wanted count, or at a null cursor when there are fewer rows; then
      // those found so far are given.
      if (!request.result || rows.length === count) resolve(rows)
      else request.result.continue()
    }
  })
}

test('the till starts with 50,000 rows stored', async () => {
  await compare(
    'First bill list after the start, 50,000 rows stored',
    {
      ours: async () => {
        forgetConnection()
        await openOfflineDB()
        await getRecentTablesByBranch('sales', 2, 50)
      },
      bare: async () => {
        const database = await openBare()
        await readNewest(
          database.transaction('tables').objectStore('tables').index('table_branch_created'),
          50,
        )
        // Otherwise each round would leave one more connection open.
        database.close()
      },
    },
    20,
  )
  await compare(
    'Catalogue of 10,000 products after the start',
    {
      ours: async () => {
        forgetConnection()
        await getProductsInPages(shop)
      },
      bare: async () => {
        const database = await openBare()
        const index = database.transaction('products').objectStore('products').index('business_branch')
        // The key is the business and the branch of the stored rows, so all 10,000 products come
        // in one request.
        await read(index.getAll([1, 2]))
        database.close()
      },
    },
    10,
  )
})
