/*
 * Checks what the ways of clearing offline data remove, keep and refuse. Each test starts with a
 * new database, writes a mixture of sent and unsent records, clears, and reads the stores back. A
 * record counts as sent by its server_id, an outbox entry by its status.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { APP_VERSION } from '../../foundation/version'
import type { StoreName } from '../database/schema'
import { writeTogether } from '../database/writeTogether'
import { getAll } from '../reads/queries'
import { withoutOfflineDB } from '../testing'
import { clearOfflineDB, clearSentData, deleteAndRecreateDB, resetOfflineDBForUpdate } from './clearing'

beforeEach(withoutOfflineDB)
afterEach(() => vi.useRealTimers())

async function store(records: [StoreName, object][]): Promise<void> {
  // One transaction over the stores that the tests write to; a record for another store needs its
  // name added here.
  await writeTogether(['tables', 'outbox', 'products', 'meta'], tx => {
    for (const [name, record] of records) tx.put(name, record)
  })
}

const sentBill: [StoreName, object] = ['tables', { pk: 'sales:7', table: 'sales', server_id: 7 }]
const localBill: [StoreName, object] = ['tables', { pk: 'sales:local:a', table: 'sales', server_id: null }]
const applied: [StoreName, object] = ['outbox', { id: 1, status: 'applied' }]
const refused: [StoreName, object] = ['outbox', { id: 2, status: 'error' }]

const PENDING = 'Pending changes must finish syncing before offline data can be reset.'
const BILL = 'A local bill still needs to sync. Open Outbox and resolve it before resetting.'

test.each([
  ['a change', refused, PENDING],
  ['a bill', localBill, BILL],
])('nothing is cleared while %s is unsent', async (_case, record, message) => {
  // Both cases make three records in tables and outbox together. In the case of the bill the
  // outbox holds only an applied entry, so the refusal must come from the bill itself.
  await store([sentBill, applied, record])
  await expect(resetOfflineDBForUpdate('2.0.0')).rejects.toThrow(message)
  await expect(clearOfflineDB()).rejects.toThrow(message)
  await expect(deleteAndRecreateDB()).rejects.toThrow(message)
  expect((await getAll('tables')).length + (await getAll('outbox')).length).toBe(3)
  // A refused reset must not leave its marker, which would be a second row here and would make the
  // next attempt believe that the work was done.
  expect(await getAll('meta')).toHaveLength(1)
})

test('a version resets the data once', async () => {
  await store([sentBill, applied])
  expect(await resetOfflineDBForUpdate('2.0.0')).toBe(true)
  expect(await getAll('tables')).toEqual([])
  // Clearing empties meta as well, so the marker has to be written after that, in the same
  // transaction.
  expect(await getAll('meta')).toEqual([{ key: 'fresh-update:2.0.0', value: true }])

  await store([sentBill])
  // The marker is looked up before anything else, so a bill stored after the first reset survives
  // the second call.
  expect(await resetOfflineDBForUpdate('2.0.0')).toBe(false)
  expect(await getAll('tables')).toHaveLength(1)
})

test('clearing removes the stored answers of the server too', async () => {
  await caches.open('tavro-api-cache-1')
  await caches.open('tavro-files')
  await store([sentBill])
  await clearOfflineDB()
  expect(await getAll('meta')).toEqual([{ key: `fresh-update:${APP_VERSION}`, value: true }])
  // Only caches with 'api-cache' in their name go; other cached files stay.
  expect(await caches.keys()).toEqual(['tavro-files'])
})

test('goods of an import that its list has yet to count are remembered', async () => {
  const mark = (id: string, status: string) => ({ key: `product-import-operation:${id}`, value: { status } })
  for (const clear of [clearOfflineDB, clearSentData, () => resetOfflineDBForUpdate('2.0.0')]) {
    // Stored anew in each round, because the round before has removed mark b. Only the status
    // 'local_saved' still waits to be counted.
    await store([sentBill, ['meta', mark('a', 'local_saved')], ['meta', mark('b', 'shared')]])
    await clear()
    const marks = (await getAll<{ key: string }>('meta')).filter(({ key }) =>
      key.startsWith('product-import'),
    )
    expect(marks).toEqual([mark('a', 'local_saved')])
  }
})

test('when another user signs in, the unsent work of the former one stays', async () => {
  const localProduct: [StoreName, object] = ['products', { pk: 'product:local:b', local_id: 'b' }]
  // A paid edit is booked on the bill as it stands here.
  const edited = [
    { pk: 'pending_sale_commits:local:e', table: 'pending_sale_commits', kind: 'update', sale_id: 8 },
    { pk: 'sale_items:80', table: 'sale_items', server_id: 80, sale_id: 8 },
    { pk: 'sales:8', table: 'sales', server_id: 8 },
  ]
  const sentLine = { pk: 'sale_items:70', table: 'sale_items', server_id: 70, sale_id: 7 }
  await store([sentBill, applied, refused, localBill, localProduct])
  await store([sentLine, ...edited].map(record => ['tables', record]))
  await clearSentData()
  // Rows come back in the order of pk, where 'sale_items' stands before 'sales' and 'sales:8'
  // before 'sales:local:a'.
  expect(await getAll('tables')).toEqual([...edited, localBill[1]])
  expect(await getAll('outbox')).toEqual([refused[1]])
  expect(await getAll('products')).toHaveLength(1)
})
