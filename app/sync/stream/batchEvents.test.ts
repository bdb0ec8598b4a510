/*
 * Passes small batches to batchEvents and checks which events come out, in which order, and what
 * they carry.
 */
import { expect, test } from 'vitest'
import { batchEvents } from './batchEvents'

const row = (entity: string, entity_id: number, action = 'update') => ({
  entity,
  entity_id,
  action,
  data: { id: entity_id },
})

// Each pair in `told` is an entity and its count of news. The event with news comes first,
// refreshes with 0 follow, and sale_items is last. Two created products make one event with 2,
// while an updated product only refreshes; payments match PARTS and give nothing.
test.each([
  {
    name: 'a sale with its line and the stock that went',
    rows: [row('sales', 1, 'create'), row('sale_items', 2, 'create'), row('products', 3)],
    told: [
      ['sales', 1],
      ['products', 0],
      ['sale_items', 0],
    ],
  },
  { name: 'a new price', rows: [row('products', 3)], told: [['products', 0]] },
  {
    name: 'two new products',
    rows: [row('products', 3, 'create'), row('products', 4, 'create')],
    told: [['products', 2]],
  },
  { name: 'payments alone', rows: [row('sale_payments', 5)], told: [] },
])('$name', ({ rows, told }) => {
  const events = batchEvents(rows)
  expect(
    events.map(({ entity, data }) => [entity, (data as Record<string, number>)._batched_activity_rows]),
  ).toEqual(told)
})

test('the till can show a bill of another till at once', () => {
  const [news] = batchEvents([row('sales', 1, 'create'), row('sale_items', 2, 'create')])
  expect(news).toMatchObject({ liveSales: [{ id: 1 }], liveSaleItems: [{ id: 2 }] })
})
