import { expect, test } from 'vitest'
import { toHeldBill } from './heldBills'

const lines = [{ line_total: 100 }, { line_total: '50' }]
const customer = { name: 'Nimali' }

test.each([
  [
    { cart: JSON.stringify(lines), total: '99.5' },
    { items: lines, total: 99.5 },
  ],
  [
    { items: null, cart_data: lines, total_amount: 140 },
    { items: lines, total: 140 },
  ],
  [{ cart: '[{' }, { items: [], total: 0 }],
  [{ items: lines, discount_amount: 20, payments: { tax_amount: 5 } }, { total: 135 }],
  [
    { cart: lines, payments: {}, payments_data: { customer, discount_amount: '10' } },
    { customer: { customer_name: 'Nimali' }, discount_amount: 10, total: 140 },
  ],
])('a held bill of an older shape is read: %j', (stored, read) => {
  expect(toHeldBill(stored)).toMatchObject(read)
})
