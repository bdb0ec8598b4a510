/*
 * Checks how a bill is marked in lists and which payment methods it shows, on a bill of 1,000
 * unless a case gives its own total.
 */
import { expect, test } from 'vitest'
import { getBillKind } from './billKind'
import { getBillPaymentParts } from './paymentParts'
import type { StoredSale } from './records'

// The order of the kinds matters here: an edited bill with an exchange line is an exchange, and so
// is one below zero that bears the exchange flag.
test.each<[StoredSale, string]>([
  [{ edit_count: '0' }, 'normal'],
  [{ edit_count: 1 }, 'edited'],
  [{ was_edited: true, items: [{ item_code: 'EXCH-RETURN' }] }, 'exchange'],
  [{ items: JSON.stringify([{ item_code: 'EXCH-RETURN' }]) }, 'exchange'],
  [{ is_exchange: true, total_amount: -50 }, 'exchange'],
  [{ total_amount: -50 }, 'refund'],
  [{ notes: 'Gift\nRefunded at 10:00', refunded_amount: 500 }, 'refund'],
  [{ items: [{ is_refund: 1, line_total: 0, quantity: 2, unit_price: 150 }] }, 'refund'],
  [{ status: 'REFUNDED', items: [{ line_total: 1200 }] }, 'refund'],
])('a bill of 1,000 with %j is listed as %s', (fields, kind) => {
  expect(getBillKind({ total_amount: 1000, ...fields })).toBe(kind)
})

// Names joined by "and" each show the whole total, since the text holds no split. Listed payments
// go before payment_method, and one without a method counts as cash: 500 + 200.
test.each<[StoredSale, string]>([
  [{ payment_method: 'Bank Transfer' }, 'Bank 1000'],
  [{ payment_method: 'cash and gift_voucher' }, 'Cash 1000, Gift voucher 1000'],
  [{ payment_method: '{"cash": 600, "debit": 400}' }, 'Cash 600, Card 400'],
  [{ payment_method: '[{"method": "credit_sale", "amount_applied": 300}, {"amount": 0}]' }, 'Credit 300'],
  [{ payment_method: '{broken' }, ''],
  [{ payment_method: 'card', payments: [{ amount: 500 }, { method: 'Cash', amount: 200 }] }, 'Cash 700'],
])('a bill with %j was paid by "%s"', (fields, expected) => {
  const parts = getBillPaymentParts({ total_amount: 1000, ...fields })
  expect(parts.map(({ label, amount }) => `${label} ${amount}`).join(', ')).toBe(expected)
})
