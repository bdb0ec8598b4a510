/*
 * Checks which sales reports include, how an amount is split among payment methods, and the totals
 * made from both.
 */
import { expect, test } from 'vitest'
import { isCountedSale, isReportableSale, splitPaymentAmount, summarizeSalesTotals } from './classification'

// A sale can be reportable without being counted: refunds and refunded bills enter the sums but
// not the number of bills.
test.each([
  [{ status: 'completed', total_amount: 500 }, true, true],
  [{ total_amount: '0' }, true, true],
  [{ status: 'pending', total_amount: 500 }, false, false],
  [{ status: 'Refunded', total_amount: 500 }, true, false],
  [{ status: 'refunded', total_amount: 0 }, false, false],
  [{ is_refund: true, total_amount: -200 }, true, false],
  [{ is_refund: 1, total_amount: 200 }, true, false],
  [{ refund_id: '7', total_amount: 200 }, true, false],
  [{ refund_id: ' ', total_amount: 200 }, true, true],
  [{ total_amount: 500, deleted_at: '2026-01-01' }, false, false],
])('%j: reportable %s, counted %s', (sale, reportable, counted) => {
  expect([isReportableSale(sale), isCountedSale(sale)]).toEqual([reportable, counted])
})

// Parts are proportions: 300 to 100 makes 150 and 50 of 200. Three equal parts of 100 are rounded
// as a running sum in order of name, 33.33, 66.67, 100, so cash gets the odd cent.
test.each([
  ['{"cash": 300, "card": 100}', 200, { cash: 150, card: 50 }],
  [{ debit_card: 30, credit_card: 10, cash: 0 }, 40, { card: 40 }],
  ['{"mobile": 1, "cash": 1, "card": 1}', 100, { card: 33.33, cash: 33.34, mobile: 33.33 }],
  ['credit_card', -80, { card: 80 }],
  ['', 10, { cash: 10 }],
  ['cash', 0, {}],
  ['{"constructor": 6, "__proto__": 4}', 10, { other: 10 }],
  ['CASH\u200b', 10, { cash: 10 }],
  ['{"C\u0430sh.": 6, "\uff43ard": 4}', 10, { cash: 6, card: 4 }],
  [
    '{"Cash 2": 6, "\u0dc3\u0dbd\u0dca\u0dbd\u0dd2": 4}',
    10,
    { 'cash 2': 6, '\u0dc3\u0dbd\u0dca\u0dbd\u0dd2': 4 },
  ],
])('%j pays %s as %j', (method, amount, parts) => {
  expect(splitPaymentAmount(method, amount)).toEqual(parts)
})

test('the longest name of a method is read at once', () => {
  // Each of these letters becomes eighteen.
  const name = '\ufdfa'.repeat(2_000_000)
  // The name is built before the clock starts, so that its making is not timed.
  const begun = performance.now()
  expect(splitPaymentAmount({ [name]: 1 }, 10)).toEqual({ [name]: 10 })
  expect(performance.now() - begun).toBeLessThan(1000)
})

test('refunds lower their method, and a method that ends at nothing is left out', () => {
  // The refund's cost is stored as 150 but counts as -150, so only the card sale's 60 remains.
  // Totals keep their fraction; the sums by method are rounded to cents.
  const { totalSales, totalCost, grossProfit, paymentModes } = summarizeSalesTotals([
    { total_amount: 100.125, total_cost: 60, payment_method: 'card' },
    { total_amount: 200, total_cost: 150, payment_method: 'cash' },
    { total_amount: -200, total_cost: 150, payment_method: 'cash', is_refund: true },
    { total_amount: 999, status: 'void' },
  ])
  expect({ totalSales, totalCost, grossProfit }).toEqual({
    totalSales: 100.125,
    totalCost: 60,
    grossProfit: 40.125,
  })
  expect(paymentModes).toEqual({ card: 100.13 })
})
