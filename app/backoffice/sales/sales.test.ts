/*
 * Fixes the money rules of bills and returns by small examples with worked figures: the totals of
 * a bill, the wording of its payment, the reading of a snapshot, the discount on part of a line,
 * and which lines cannot come back. The functions are called directly, without a screen or stored
 * data.
 */
import { expect, test } from 'vitest'
import { type ReturnLineEntry, returnedLineValue } from '../../../common/sale/returnValue'
import {
  computeBillDisplayTotals,
  formatBillPaymentText,
  parseOriginalBillSnapshot,
  type ShownBill,
} from './detail/billTotals'
import { canChoose, toChoice } from './returns/selection'

/**
 * 2 × 100 less 20 makes the line total of 180, which several cases below build on.
 */
const soap = { product_id: 7, quantity: 2, unit_price: 100, discount_amount: 20, line_total: 180 }

// The subtotal is taken before discounts. In the first case 200 + 50 = 250; the discount of 50
// holds the soap's 20 and 30 on the bill, which leaves 200, and 500 paid gives 300 change. In the
// refund the signs turn: -1000 less -100 is -900.
test.each<[ShownBill, object]>([
  [
    { items: [soap, { line_total: 50 }], discount_amount: 50, total_amount: 200, paid_amount: 500 },
    { subtotal: 250, itemDiscounts: 20, billDiscount: 30, change: 300 },
  ],
  [
    { items: [{ line_total: 1000 }, { item_code: 'EXCH-RETURN', line_total: -300 }], total_amount: 700 },
    { subtotal: 1000, exchangeReturns: 300, billDiscount: 0 },
  ],
  [
    {
      items: [{ item_code: 'REFUND', line_total: -1000 }],
      is_refund: true,
      total_amount: -900,
      paid_amount: 900,
    },
    { isRefund: true, subtotal: -1000, billDiscount: -100, paid: 900, change: 0 },
  ],
  [
    { items: [soap], total_amount: 180, payment_method: '{"cash":80,"credit_sale":100}' },
    { paid: 80, onAccount: 100 },
  ],
  [
    { items: [soap], total_amount: 180, payment_method: 'Pay in store', is_undelivered: true },
    { paid: 0, toCome: 180 },
  ],
])('the figures of a bill add up to its total (%#)', (bill, totals) => {
  // Compares only the figures that a case names; others may be there.
  expect(computeBillDisplayTotals(bill)).toMatchObject(totals)
})

// A refund is split as the bill was paid: 500 in the ratio 600 to 400 gives 300 and 200. A share
// of 0 is not mentioned.
test.each([
  [{ payment_method: 'card' }, 'Card'],
  [{ payment_method: '{"cash":500,"card":0}' }, 'Cash: Rs. 500'],
  [
    { payment_method: '{"card":600,"cash":400}', is_refund: true, total_amount: -500 },
    'Card: Rs. 300, Cash: Rs. 200',
  ],
  [{}, '—'],
])('%j was paid by %s', (bill, text) => expect(formatBillPaymentText(bill)).toBe(text))

test('a snapshot is read also as the text of a text, and its lines are its total where it has none', () => {
  // The snapshot is wrapped as text twice, with the cart as a further text inside. Its total of 0
  // gives way to the 180 of its line.
  const stored = JSON.stringify(JSON.stringify({ cart_data: JSON.stringify([soap]), total_amount: 0 }))
  expect(parseOriginalBillSnapshot(stored)).toMatchObject({ items: [soap], total_amount: 180 })
  expect(['', '[]', 'nonsense'].map(parseOriginalBillSnapshot)).toEqual([null, null, null])
})

test('the discount follows the units, also a typed one', () => {
  const one = { line: { product_id: 7, quantity: 13, unit_price: 100, line_total: 1170 }, returned: 0 }
  const entries: ReturnLineEntry[] = [
    { quantity: 3 },
    { quantity: 2 },
    { quantity: 2, discount: 50 },
    { quantity: 1, discount: 50, discountedQuantity: 2 },
    { quantity: 12, discount: 200, discountedQuantity: 13 },
    { quantity: 1, discount: 500 },
    { quantity: 1, discount: null },
  ]
  // The line carries 1300 - 1170 = 130 off, or 10 a unit, hence 270 and 180. A typed 50 gives 150
  // on 2 units, and 25 of it on 1 gives 75. 200 over 13 units leaves 184.62 on 12, so 1015.38. A
  // discount of 500 stops at 0, and null counts as not typed: 90.
  const values = entries.map(entry => returnedLineValue(toChoice(one, entry)).valueCents / 100)
  expect(values).toEqual([270, 180, 150, 75, 1015.38, 0, 90])
})

test.each([
  { is_refund: true },
  { is_exchange: true },
  { item_code: 'EXCH-RETURN' },
  { item_code: 'CHARGE', product_id: null },
  { is_quick_item: true, product_name: 'Gift Voucher GV1' },
])('a line with %j cannot come back', marks => {
  expect(canChoose({ line: { ...soap, ...marks }, returned: 0 })).toBe(false)
})
