/*
 * Checks in which order queued changes are sent and how many of them one request takes, using
 * plain entries in memory, without a database or a server. The ordering tests pass a queue in the
 * order it was made to `sortOutboxForPush` and compare the outcome. The size test passes its
 * queues straight to `selectPushBatch`, so there the order in the table is already the order of
 * sending.
 */
import { expect, test } from 'vitest'
import type { OutboxEntry } from '../../storage/database/schema'
import { selectPushBatch, sortOutboxForPush } from './batches'

let id = 0
/**
 * The growing id keeps entries with equal fields apart, so that `toEqual` notices when two of them
 * have changed places.
 */
const entry = (entity: string, action: OutboxEntry['action'], fields: Partial<OutboxEntry> = {}) =>
  ({ id: ++id, entity, action, data: { name: 'x' }, status: 'pending', ...fields }) as OutboxEntry
const many = (count: number, make: () => OutboxEntry) => Array.from({ length: count }, make)

test('what others refer to goes first, under whichever name it was queued', () => {
  const queue = [
    entry('exchange_token', 'update'),
    entry('stock_movement', 'create'),
    entry('customers', 'create'),
    entry('refund_items', 'create'),
    entry('refund', 'create'),
    entry('sales', 'update'),
    entry('sale', 'create'),
    entry('cash_registers', 'create'),
  ]
  // Customers and the edit of a sale share the usual rank 5, so these two keep the order of the
  // queue. The others are moved by their ranks: -1, 0, 2 and 3 ahead of them, 6 and 7 behind.
  expect(sortOutboxForPush(queue).map(({ entity, action }) => `${entity} ${action}`)).toEqual([
    'cash_registers create',
    'sale create',
    'refund create',
    'refund_items create',
    'customers create',
    'sales update',
    'stock_movement create',
    'exchange_token update',
  ])
})

test('an exchange token goes between the bill of its goods and the one that it pays for', () => {
  const queue = ['sale', 'exchange_token', 'sale'].map(entity => entry(entity, 'create'))
  expect(sortOutboxForPush([entry('customer', 'create'), ...queue]).slice(0, 3)).toEqual(queue)
})

test('a print does not overtake the delivery whose stickers it printed', () => {
  // The id is text here and a number in the edits below: the sort has to compare them as strings.
  const delivery = { product_id: '7', product_updates: { barcode_sticker_count: 10 } }
  const [before, delivered, printed, other] = [
    entry('product', 'update', { entity_id: 7 }),
    entry('stock_movement', 'create', { data: delivery }),
    entry('product', 'update', { entity_id: 7 }),
    entry('product', 'update', { entity_id: 8 }),
  ]
  // The delivery has rank 6 and lifts the later edit of product 7 from 5 to 6. The edit made
  // before it and the one of product 8 stay at 5.
  expect(sortOutboxForPush([before, delivered, printed, other])).toEqual([before, other, delivered, printed])
})

test('a delivery of goods that were sold since goes where it happened, with the supplier whom it names', () => {
  const sold = (product_id: number) => entry('sale', 'create', { data: { items: [{ product_id }] } })
  const moved = (product_id: string, movement_type: string, more = {}) =>
    entry('stock_movement', 'create', { data: { product_id, movement_type, ...more } })
  const before = sold(7)
  // A removal does not count as a delivery, but it moves the same goods 7, so it joins the sales
  // at rank 0 as well. Otherwise it would fall behind the delivery that came after it.
  const removed = moved('7', 'out')
  const supplier = entry('supplier', 'create', { local_id: 'mills' })
  const delivered = moved('7', 'in', { supplier_local_id: 'mills' })
  const other = moved('8', 'in')
  const after = sold(7)
  // Goods 8 were not sold afterwards, so their delivery keeps rank 6. The supplier gets -1 only
  // because a delivery among the sales names it.
  expect(sortOutboxForPush([before, removed, supplier, delivered, other, after])).toEqual([
    ...[supplier, before, removed, delivered, after],
    other,
  ])
})

test('goods of an edited bill do not come back before the edit', () => {
  // An empty list of items still counts as an edit of the goods, and the local id `a` is what the
  // later entries are matched by.
  const edited = entry('sales', 'update', { local_id: 'a', data: { items: [] } })
  const back = ['refund', 'refund_item', 'exchange_token'].map(entity =>
    entry(entity, 'create', { data: { sale_id: null, local_sale_id: 'a' } }),
  )
  const other = entry('refund', 'create', { data: { sale_id: 8 } })
  // On their own, these three would have ranks 2, 3 and 0 and overtake the edit. Following it,
  // each is raised to 5, while the refund of sale 8 keeps its 2.
  expect(sortOutboxForPush([edited, ...back, other])).toEqual([other, edited, ...back])

  const token = entry('exchange_token', 'create', { data: { local_sale_id: 'a', token_id: 'T1' } })
  const paid = entry('sale', 'create', { local_id: 'b', data: { items: [{ exchange_token_id: 'T1' }] } })
  const next = entry('exchange_token', 'create', { data: { local_sale_id: 'b', token_id: 'T2' } })
  // The chain passes from one entry to the next: `a` leads to token T1, T1 to bill `b`, and `b` to
  // T2.
  expect(sortOutboxForPush([edited, token, paid, next, other])).toEqual([other, edited, token, paid, next])
})

const picture = { product_images: ['data:image/png;base64,AA=='] }
/**
 * The business id only says which record is meant, so the change still counts as a mere sticker
 * edit.
 */
const sticker = { barcode_sticker_status: 'printed', business_id: 1 }

test.each([
  ['ten at a time', many(25, () => entry('customer', 'update')), 10],
  ['forty new products', many(50, () => entry('product', 'create')), 40],
  [
    'new products, but not the one that uploads a picture first',
    [entry('product', 'create', { data: picture }), ...many(3, () => entry('product', 'create'))],
    3,
  ],
  ['a picture when nothing else is left', [entry('product', 'create', { data: picture })], 1],
  ['eighty rights', many(99, () => entry('user_permissions', 'update')), 80],
  ['all printed labels', many(300, () => entry('product', 'update', { data: sticker })), 300],
  ['a whole group', many(60, () => entry('product', 'update', { bulk_edit_id: 'a' })), 60],
  [
    'nothing of a later group',
    [entry('customer', 'update'), entry('transaction', 'create', { ledger_batch_id: 'b' })],
    1,
  ],
])('one request takes %s', (_, queue, size) => {
  expect(selectPushBatch(queue)).toHaveLength(size)
})
