/*
 * Runs the metadata entries and the snapshot receipts against a real offline database. The first
 * tests write through `setMetas` or `setMeta` and read through `getMeta`, covering falsy values, a
 * read that hangs and a value that cannot be stored. The later ones save receipts for stored
 * product rows, then ask whether a row counts as confirmed by a given snapshot. The last compares
 * a stored row with an incoming one field by field.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { isNativeSqliteStorage } from '../../foundation/indexedDb'
import { deleteByPk, getById, getStoreCount } from '../reads/queries'
import { withoutOfflineDB } from '../testing'
import {
  isSnapshotRowUnchanged,
  matchesSnapshotReceipt,
  saveInitialSnapshotReceipts,
} from '../upkeep/receipts'
import { bulkUpsert } from './bulk'
import { openOfflineDB } from './connection'
import { getMeta, setMeta, setMetas } from './meta'
import type { TableRow } from './schema'

beforeEach(withoutOfflineDB)
afterEach(() => {
  vi.restoreAllMocks()
  vi.useRealTimers()
})

test('a stored false is an answer, a missing entry is not', async () => {
  expect(
    await setMetas([
      ['sync:on', false],
      ['sync:at', null],
    ]),
  ).toBe(true)
  // The fallback is the opposite of the stored value, so a mere truthiness check in `getMeta`
  // would show here.
  expect(await getMeta('sync:on', true)).toBe(false)
  expect(await getMeta('sync:at', 'never')).toBeNull()
  expect(await getMeta('sync:missing', 'never')).toBe('never')
})

test('an entry that does not answer is an error only for who must know', async () => {
  // Opened while timers are still real: both reads then share the held connection, and the stopped
  // clock holds up only their own time limits.
  await openOfflineDB()
  vi.spyOn(IDBObjectStore.prototype, 'get').mockImplementation(() => ({}) as IDBRequest) // Never answers.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const lenient = getMeta('sync:at', 'never')
  // The expectation is attached before the clock moves, so the rejection already has a handler
  // when it comes.
  const strict = expect(getMeta('sync:at', 'never', { strict: true })).rejects.toMatchObject({
    code: 'OFFLINE_METADATA_UNAVAILABLE',
    message: 'Cannot read offline metadata for "sync:at"',
  })
  await Promise.resolve()
  // Exactly the limit that `getMeta` passes through `patience`.
  await vi.advanceTimersByTimeAsync(isNativeSqliteStorage() ? 120_000 : 5_000)
  await strict
  expect(await lenient).toBe('never')
})

test('a value that cannot be stored is reported, not thrown', async () => {
  expect(await setMeta('sync:at', () => {})).toBe(false)
})

const product = (pk: string, fields: object = {}): TableRow => ({
  pk,
  business_id: 1,
  branch_id: 2,
  stock: 10,
  average_cost: 4,
  snapshot_epoch: 6,
  ...fields,
})

test('a snapshot confirms what it did not write again', async () => {
  const incoming = ['product:1', 'product:2'].map(pk => product(pk, { snapshot_epoch: 7 }))
  const stored = product('product:1')
  // Only product:1 is in the map of stored rows, so product:2 gets no receipt. The stored row
  // still carries epoch 6, yet counts for snapshot 7.
  await saveInitialSnapshotReceipts('products', incoming, new Map([['product:1', stored]]), 7)
  expect(matchesSnapshotReceipt(stored, 'products', 7)).toBe(true)
  expect(matchesSnapshotReceipt(product('product:2'), 'products', 7)).toBe(false)

  // A later portion of the same snapshot adds to the receipt, another snapshot replaces it.
  await saveInitialSnapshotReceipts('products', [product('product:3')], new Map([['product:3', stored]]), 7)
  expect(matchesSnapshotReceipt(stored, 'products', 7)).toBe(true)
  await saveInitialSnapshotReceipts('products', [product('product:3')], new Map([['product:3', stored]]), 8)
  expect(matchesSnapshotReceipt(stored, 'products', 7)).toBe(false)
})

test('receipts are read again after another window has written some', async () => {
  const stored = product('product:1')
  await saveInitialSnapshotReceipts('products', [stored], new Map([['product:1', stored]]), 7)
  const key = 'sync_initial_receipt:products:1:2:product:1'
  const entry = await getById('meta', key)
  await deleteByPk('meta', key)
  // Matching is synchronous and cannot read the database itself; opening a transaction on
  // `products` loads the receipts first.
  await getStoreCount('products')
  expect(matchesSnapshotReceipt(stored, 'products', 7)).toBe(false)

  await bulkUpsert('meta', [entry ?? {}, { key: 'sync_initial_receipt_version', value: 'written elsewhere' }])
  await getStoreCount('products')
  expect(matchesSnapshotReceipt(stored, 'products', 7)).toBe(true)
})

// Both rows start from `product`, with epoch 6 and stock 10. A stored epoch of null differs from
// 6, while 6 against 7 does not matter; a null `note` differs from a missing one.
test.each<[boolean, object, object]>([
  [false, { snapshot_epoch: null }, {}],
  [
    true,
    { updated_at: '2024-05-10T10:00:00Z' },
    { updated_at: '2024-05-10T10:00:00.000Z', snapshot_epoch: 7 },
  ],
  [true, { _local_updated_at: 'now', lines: [{ a: 1 }] }, { lines: [{ a: 1 }] }],
  [false, { note: null }, {}],
  [false, { stock: 9 }, {}],
])('a snapshot says the same as the stored row: %s for %o and %o', (isSame, stored, incoming) => {
  const [row, other] = [stored, incoming].map(fields => product('product:1', fields))
  expect(row && other && isSnapshotRowUnchanged(row, other, 'products')).toBe(isSame)
})
