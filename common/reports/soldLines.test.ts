/*
 * Checks what a sold line is worth and earns, first alone, then within bills whose discount is
 * spread over their lines. Stored amounts are in rupees, results in cents. The second test ties
 * the sum of the line profits to the gross profit that summarizeSalesTotals gives for the same
 * sales.
 */
import { expect, test } from 'vitest'
import { sumOf, toCents } from '../money'
import { summarizeSalesTotals } from '../sale/classification'
import { saleLineValueAndProfit, soldLines } from './soldLines'

// Without any cost the profit is 0, while a stored line_cost of 0 is a known cost and the whole
// 180 is earned. EXCH-RETURN turns a line negative even when its quantity is positive; is_refund
// alone does not.
test.each([
  [{ quantity: 2, unit_price: 100, discount_amount: 20, cost_price: 50 }, 180, 80],
  [{ quantity: 2, unit_price: 100, discount_amount: 20 }, 180, 0],
  [{ quantity: 2, line_total: 180, line_profit: 30 }, 180, 30],
  [{ quantity: 2, line_total: 180, line_cost: 0, cost_price: 0 }, 180, 180],
  [{ quantity: -1, unit_price: 100, cost_price: 50 }, -100, -50],
  [{ quantity: -1, line_total: -100, line_cost: 50 }, -100, -50],
  [{ quantity: 1, line_total: -100, line_cost: 50, item_code: 'EXCH-RETURN' }, -100, -50],
  [{ quantity: 1, line_total: 100, line_cost: 50, is_refund: true }, 100, 50],
])('%j is worth %d and earns %d', (line, value, profit) => {
  expect(saleLineValueAndProfit(line)).toMatchObject({ value: value * 100, profit: profit * 100 })
})

test('the lines earn what the reports say of their bills: after discounts, refunds and exchanges', () => {
  const soap = { item_code: 'S', quantity: 3, line_total: 100, line_cost: 60 }
  const bills = [
    // 10 % off the whole bill, and tax, which the shop does not earn.
    {
      sale: { total_amount: 207, tax_amount: 18, total_cost: 120, total_profit: 90, gross_profit: 69 },
      lines: [soap, soap, { item_code: 'CHARGE', quantity: 1, line_total: 10, line_cost: 0 }],
    },
    // One third of the first line comes back, with its part of the discount and of the tax.
    {
      sale: { total_amount: -33, total_cost: 20, total_profit: -13.33, gross_profit: -10, is_refund: true },
      lines: [{ item_code: 'REFUND', quantity: -1, line_total: -33.33, line_cost: 20 }],
    },
    {
      sale: { total_amount: 66.67, total_cost: 40, total_profit: 26.67, gross_profit: 26.67 },
      lines: [soap, { item_code: 'EXCH-RETURN', quantity: 1, line_total: -33.33, line_cost: 20 }],
    },
  ]
  // The first bill has 21 off 210, spread by value as 10, 10 and 1, which leaves 90, 90 and 9. The
  // refund has 13.33 - 10 = 3.33 off, so -33.33 becomes -30.
  const sold = bills.flatMap(({ sale, lines }) => soldLines(sale, lines))
  const { grossProfit } = summarizeSalesTotals(bills.map(({ sale }) => sale))
  expect(sumOf(sold, line => line.profit)).toBe(toCents(grossProfit))
  expect(sold.map(line => [line.quantity, line.value])).toEqual([
    [3, 90_00],
    [3, 90_00],
    [1, 9_00],
    [-1, -30_00],
    [3, 100_00],
    [-1, -33_33],
  ])
})
