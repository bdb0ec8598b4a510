/*
 * Checks how a bill turns into the stored sale, its lines and the payload for the server, and
 * which lines keep a sale waiting on the device. Bills run through `toBillLine` and `costAt`
 * before they reach `buildSale`, as the `build` helper does it. The tables share a few sample
 * lines, so changing a number in one of those shifts the expected sums of several cases.
 */
import { expect, test } from 'vitest'
import { shouldHoldSaleSync } from './lineKinds'
import { costAt, toBillLine } from './lines'
import { buildSale } from './newSale'
import type { SalePayload } from './records'

const seller = {
  business_id: 1,
  branch_id: 2,
  cashierId: 3,
  cashierName: 'Amal',
  registerNumber: 'REG-1',
  localId: '0123456789ab',
  now: '2026-03-01T09:30:00.000Z',
}

/**
 * Costs a line at its own `cost_price`, so the expected profits follow from the bill alone.
 */
function build(bill: SalePayload) {
  const lines = (bill.items ?? []).map(toBillLine)
  return buildSale(
    bill,
    lines.map(line => ({ ...line, ...costAt(line, line.unitCost) })),
    seller,
  )
}

/**
 * 3 × 33.335 is 100.005, which rounds to 100.01 on the line. Two such lines make 200.02, where
 * rounding only their sum would give 200.01. The cost is 60.30, so one line earns 39.71.
 */
const soap = { product_id: 7, quantity: 3, unit_price: 33.335, cost_price: 20.1 }
const charge = { item_code: 'CHARGE', quantity: 1, unit_price: -50 }
/**
 * The positive 40 becomes -40 in `toBillLine`. With its cost of 30 brought back, the line earns
 * -10 and lowers the soap's 39.71 to 29.71.
 */
const back = { item_code: 'EXCH-RETURN', quantity: 1, unit_price: 40, line_total: 40, cost_price: 30 }

test.each<[string, SalePayload, object]>([
  [
    'every sum is whole cents, and the total is what the lines add up to',
    { items: [soap, soap], discount_amount: 0.005, tax_amount: 1.1 },
    { subtotal: 200.02, discount_amount: 0.01, tax_amount: 1.1, total_amount: 201.11, gross_profit: 79.41 },
  ],
  [
    'a charge counts as the customer saw it, also below zero, and costs nothing',
    { items: [charge, { ...charge, unit_price: 20, discount_amount: 5 }] },
    { subtotal: -35, discount_amount: 5, total_profit: -35, total_cost: 0 },
  ],
  [
    'returned goods lower the bill and bring their cost back',
    { items: [soap, back], discount_amount: 10 },
    { subtotal: 60.01, total_amount: 50.01, total_cost: 30.3, total_profit: 29.71, gross_profit: 19.71 },
  ],
  [
    'the receipt of a refund is negative and has no change',
    {
      items: [{ ...soap, item_code: 'REFUND', quantity: -3 }],
      is_refund: true,
      paid_amount: -100.01,
      change_amount: 5,
    },
    { sale_number: 'Refund-01234567', total_amount: -100.01, paid_amount: 100.01, change_amount: 0 },
  ],
  [
    'an impossible amount counts as paid to the cent',
    { items: [soap], paid_amount: 1e10 },
    { sale_number: 'TEMP-01234567', paid_amount: 100.01, change_amount: 0 },
  ],
])('%s', (_, bill, expected) => {
  const { sale, payload } = build(bill)
  expect(sale).toMatchObject(expected)
  // The payload copies its figures from the record, so an expected object may name only fields
  // that both have.
  expect(payload).toMatchObject(expected)
})

// The bill is 100.01. In the split row 60 + 50 = 110 is tendered, which leaves 9.99 as change,
// while the method text holds the applied 40.01 for cash.
test.each([
  [[{ method: 'Card', amount: 0 }], 'card', 0, 0],
  [
    [
      { method: 'CASH', amount: 150, amount_applied: 60.01 },
      { method: 'cash', amount: 40 },
    ],
    'cash',
    190,
    89.99,
  ],
  [
    [
      { method: 'card', amount: 60 },
      { method: 'cash', amount: 50, amount_applied: 40.01 },
    ],
    '{"card":60,"cash":40.01}',
    110,
    9.99,
  ],
  [[{ method: 'card' }, { method: 'cash' }], '{}', 0, 0],
])('paid by %j', (payments, payment_method, paid_amount, change_amount) => {
  const { sale, payload } = build({ items: [soap], payments })
  expect(sale).toMatchObject({ payments, payment_method, paid_amount, change_amount })
  // Payments of nothing are not sent, and `every` also holds for the empty list that this leaves.
  expect(payload.payments?.every(payment => payment.amount > 0)).toBe(true)
})

test('the server learns what it needs of each line, under the id that the device keeps', () => {
  const quick = { item_code: 'QUICK-ITEM', quantity: 1, unit_price: 5 }
  const { items, payload } = build({
    items: [{ ...soap, source_product_id: 'x', warranty: ' 1 year ' }, quick],
    customer_id: 'customer-uuid',
    payments: [{ method: 'gift_voucher', amount: 100.01, voucher_code: 'GV1' }],
    gift_voucher_sales: [{ code: ' gv2 ', amount: 20.005, expiry_unit: 'month', expiry_count: 6 }],
  })
  expect(items.map(line => [line.pk, line.is_charge])).toEqual([
    ['sale_items:local:0123456789ab-item-0', false],
    ['sale_items:local:0123456789ab-item-1', false],
  ])
  // A quick item is no charge in the stored line, but `toSyncItem` marks it as one for the server.
  expect(payload.items.map(line => [line.local_id, line.is_charge])).toEqual([
    ['0123456789ab-item-0', false],
    ['0123456789ab-item-1', true],
  ])
  expect(payload.items[0]).toMatchObject({ warranty: '1 year', product_id: 7 })
  expect(payload.items[0]).not.toHaveProperty('source_product_id')
  expect(payload).toMatchObject({
    customer_id: null,
    customer_local_id: 'customer-uuid',
    gift_vouchers: [{ code: 'GV1', amount: 100.01 }],
    gift_voucher_sales: [{ code: ' gv2 ', expiry_unit: 'month', expiry_count: 6 }],
  })
})

// A numeric id counts as the server's even as text, and an unresolved product holds back even a
// quick item.
test.each([
  [[{ product_id: '7' }, { item_code: 'CHARGE' }, { is_quick_item: true }], false],
  [[{ product_id: null }], true],
  [[{ product_id: 'local-uuid' }], true],
  [[{ item_code: 'QUICK-ITEM', _local_product_unresolved: true }], true],
  [null, false],
])('%j waits for product ids: %s', (lines, isHeld) => {
  expect(shouldHoldSaleSync(lines)).toBe(isHeld)
})
