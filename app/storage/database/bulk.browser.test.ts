/*
 * Runs `bulkUpsert` against the browser's database and checks how it splits rows, announces them
 * and treats records already stored. Tests start from an empty store, so row counts are exact. A
 * listener adds what is announced for customers and products to one shared array, which is emptied
 * before a test and no longer fed after it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { StoredChanges } from '../live/changes'
import { onStored } from '../live/onStored'
import { getAll, getById, getStoreCount } from '../reads/queries'
import { withoutOfflineDB } from '../testing'
import { bulkUpsert } from './bulk'

const announced: StoredChanges[] = []
let stopListening = () => {}

beforeEach(async () => {
  await withoutOfflineDB()
  announced.length = 0
  stopListening = onStored(['customers', 'products'], changes => announced.push(changes))
})
afterEach(() => {
  stopListening()
  vi.restoreAllMocks()
})

const customers = (count: number) =>
  Array.from({ length: count }, (_, i) => ({
    pk: `customers:${i}`,
    table: 'customers',
    name: `Customer ${i}`,
  }))

test('many rows go in portions, and each is told with its keys', async () => {
  // 450 rows at 200 per transaction make three: 200, 200 and 50. The calls are counted before
  // `getStoreCount`, whose own read needs a transaction too.
  const transactions = vi.spyOn(IDBDatabase.prototype, 'transaction')
  await bulkUpsert('tables', customers(450))
  expect(transactions).toHaveBeenCalledTimes(3)
  expect(await getStoreCount('tables')).toBe(450)
  expect(announced.map(changes => changes.customers?.length)).toEqual([200, 200, 50])
})

test.each([
  ['on the page', {}],
  ['in the worker', { initialImport: true }],
])('a newer stored record survives a bulk write %s', async (_case, options) => {
  await bulkUpsert('products', [
    { pk: 'product:0', name: 'newer', updated_at: '2024-05-10T10:00:00Z', snapshot_epoch: 1 },
    { pk: 'product:1', name: 'same time', updated_at: '2024-05-10T09:00:00Z', snapshot_epoch: 1 },
  ])
  // 300 rows exceed the 200 above which an initial import tries the worker; without that option
  // the page writes 200 and then 100. Both routes must keep the newer name yet take over the
  // incoming epoch, and let the incoming row win at equal times, though the two are written in
  // different formats.
  const incoming = Array.from({ length: 300 }, (_, i) => ({
    pk: `product:${i}`,
    name: 'incoming',
    updated_at: '2024-05-10 09:00:00',
    snapshot_epoch: 2,
  }))
  await bulkUpsert('products', incoming, { ...options, preserveNewer: true })
  expect(await getById('products', 'product:0')).toMatchObject({ name: 'newer', snapshot_epoch: 2 })
  expect(await getById('products', 'product:1')).toMatchObject({ name: 'incoming' })
  expect(await getStoreCount('products')).toBe(300)
})

test('rows that the worker cannot take are written by the page', async () => {
  // 201 is the smallest count for which the worker is tried. The date must come back as a `Date`,
  // not as text.
  const rows = customers(201).map(row => ({ ...row, at: new Date(0) }))
  await bulkUpsert('tables', rows, { initialImport: true })
  expect((await getAll('tables'))[0]?.at).toEqual(new Date(0))
})

test('an import ends when its scope does, and keeps what it wrote', async () => {
  let asked = 0
  // True for the first question only: the first 200 rows are stored, and the second portion is
  // refused before it is written.
  const isCurrent = () => ++asked === 1
  await expect(bulkUpsert('tables', customers(450), { isCurrent })).rejects.toThrow(
    'Initial import scope changed',
  )
  expect(await getStoreCount('tables')).toBe(200)
})
