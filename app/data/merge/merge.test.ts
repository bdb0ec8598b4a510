/*
 * Checks what a device keeps when the server's copy of a record meets its own. The first two
 * tables run `mergeRecord` with nothing waiting, so only the rules of each table decide. The last
 * two tests build outbox entries, let `indexWaiting` gather what concerns one record, and check
 * that result or pass it on to the merge.
 */
import { expect, test } from 'vitest'
import type { OutboxEntry } from '../../storage/database/schema'
import { mergeRecord } from './merge'
import { NOTHING_WAITS } from './overlay'
import { indexWaiting } from './waiting'

const then = '2026-03-01T09:30:00.000Z'
/**
 * The `_local_updated` mark is what holds this close against an open copy from the server. A
 * stored close without it gives way, as in the case of the close that the server has lost.
 */
const closedHere = { status: 'closed', closed_at: then, _local_updated: true }
/**
 * Serves as the stored row and as the expected result. Incoming rows that lack these fields must
 * not blank them, which holds because `normaliseHeldBillRow` leaves out every alias whose value is
 * undefined.
 */
const heldBill = {
  status: 'held',
  items: [1],
  payments: { partial_payments: [{ method: 'cash', amount: 200 }] },
  discount_amount: 20,
  customer: { name: 'Nimali' },
}

// In each case `stored` is the device's row, `incoming` the server's, and `kept` the fields that
// must come out. `gone` names a field that must be absent; cases without one fall back to 'none',
// a name that no row here has.
test.each([
  {
    name: 'what the server says counts, and own notes stay',
    table: 'customers',
    stored: { name: 'A', phone: '1', _note: 1 },
    incoming: { name: 'B', phone: null },
    kept: { name: 'B', phone: null, _note: 1 },
  },
  {
    name: 'a retrieved bill is not reopened',
    table: 'held_bills',
    stored: { status: 'retrieved', deleted_at: then, items: [1] },
    incoming: { status: 'held', deleted_at: null, cart_data: [1] },
    kept: { status: 'retrieved', deleted_at: then },
  },
  {
    name: 'a bill retrieved elsewhere is closed with its lines',
    table: 'held_bills',
    stored: { status: 'held', items: [1] },
    incoming: { status: 'held', deleted_at: then, payments_data: { held_disposition: 'retrieved' } },
    kept: { status: 'retrieved', deleted_at: then, items: [1] },
  },
  {
    name: 'a held bill keeps its deposit, discount and customer when it gets its number',
    table: 'held_bills',
    stored: heldBill,
    incoming: { local_id: 'b' },
    kept: heldBill,
  },
  {
    name: 'so does one whose end another till tells',
    table: 'held_bills',
    stored: heldBill,
    incoming: { status: 'deleted', deleted_at: then },
    kept: { ...heldBill, status: 'deleted', deleted_at: then },
  },
  {
    name: 'a register closed here does not reopen',
    table: 'cash_registers',
    stored: closedHere,
    incoming: { status: 'open', closed_at: null },
    kept: closedHere,
  },
  {
    name: 'a register closed here and recalled elsewhere is open again',
    table: 'cash_registers',
    stored: closedHere,
    incoming: { status: 'open', closed_at: null, recalled_at: then },
    kept: { status: 'open', closed_at: null },
  },
  {
    name: 'a closed register does not reopen when the answer to its opening comes late',
    table: 'cash_registers',
    stored: { status: 'closed', closed_at: then, close_postings: { 'income:card': 50 } },
    incoming: { local_id: 'r' },
    kept: { status: 'closed', closed_at: then, close_postings: { 'income:card': 50 } },
  },
  {
    name: 'a close that the server has lost has booked nothing',
    table: 'cash_registers',
    stored: { status: 'closed', closed_at: then, close_postings: { 'income:card': 50 } },
    incoming: { status: 'open' },
    kept: { status: 'open', closed_at: null, close_postings: null },
  },
  {
    name: 'an odd entry that the server has held for long gets a form that pages can draw',
    table: 'cash_registers',
    stored: null,
    incoming: { status: 'open', cash_ins: [{ local_id: 'a', reason: { a: 1 }, amount: 5 }] },
    kept: { cash_ins: [{ local_id: 'a', reason: null, amount: 5 }] },
  },
  {
    name: 'cash taken out here and there is on the list of the drawer',
    table: 'cash_registers',
    stored: { cash_outs: [{ local_id: 'a' }] },
    incoming: { cash_outs: [{ local_id: 'b' }] },
    kept: { cash_outs: [{ local_id: 'b' }, { local_id: 'a' }] },
  },
  {
    name: 'the server knows that the register is closed',
    table: 'cash_registers',
    stored: { ...closedHere, register_number: 'REG-1' },
    incoming: { status: 'closed', closed_at: then },
    kept: { status: 'closed', _local_updated: false, register_number: 'REG-1' },
  },
  {
    name: 'a used exchange token stays used',
    table: 'exchange_tokens',
    stored: { status: 'completed', new_bill_number: 'N1', completed_at: then },
    incoming: { status: 'pending', new_bill_number: '' },
    kept: { status: 'completed', new_bill_number: 'N1', completed_at: then },
  },
  {
    name: 'a refunded line stays refunded',
    table: 'sale_items',
    stored: { is_refund: true, _pending_server_sync: true, status: 'pending_sync' },
    incoming: { is_refund: false },
    kept: { is_refund: true },
  },
  {
    name: 'a sale keeps the customer whom the server does not know yet, and no copy of its lines',
    table: 'sales',
    stored: { customer_id: 9, customer_local_id: 'c', items: [1] },
    incoming: { customer_id: null, customer_local_id: 'c' },
    kept: { customer_id: 9, customer_local_id: 'c' },
    gone: 'items',
  },
  {
    name: 'a printed cheque stays printed when the server does not know it, and notes that were emptied elsewhere go',
    table: 'transactions',
    stored: { cheque_print_status: 'printed', bank_name: 'A', pictures: '["a.jpg"]', notes: 'Rent' },
    incoming: { amount: 5, bank_name: 'B', notes: null },
    kept: { amount: 5, cheque_print_status: 'printed', bank_name: 'B', pictures: '["a.jpg"]', notes: null },
  },
])('$name', ({ table, stored, incoming, kept, gone = 'none' }) => {
  const merged = mergeRecord(table, stored, incoming, NOTHING_WAITS)
  // Only the listed fields are compared, so a case may leave other merged fields unmentioned. A
  // null in `kept` still demands a null, not just a missing field.
  expect(merged).toMatchObject(kept)
  expect(merged).not.toHaveProperty(gone)
})

