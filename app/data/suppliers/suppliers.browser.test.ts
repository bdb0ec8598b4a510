/*
 * Exercises bills and suppliers with the network switched off, from the form's fields down to the
 * stored rows and the outbox. The main concern is how a later edit or deletion treats a create
 * that is still waiting or already being sent. Numbering, refusals and the order of lists are
 * checked along the way.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { signIn } from '../../auth/testing'
import { contents, expectAllOrNothing, fill, row } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { compareSupplierBillsNewestFirst, computeNextBranchBillNumber } from './billNumbers'
import {
  createLocalSupplierBill,
  deleteLocalSupplierBill,
  listLocalSupplierBills,
  updateLocalSupplierBill,
} from './bills'
import { createLocalSupplier, listLocalSuppliers } from './suppliers'

const bill = { supplier_id: 7, bill_date: '2026-08-01', bill_amount: 250 }

beforeEach(async () => {
  await withoutOfflineDB()
  signIn()
  // The browser claims to be offline, so that queued entries can be looked at in the outbox.
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
})

/**
 * Narrowed to two stores, so that an exact comparison is not disturbed by the others.
 */
async function stored() {
  const { tables, outbox } = await contents()
  return { tables, outbox }
}

test('a supplier is made without a network, too', async () => {
  const { local_id } = await createLocalSupplier({ supplier_name: 'A & B' })
  expect(await stored()).toMatchObject({ tables: [{ local_id }], outbox: [{ action: 'create', local_id }] })
})

test('of two suppliers who are called alike, that of the branch is offered first', async () => {
  const named = (id: number, fields = {}) => row('suppliers', id, { supplier_name: 'Lanka Soap', ...fields })
  // The supplier of the other branch has the lower id and is filled in first, so the plain order
  // of storage would fail.
  await fill({ tables: [named(7, { branch_id: 99 }), named(8)] })
  expect(await listLocalSuppliers()).toMatchObject([{ id: 8 }, { id: 7 }])
})

test('bills are numbered in a row, also from two windows at once', async () => {
  // Both creations start before either has finished. Which one gets the first number is open,
  // hence the sort.
  const made = await Promise.all([1, 2].map(() => createLocalSupplierBill(bill)))
  expect(made.map(({ bill_number }) => bill_number).sort()).toEqual(['Bill-01', 'Bill-02'])
  // The highest number that counts is 7, whatever the case of "bill", so the next is 08. INV-55
  // and the seven-digit number are passed over.
  const numbers = ['Bill-01', 'bill-7', 'INV-55', 'Bill-1234567'].map(bill_number => ({ bill_number }))
  expect(computeNextBranchBillNumber(numbers)).toBe('Bill-08')
  // Two digits are the least, not the limit.
  expect(computeNextBranchBillNumber([{ bill_number: 'Bill-99' }])).toBe('Bill-100')
})

test('a bill that the server does not know yet is changed and deleted before it is sent', async () => {
  const made = await createLocalSupplierBill(bill)
  await updateLocalSupplierBill(made, { bill_amount: 300 })
  const { outbox } = await stored()
  // The edit is folded into the waiting create, so the server will see a single entry with the new
  // amount.
  expect(outbox).toMatchObject([{ action: 'create', data: { bill_amount: 300, bill_number: 'Bill-01' } }])
  await deleteLocalSupplierBill(made)
  // Nothing was sent, so the record and its create vanish together and no delete is queued.
  expect(await stored()).toEqual({ tables: [], outbox: [] })
})

test('a bill that is on its way is deleted there too', async () => {
  const made = await createLocalSupplierBill(bill)
  const [create] = (await stored()).outbox
  // Marked as being sent, the create can no longer simply be dropped, as the server may have it
  // already. The deletion must therefore be queued behind it and name the record it depends on.
  await fill({ outbox: [{ ...create, status: 'syncing', last_sent_at: '2026-08-01T10:00:00.000Z' }] })
  await deleteLocalSupplierBill(made)
  expect((await stored()).outbox).toMatchObject([
    { action: 'create' },
    { action: 'delete', _depends_on_local_id: made.local_id },
  ])
})

test.each([
  [{ supplier_id: null }, 'Supplier is required'],
  [{ bill_date: ' ' }, 'Bill date is required'],
  [{ bill_amount: 0 }, 'Bill amount must be greater than 0'],
])('a bill with %o is refused', async (fault, message) => {
  // Each fault replaces one field of a bill that is otherwise valid, so the message can come from
  // that field alone.
  await expect(createLocalSupplierBill({ ...bill, ...fault })).rejects.toThrow(message)
})

test('a failing disk leaves no bill without its way to the server', async () => {
  await expectAllOrNothing(() => createLocalSupplierBill(bill), 1)
})

test('the bills of a supplier are found by either of his ids, newest first', async () => {
  const added = (id: number, created_at: string, fields = {}) =>
    row('supplier_bills', id, { supplier_id: 7, created_at, ...fields })
  // Bill 2 is linked by the local id only, and bill 4 belongs to someone else. Bills 2 and 3 share
  // a time, so the higher id decides between them. Bill 1 has a bare date and comes after both.
  await fill({
    tables: [
      added(1, '2026-08-02', { _local_updated_at: '2026-08-01T08:00:00.000Z' }),
      added(2, '2026-08-02T08:00:00.000Z', { supplier_id: null, supplier_local_id: 's7' }),
      added(3, '2026-08-02T08:00:00.000Z'),
      added(4, '2026-08-03T08:00:00.000Z', { supplier_id: 8 }),
    ],
  })
  const found = await listLocalSupplierBills({ id: 7, local_id: 's7' })
  expect(found.map(({ id }) => id)).toEqual([3, 2, 1])
  // Sorting the reversed list must give the same result, which shows that ties do not depend on
  // the order of the input.
  expect([...found].reverse().sort(compareSupplierBillsNewestFirst)).toEqual(found)
})
