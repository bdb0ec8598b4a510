import { expect, test } from 'vitest'
import { isCountedSale, isReportableSale, splitPaymentAmount, summarizeSalesTotals } from './classification'
import { computeRegisterRefundEffects } from './registerRefunds'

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

test.each([
  ['{"cash": 300, "card": 100}', 200, { cash: 150, card: 50 }],
  [{ debit_card: 30, credit_card: 10, cash: 0 }, 40, { card: 40 }],
  ['credit_card', -80, { card: 80 }],
  ['', 10, { cash: 10 }],
  ['cash', 0, {}],
])('%j pays %s as %j', (method, amount, parts) => {
  expect(splitPaymentAmount(method, amount)).toEqual(parts)
})

test('refunds lower their method, and a method that ends at nothing is left out', () => {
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

const sold = { local_id: 'sold', server_id: 5, sale_number: 'AB', total_amount: 300, payment_method: 'cash' }
const receipt = {
  local_id: 'back',
  sale_number: 'R1',
  total_amount: -100,
  payment_method: 'cash',
  is_refund: true,
}
const older = '2026-01-01T08:00:00.000Z'

test.each([
  ['part of a sale that still counts', { refund_original_sale_id: 5 }, [sold], [100, 100, 100]],
  ['part of it, found by number', { refund_original_sale_number: '#ab' }, [sold], [100, 100, 100]],
  ['a sale that has left the gross sales', { refund_original_sale_id: 5 }, [], [100, 0, 0]],
  ['a bill of another day', { refund_original_sale_id: 77 }, [sold], [100, 100, 100]],
])('a refund of %s', (_, origin, counted, [amount, reduction, cash]) => {
  const back = { ...receipt, ...origin }
  const effects = computeRegisterRefundEffects({
    // The receipt is there as the server's copy too.
    sessionSales: [sold, back, { ...back, server_id: 9 }],
    grossSales: counted,
    cashSales: counted,
  })
  expect(effects).toMatchObject({
    refundCount: 1,
    refundAmount: amount,
    salesReduction: reduction,
    cashRefundAmount: cash,
  })
})

test('a receipt that names no sale belongs to the refunded one that was paid like it', () => {
  const refunded = { total_amount: 100, is_refund: true, created_at: older }
  const byCard = { ...refunded, local_id: 'card', payment_method: 'card' }
  const byCash = { ...refunded, local_id: 'cash', payment_method: 'cash' }
  const effects = computeRegisterRefundEffects({
    sessionSales: [byCash, byCard, receipt],
    grossSales: [],
    cashSales: [byCash],
  })
  expect(effects).toMatchObject({ salesReduction: 0, cashRefundAmount: 100 })
})
