/*
 * Checks how stored sales become receipt figures: lines turn into receipt items, items and sale
 * into totals, and payments into rows that survive being stored as JSON. The last test reads a
 * template with loosely typed fields. Each test builds its own records.
 */
import { expect, test } from 'vitest'
import { toReceiptItem } from './items'
import { parsePaymentMethods, paymentRows } from './payments'
import { normalizeReceiptSettings } from './receiptSettings'
import { sampleItem } from './samples'
import { receiptTotals } from './totals'

test.each([
  // The discounts of the lines are part of the sale's.
  [
    { discount_amount: 50, total_amount: 150 },
    { discount: 20, subtotal: 200, total: 150 },
  ],
  [{ discount_amount: 60 }, { discount: 30, total: 140 }],
  [
    { total_amount: -500, subtotal: -500 },
    { is_refund: true, subtotal: -500, discount: 0, total: -500 },
  ],
  [
    { total_amount: -450, subtotal: -500 },
    { is_refund: true, discount: -50, total: -450 },
  ],
])('the sale %j prints %j', (sale, printed) => {
  // This line costs 2 × 100 - 30 = 170. Without a stored total, 60 off leaves 30 for the bill: 200
  // - 30 - 30 = 140. The refunds use the sale's subtotal instead: -500 + 450 = -50.
  const items = [sampleItem({ quantity: 2, discount: 30 })]
  expect(receiptTotals(sale, items)).toMatchObject(printed)
})

test('equal lines are all printed, and what comes back is taken off', () => {
  const quick = {
    item_code: 'QUICK-ITEM',
    product_name: 'Tailoring',
    quantity: 1,
    unit_price: 50,
    line_total: 50,
  }
  const returned = {
    item_code: 'EXCH-RETURN',
    product_name: 'Kettle',
    quantity: 1,
    unit_price: 80,
    line_total: -80,
  }
  const items = [quick, quick, returned].map(line => toReceiptItem(line, '2026-01-31'))
  // 50 + 50 - 80 = 20; with the equal lines merged into one, the subtotal would be -30.
  expect(receiptTotals({ total_amount: 20 }, items)).toMatchObject({ subtotal: 20, discount: 0, total: 20 })
  expect(items.map(item => item.item_code)).toEqual(['', '', ''])
})

test('what is paid back adds up with the discount that the goods were sold with', () => {
  const refunded = {
    product_name: 'Soap',
    quantity: -2,
    unit_price: 100,
    discount_amount: 0,
    line_total: -180,
  }
  // The stored discount is 0, but -2 × 100 is -200 and only -180 was paid back, so -20 must come
  // out.
  const paidBack = toReceiptItem({ ...refunded, item_code: 'REFUND', is_refund: true }, '2026-01-31')
  expect(paidBack).toMatchObject({ item_code: '', quantity: -2, price: 100, discount: -20, total: -180 })
  const sold = { ...refunded, item_code: 'S-1', quantity: 2, discount_amount: 20, line_total: 180 }
  const cameBack = toReceiptItem({ ...sold, is_refund: true }, '2026-01-31')
  expect(cameBack).toMatchObject({ item_code: 'S-1', discount: 20, total: 180 })
})

test.each([
  [{ partial_payments: [{ method: 'cash', amount: 500, amount_applied: 300 }] }, [['Cash', 500]]],
  [
    { payment_method: '{"cash":1000,"bank_transfer":200.5,"card":0}' },
    [
      ['Cash', 1000],
      ['Bank transfer', 200.5],
    ],
  ],
  [{ payment_method: 'card' }, [['Card', 1200]]],
  [{ payment_method: '{"cash":0}' }, []],
])('%j was paid by %j', (sale, rows) => {
  // The 1200 is the sum paid, which a bare method name gets in full. Cash shows the 500 handed
  // over, not the 300 applied, and zero amounts give no row.
  const stored = JSON.stringify(paymentRows(sale, 1200))
  expect(parsePaymentMethods(stored, 1200).map(row => [row.method, row.amount])).toEqual(rows)
})

test('templates of any age are read', () => {
  const { show_total, show_date, show_tax, show_logo, paper_width, logo_print_width } =
    normalizeReceiptSettings({
      show_total: 'false',
      show_date: 0,
      show_tax: '1',
      paper_width: '57',
      logo_print_width: 1000,
    })
  // A missing show_logo counts as off, width 57 is read as 58, and 1000 is cut to the upper limit
  // of 576.
  expect([show_total, show_date, show_tax, show_logo, paper_width, logo_print_width]).toEqual([
    false,
    false,
    true,
    false,
    58,
    576,
  ])
})