// The closing time outranks the status: an open row with a time comes out closed. The text 'null'
// counts as no time, and a closed row without one borrows its `updated_at`. Here 'then' is a plain
// string, not the constant above.
test.each([
  { row: { status: 'open', closed_at: 'null' }, status: 'open', closed_at: null },
  { row: { status: 'closed', updated_at: 'then' }, status: 'closed', closed_at: 'then' },
  { row: { status: 'open', closed_at: 'then' }, status: 'closed', closed_at: 'then' },
])('a register session $row', ({ row, ...expected }) => {
  expect(mergeRecord('cash_registers', null, row, NOTHING_WAITS)).toMatchObject(expected)
})

/**
 * The cast lets entries omit `is_on_server`, which then reads as not yet on the server, so a
 * create counts as unsent unless `ids` says otherwise.
 */
const change = (entity: string, action: string, data: object, ids: object = {}) =>
  ({ entity, action, data, ...ids }) as OutboxEntry // the other fields say how far it has come

test('an unsent edit stands, whichever id names the record, until the record is deleted elsewhere', () => {
  // The first two entries belong to one customer, one found by server id 4 and the other by local
  // id 'c', and the entity may be written in singular or plural. The supplier shares the number 4,
  // so ids must be matched within their own table.
  const waiting = indexWaiting([
    change('customer', 'update', { phone: '2', business_id: 1, updated_at: 'now' }, { entity_id: 4 }),
    change('customers', 'update', { name: 'Own' }, { entity_id: 'temp-c', local_id: 'c' }),
    change('supplier', 'delete', {}, { entity_id: 4 }),
  ])
  const stored = { name: 'Own', phone: '2', city: 'A', updated_at: 'now' }
  const incoming = { id: 4, local_id: 'c', name: 'B', phone: '3', city: 'B', updated_at: 'then' }
  const waits = waiting('customers', incoming, stored)
  // The strict comparison shows that `business_id` and `updated_at` from the edit are not among
  // the waiting fields: the first is absent and the second is the server's 'then'. The city, which
  // nobody edited here, is the server's too.
  expect(mergeRecord('customers', stored, incoming, waits)).toEqual({ ...incoming, name: 'Own', phone: '2' })
  // A `deleted_at` from the server makes `mergeRecord` empty the waiting fields, so the server's
  // name comes through.
  expect(mergeRecord('customers', stored, { ...incoming, deleted_at: then }, waits)).toMatchObject({
    name: 'B',
  })
  // With a delete waiting, the stored row is returned untouched. It is null here, so the server's
  // copy does not bring the supplier back.
  expect(mergeRecord('suppliers', null, { id: 4 }, waiting('suppliers', { id: 4 }, null))).toBeNull()
})

test('unsent sales and movements count on top of the stock, once the server has them no more', () => {
  const items = [
    { product_id: 7, quantity: 1.2 },
    { product_id: 7, quantity: 1, is_exchange_return: true },
  ]
  // The product id is text here but a number in the sale lines and in the lookup; both forms must
  // find product 7.
  const received = {
    product_id: '7',
    movement_type: 'in',
    quantity: 5,
    product_updates: { need_to_purchase: null },
  }
  const entries = [
    change('sales', 'create', { items }, { local_id: 'a' }),
    change('sale', 'create', { items }, { local_id: 'b', is_on_server: true }),
    change('stock_movement', 'create', received, { local_id: 'm' }),
  ]
  // Sale 'a' takes 1.2 and the movement brings 5, which leaves 3.8. The exchange return line adds
  // nothing to this sum, and sale 'b' is skipped because the server already has it. No entry
  // carries `average_cost`, so the 9 comes from the stored product given as the third argument.
  const waits = indexWaiting(entries)('products', { id: 7 }, { need_to_purchase: null, average_cost: 9 })
  expect(waits).toEqual({
    fields: { need_to_purchase: null, average_cost: 9 },
    isDeleted: false,
    stockChange: 3.8,
    balanceCents: 0,
  })
})
