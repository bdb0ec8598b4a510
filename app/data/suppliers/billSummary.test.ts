/*
 * Checks the arithmetic of a bill's summary without touching storage. Plain movements go through
 * toLedgerItem, and the items it returns go into summariseBill with the billed amount. A table of
 * cases covers statuses and sums; a second test covers what a product record adds to a line: its
 * identity, its name and its selling price.
 */
import { expect, test } from 'vitest'
import type { StockMovement } from '../stock/stockMovement'
import { summariseBill, toLedgerItem } from './billSummary'

const line = (quantity: number, cost: number, more: Partial<StockMovement> = {}) => ({
  pk: '',
  product_id: 1,
  movement_type: 'in',
  quantity,
  cost,
  ...more,
})

// Expected objects are matched in part, so a case names just the figures it is about. In "part of
// it", 4 × 100 = 400 of 1000 gives 40 percent and leaves 600. In floating point 0.1 + 0.7 falls
// just short of 0.8, so that case would stay in progress without the rounding to cents.
test.each([
  ['nothing entered', 1000, [], { status: 'PENDING', difference: 1000 }],
  ['part of it', 1000, [line(4, 100)], { status: 'IN PROGRESS', completion: 40, difference: 600 }],
  ['a cent short', 1000, [line(1, 999.99)], { status: 'IN PROGRESS', difference: 0.01 }],
  ['all, in awkward fractions', 0.8, [line(1, 0.1), line(1, 0.7)], { status: 'COMPLETED', difference: 0 }],
  ['too much', 1000, [line(12, 100)], { status: 'COMPLETED', completion: 120, difference: -200 }],
  ['no amount', 0, [line(5, 100)], { status: 'EMPTY', completion: 0, difference: -500 }],
  ['free goods only', 1000, [line(5, 0)], { status: 'PENDING', totalQuantity: 5 }],
  ['an older cost field', 1000, [line(2, 0, { unit_cost: 50 })], { totalCost: 100 }],
  [
    'one product twice, and a line without one',
    1000,
    [line(1, 10), line(1, 10), line(1, 10, { product_id: null })],
    { productCount: 1, totalCost: 30 },
  ],
  [
    'goods removed again',
    1000,
    [line(20, 50), line(2, 50, { movement_type: 'OUT' })],
    { status: 'COMPLETED', totalCost: 1000, totalQuantity: 20, removedCost: 100 },
  ],
])('the summary of a bill with %s', (_, amount, movements, expected) => {
  const items = movements.map(movement => toLedgerItem(movement))
  expect(summariseBill(amount, items)).toMatchObject(expected)
})

test('a product under two ids counts once, and one that is gone sells for nothing', () => {
  const soap = { id: 1, local_id: 'soap', product_name: 'Soap', selling_price: 150 }
  const items = [
    toLedgerItem(line(2, 100), soap),
    toLedgerItem(line(2, 100, { product_id: 'soap' }), soap),
    toLedgerItem(line(1, 100, { product_id: 2, item_code: 'T-1' }), null),
  ]
  expect(items.map(item => item.product_name)).toEqual(['Soap', 'Soap', 'T-1'])
  // Both soap lines take id 1 from the product, so with T-1 there are two products. Sales are 300
  // + 300 + 0 = 600 against a cost of 500: a margin of 20 percent.
  expect(summariseBill(500, items)).toMatchObject({ productCount: 2, saleValue: 600, profitMargin: 20 })
})
