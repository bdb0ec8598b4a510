/*
 * Pins down how a stored row becomes a line and how lines become days, a headline and a count.
 * Rows go through buildActivityItem as they would in the feed, without storage, and the results
 * are handed to the functions of news and to groupActivityByDay. Times are seconds from one fixed
 * moment, so the limits of eight and three seconds can be tested from both sides.
 */
import { expect, test } from 'vitest'
import { buildActivityItem, groupActivityByDay } from './items'
import type { Entity } from './kinds'
import { countOf, headOf, newsOf } from './news'

const at = (seconds: number) => new Date(Date.UTC(2025, 2, 1, 4, 0, seconds)).toISOString()
/**
 * The second sets creation and last change alike and serves as pk; fields come last and can
 * override them all.
 */
const build = (entity: Entity, fields: object, second = 0) =>
  buildActivityItem({ pk: `${second}`, created_at: at(second), updated_at: at(second), ...fields }, entity)
const sale = { sale_number: 'A1', total_amount: 1500, payment_method: 'cash' }
const shift = { employee_name: 'Amal', clock_in: at(0) }

// Each row holds entity, fields, message and colour. "Refunded at noon" stays a sale because only
// the whole word "refund" counts in a note. The note "tea" is dropped since the category has said
// it, and 100 letters are cut to 69 and an ellipsis.
test.each<[Entity, object, string | RegExp, string]>([
  [
    'sales',
    { ...sale, payment_method: '{"cash":500,"card":1000}' },
    'Sale Rs. 1,500 #A1 · Cash+Card',
    'sale',
  ],
  ['sales', { ...sale, total_amount: -20.5 }, 'Refund Rs. 20.50 #A1 · Cash', 'delete'],
  ['sales', { ...sale, is_refund: 1, notes: 'Torn' }, 'Refunded bill Rs. 1,500 #A1 · Cash', 'update'],
  ['sales', { ...sale, notes: 'Refunded at noon' }, 'Sale Rs. 1,500 #A1 · Cash · Refunded at noon', 'sale'],
  ['sales', { ...sale, exchange_token_id: 4 }, 'Exchange Rs. 1,500 #A1 · Cash', 'update'],
  [
    'stock_movements',
    { movement_type: 'in', name: 'Soap', quantity: -2, notes: 'For exchange [pos-ref:x]' },
    'Exchange return · Soap · 2 · For exchange',
    'update',
  ],
  [
    'stock_movements',
    {
      movement_type: 'in',
      name: 'Soap',
      quantity: 5,
      notes: 'Late\nSource file: May.xlsx\nExchange rate: 60',
    },
    'Stock in · Soap · 5 · Late',
    'update',
  ],
  ['expenses', { amount: 90, category: 'Tea', notes: 'tea' }, 'Expense Rs. 90 · Tea', 'update'],
  ['expenses', { amount: 'much', notes: 'x'.repeat(100) }, `Expense · ${'x'.repeat(69)}…`, 'update'],
  ['held_bills', { total: 5, deleted_at: at(1) }, 'Held bill history Rs. 5', 'delete'],
  ['supplier_bills', { bill_number: '7', bill_amount: 800 }, 'Supplier bill #7 Rs. 800', 'update'],
  ['products', { product_name: 'Soap', updated_at: at(7) }, 'Product · Soap', 'create'],
  ['timecards', { ...shift, clock_out: 'null' }, /^Clocked in · Amal · 0?9:30\sAM$/, 'create'],
  ['timecards', { ...shift, clock_out: at(3600) }, /^Clocked out · Amal · .+ → 10:30\sAM$/, 'delete'],
])('%s %j reads %s', (entity, fields, message, type) => {
  // Clock times are matched by pattern, as the space before AM and a leading zero may differ.
  expect(build(entity, fields)).toMatchObject({
    message: typeof message === 'string' ? message : expect.stringMatching(message),
    type,
  })
})

test('a changed product and a deleted expense give no line', () => {
  // Nine seconds after its creation a product counts as changed, while seven in the table above
  // still count as new.
  expect(build('products', { updated_at: at(9) })).toBeNull()
  expect(build('expenses', { deleted_at: at(9) })).toBeNull()
})

test('a register stands where it was closed, whatever is corrected later', () => {
  const register = { name: 'REG-1', status: 'closed', opened_at: at(0), closed_at: at(9) }
  const closed = { message: 'Cash register · REG-1 · closed', sort_ms: Date.parse(at(9)) }
  // The row is stamped an hour later, yet the line keeps the ninth second, the latest of opening
  // and closing.
  expect(build('cash_registers', register, 3600)).toMatchObject(closed)
})

test('lines are grouped by the days of the business', () => {
  // The business day begins at 18:30 UTC, so one minute separates 2 March from 1 March. "once"
  // cannot be read as a time and gives 0, hence Unknown.
  const times = [new Date().toISOString(), '2025-03-01T18:30:00.000Z', '2025-03-01T18:29:00.000Z', 'once']
  const items = times.flatMap(created_at => build('sales', { created_at }) ?? [])
  const labels = groupActivityByDay(items).map(day => day.label)
  expect(labels).toEqual(['Today', '02.03.2025', '01.03.2025', 'Unknown'])
})

test('a sale stays in the bar over what it brought with it', () => {
  const after = (second: number) =>
    [build('customers', {}, second), build('sales', sale)].filter(one => !!one)
  // Two seconds after the sale the customer still belongs to it; at four, past the limit of three,
  // it takes the bar.
  expect([2, 4].map(second => headOf(after(second))?.entity)).toEqual(['sales', 'customers'])
})

test('a sale counts once, however much it brought with it', () => {
  const moved = [9, 2, 0].map(second => build('stock_movements', {}, second))
  const items = [...moved, build('sales', sale)].filter(one => !!one)
  // The movements at 0 and 2 seconds fold into the sale; the one at 9 stands alone, which makes
  // two.
  expect(countOf(items, items)).toBe(2)
})

// The id is built from local_id first, so "a" stays known after server_id arrives. Line "c" at
// second 1 lies below the former end at 5: it is news only when the former page had shown
// everything.
test("neither the server's id nor a line that moves up from below is news", () => {
  const former = [build('sales', { ...sale, local_id: 'a' }, 5)].filter(one => !!one)
  const items = [
    build('sales', { ...sale, local_id: 'b' }, 9),
    build('sales', { ...sale, local_id: 'a', pk: 'sales:3', server_id: 3 }, 5),
    build('sales', { ...sale, local_id: 'c' }, 1),
  ].filter(one => !!one)
  for (const [has_more, ids] of [
    [true, ['sales:b']],
    [false, ['sales:b', 'sales:c']],
  ] as const) {
    expect(newsOf({ items: former, has_more }, items, 0).map(item => item.id)).toEqual(ids)
  }
})
