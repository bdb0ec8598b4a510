import { expect, test } from 'vitest'
import { billCardAmount, getBillKind } from './billKind'
import { getBillPaymentParts } from './paymentParts'
import type { StoredSale } from './records'

test.each<[StoredSale, string, number]>([
  [{ edit_count: '0' }, 'normal', 1000],
  [{ edit_count: 1 }, 'edited', 1000],
  [{ was_edited: true, items: [{ item_code: 'EXCH-RETURN' }] }, 'exchange', 1000],
  [{ items: JSON.stringify([{ item_code: 'EXCH-RETURN' }]) }, 'exchange', 1000],
  [{ is_exchange: true, total_amount: -50 }, 'exchange', -50],
  [{ total_amount: -50 }, 'refund', -50],
  [{ notes: 'Gift\nRefunded at 10:00', refunded_amount: 500 }, 'refund', -500],
  [{ items: [{ is_refund: 1, line_total: 0, quantity: 2, unit_price: 150 }] }, 'refund', -300],
  // A discount on the whole bill: so much less went back.
  [{ subtotal: 1250, items: [{ is_refund: 1, line_total: 500 }, { line_total: 750 }] }, 'refund', -400],
  [{ status: 'REFUNDED', items: [{ line_total: 1200 }] }, 'refund', -1000],
])('a bill of 1,000 with %j is listed as %s, %d', (fields, kind, amount) => {
  const bill = { total_amount: 1000, ...fields }
  expect([getBillKind(bill), billCardAmount(bill)]).toEqual([kind, amount])
})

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
