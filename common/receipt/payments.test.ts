/*
 * Checks that receipts list what was handed over, change included, and that a negative bill lowers
 * the customer's debt.
 */
import { expect, test } from 'vitest'
import { settle } from '../sale/newSale'
import { applyPayments, paymentsToSend } from '../sale/payments'
import { creditOf, paymentRows } from './payments'

const cash = (amount: number) => ({ method: 'cash', amount })
const card = (amount: number) => ({ method: 'card', amount })

test.each([
  ['cash with change', [cash(500)], [cash(500)]],
  ['card, then cash with change', [card(60), cash(50)], [card(60), cash(50)]],
  ['a card that paid too much', [card(250)], [card(100)]],
  ['cash that all went back', [card(100), cash(20)], [card(100), cash(20)]],
])('%s: the payments less the change are the total, at the till and from the server', (_, given, listed) => {
  const payments = applyPayments(given, 10_000)
  const sums = settle({ payments }, 10_000)
  // Both shapes must give the same rows. Where cash is stored as 40 beside a card's 60, withChange
  // adds the change of 10 and lists 50.
  for (const known of [payments, paymentsToSend(payments)])
    expect(paymentRows({ ...sums, payments: known }, sums.paid_amount)).toEqual(listed)
})

test.each([
  ['on credit', { credit_sale: -750 }, -750],
  ['partly on credit', { cash: -300, credit_sale: -450 }, -450],
])('what is left of a token for goods %s lowers what the customer owes', (_, payment_method, credit) => {
  const sale = { total_amount: -750, payment_method, customer_credit_added: 0 }
  // A negative total makes creditOf read the sale itself; the rows have no say, since readRows
  // drops amounts below 0.
  expect(creditOf(sale, paymentRows(sale, 0))).toBe(credit)
})
