/*
 * Checks how held bills are read back: in the odd shapes a stored row may have, and through the
 * list of open ones. The shape cases call `toHeldBill` on plain objects and need no database. The
 * other tests open a shop, write rows to `tables` and list them with `getHeldBills`, which keeps
 * rows between calls and must still follow later writes.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { fill, row } from '../../storage/commits/testing'
import { writeTogether } from '../../storage/database/writeTogether'
import { openShop } from '../sales/testing'
import { getHeldBills, toHeldBill } from './heldBills'

/**
 * Together 150, with one sum as text. A case with these lines but no stored total gets it from
 * them: 150 - 20 + 5 = 135, or 150 - 10 = 140.
 */
const lines = [{ line_total: 100 }, { line_total: '50' }]
const customer = { name: 'Nimali' }

test.each([
  [
    { cart: JSON.stringify(lines), total: '99.5' },
    { items: lines, total: 99.5 },
  ],
  [
    { items: null, cart_data: lines, total_amount: 140 },
    { items: lines, total: 140 },
  ],
  [{ cart: '[{' }, { items: [], total: 0 }],
  [{ items: lines, discount_amount: 20, payments: { tax_amount: 5 } }, { total: 135 }],
  [
    { cart: lines, payments: {}, payments_data: { customer, discount_amount: '10' } },
    { customer: { customer_name: 'Nimali' }, discount_amount: 10, total: 140 },
  ],
  [
    { cart: lines, payments: { partial_payments: [{ method: { a: 1 }, amount: 1 }] } },
    { payments: { partial_payments: [{ method: null, amount: 1 }] } },
  ],
])('a held bill of an older or odd shape is read: %j', (stored, read) => {
  expect(toHeldBill(stored)).toMatchObject(read)
})

test('the held bills of years are read once, and then only those that change', async () => {
  await openShop()
  // The list leaves out bills without lines, so each row needs a cart.
  const held = (id: number, fields: object = {}) => row('held_bills', id, { cart: lines, ...fields })
  const closed = { status: 'retrieved', deleted_at: '2026-03-01T09:30:00.000Z' }
  await fill({ tables: [held(1, closed), held(2, closed), held(3)] })
  expect((await getHeldBills()).map(bill => bill.id)).toEqual([3])

  await fill({ tables: [held(4)] })
  const reads = [
    vi.spyOn(IDBObjectStore.prototype, 'get'),
    vi.spyOn(IDBObjectStore.prototype, 'getAll'),
    vi.spyOn(IDBIndex.prototype, 'getAll'),
  ]
  onTestFinished(() => void vi.restoreAllMocks())
  expect((await getHeldBills()).map(bill => bill.id).sort()).toEqual([3, 4])
  // The first argument of each read is its key. The three rows known from the first listing must
  // not turn up here again.
  const keys = reads.flatMap(read => read.mock.calls.map(([key]) => key))
  expect(keys.filter(key => String(key).startsWith('held_bills'))).toEqual(['held_bills:4'])
})

test('a held bill is listed while it gets its number', async () => {
  await openShop()
  await getHeldBills()
  const bill = row('held_bills', 5, { cart: lines })
  const unsent = { ...bill, pk: 'held_bill:local:b', id: null, server_id: null }
  await fill({ tables: [unsent] })
  // Not awaited, so that the listing below overlaps the swap of the local row for the numbered
  // one. The bill must count once, neither missing nor double.
  const numbering = writeTogether(['tables'], tx => {
    tx.delete('tables', unsent.pk)
    tx.put('tables', bill)
  })
  expect(await getHeldBills()).toHaveLength(1)
  await numbering
})
