/*
 * Checks the stock arithmetic: what a sale takes per product, how weights are rounded, and how a
 * delivery changes the average cost.
 */
import { expect, test } from 'vitest'
import { averageCostAfter, moveStock, soldPerProduct } from './stock'

test('a sale takes the sum of its goods per product, and nothing for lines that are no goods', () => {
  const sold = soldPerProduct([
    { product_id: 7, quantity: 3 },
    { product_id: '7', quantity: 2 },
    { source_product_id: 'a-1', quantity: 0.4 },
    { source_product_id: 'a-1', quantity: 0.2 },
    { product_id: 7, quantity: 0 },
    { product_id: 7, quantity: 1, skip_stock_movement: true },
    { product_id: 7, quantity: 1, is_exchange_return: true },
    { product_id: 7, quantity: 1, is_refund: true },
    ...['CHARGE', 'QUICK-ITEM', 'EXCH-RETURN', 'REFUND'].map(item_code => ({
      product_id: 7,
      quantity: 1,
      item_code,
    })),
  ])
  // The ids 7 and "7" share one text key, 3 + 2 = 5, and moveStock rounds 0.4 + 0.2 to exactly
  // 0.6.
  expect([...sold]).toEqual([
    ['7', 5],
    ['a-1', 0.6],
  ])
})

test('goods sold by weight leave an empty shelf empty', () => {
  // Each step is rounded, so the stock runs 0.8, 0.4, 0 with no remainder carried along.
  expect([0.4, 0.4, 0.4].reduce((stock, weight) => moveStock(stock, -weight), 1.2)).toBe(0)
})

// First row: (3 × 50 + 2 × 40) / 5 = 46. From zero stock or below, the new cost replaces the
// average unless it is 0.
test.each([
  { stock: 3, average: 50, quantity: 2, cost: 40, after: 46 },
  { stock: 0, average: 50, quantity: 2, cost: 40, after: 40 },
  { stock: -4, average: 50, quantity: 2, cost: 40, after: 40 },
  { stock: 10, average: 20, quantity: 10, cost: 0, after: 10 },
  { stock: -4, average: 50, quantity: 2, cost: 0, after: 50 },
  { stock: 0, average: 60, quantity: 2, cost: 0, after: 60 },
])('$stock at $average and $quantity more at $cost average $after', given => {
  expect(averageCostAfter(given.stock, given.average, given.quantity, given.cost)).toBe(given.after)
})
