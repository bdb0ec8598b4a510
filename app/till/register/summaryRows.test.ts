/*
 * Checks, for the net and the full view, that the rows above the expected balance add up to it
 * when read back from their displayed text.
 */
import { expect, test } from 'vitest'
import { summarizeRegister } from '../../../common/register/registerSummary'
import { reconciliationRows } from './summaryRows'

/**
 * Number() does not understand the typographic minus, so it is swapped first: "−Rs. 1,150.50"
 * becomes -1150.5.
 */
const inRupees = (text: string) => Number(text.replace('−', '-').replace(/\+|Rs\. |,/g, ''))

test.each([true, false])('what the close lists adds up to the expected cash, in full: %s', isFull => {
  const here = { cash_register_id: 'REG-1' }
  const register = {
    register_number: 'REG-1',
    opening_balance: 2000,
    recall_cash_adjustment: -30,
    cash_ins: [{ amount: 400 }],
    cash_outs: [{ amount: 150.5 }, { amount: 70, method: 'card' }],
  }
  const paid = { ...here, payment_method: 'cash' }
  const summary = summarizeRegister(register, {
    sales: [
      { ...paid, total_amount: 5000 },
      { ...paid, total_amount: -800, is_refund: true },
      { ...here, payment_method: 'card', total_amount: -90, is_refund: true },
    ],
    customerPayments: [{ ...paid, amount: 600 }],
    expenses: [{ ...paid, amount: 250 }],
  })
  const rows = reconciliationRows(summary, isFull, 6000).filter(row => !!row)
  const end = rows.findIndex(({ label }) => label === 'Expected Balance')
  const listed = rows.slice(0, end).reduce((sum, { value }) => sum + inRupees(value), 0)
  // 2,000 − 30 + 400 − 150.5 + 5,000 − 800 + 600 − 250 = 6,769.5. The card payout and the card
  // refund stay out, since neither moves cash.
  expect(summary.expectedBalance).toBe(6769.5)
  expect(listed).toBe(summary.expectedBalance)
})
