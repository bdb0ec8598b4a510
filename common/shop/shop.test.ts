/*
 * Pins down the texts, links and sums that a shop's customer gets to see, and how two carts become
 * one. The expected messages are compared by character, so spacing and line breaks count as much
 * as words.
 */
import { expect, test } from 'vitest'
import { mergeCarts } from './cart'
import { buildOrderRequestMessage, buildProductInquiryMessage, messagingAppLink } from './messages'
import { orderTotals } from './orders'

// Ten digits with a leading 0 get 94 in its place; the nine of 077123456 stay as typed, and a text
// without digits gives null.
test.each([
  ['077 123-4567', 'https://wa.me/94771234567?text=A%20%26%20B'],
  ['+44 7700 900123', 'https://wa.me/447700900123?text=A%20%26%20B'],
  ['077123456', 'https://wa.me/077123456?text=A%20%26%20B'],
  ['+ -', null],
])('the chat of %s', (number, link) => {
  expect(messagingAppLink(number, 'A & B')).toBe(link)
})

const soap = { name: 'Soap', item_code: 'S1', brand: 'Lotus', variant: 'Lime', price: 1250 }
const delivery = { id: 'c', name: 'Courier', charge: 300, description: '' }

test('an order request says all that the shop needs', () => {
  const customer = { name: 'Nimal', phone: '077', address: 'Lake Road' }
  // 3 × 1250 + 50 is already 3800, so the courier's 300 is not in the total and the message has to
  // say FREE.
  const totals = { delivery, payment: { name: 'Cash' }, packingCharge: 50, grandTotal: 3800 }
  expect(
    buildOrderRequestMessage([{ ...soap, qty: 3 }], '', 'Lotus Mart', 7, customer, totals),
  ).toBe(`Hi Lotus Mart!

🛒 *ORDER REQUEST*
📋 Order No: *7*
━━━━━━━━━━━━━━━━━━━━
1. *Soap*
   Code: *S1*
   Brand: Lotus
   Variant: Lime
   Qty: *3*  ×  LKR 1,250  =  *LKR 3,750*
━━━━━━━━━━━━━━━━━━━━
   Subtotal: LKR 3,750
   Packing:  LKR 50
   Delivery: FREE (Courier)
💰 *Total: LKR 3,800*
🚚 Delivery: *Courier*
💳 Payment:  *Cash*

👤 *Customer Details*
   Name:    Nimal
   Mobile:  077
   Address: Lake Road

Thank you! 🙏`)
})

test('an inquiry leaves out what a product does not have', () => {
  const tea = { name: 'Tea', brand: '', price: 5, currency: 'USD', in_stock: false }
  expect(buildProductInquiryMessage(tea, '')).toMatch(
    /^Hi there!\n\n.+\n\n🛍️ \*Tea\*\n {3}Price: \*USD 5\*\n\n_\(Currently showing as Out of Stock\)_\n\nCould/,
  )
})

// The limit itself counts as reached: 5000 + 50. Half a rupee less pays 4999.5 + 50 + 300.
test.each([
  [5000, 5000, 5050],
  [4999.5, 5000, 5349.5],
  [5000, 0, 5350],
])('goods of %d, with free delivery from %d, cost %d', (price, free_delivery_above, total) => {
  const terms = { packing_charge: 50, free_delivery_above }
  expect(orderTotals([{ price, qty: 1 }], terms, delivery).grandTotal).toBe(total)
})

test("the account's lines take the places of the device's", () => {
  const line = (id: number, qty: number) => ({ ...soap, image: null, id, qty })
  expect(mergeCarts([line(1, 1), line(2, 2)], [line(3, 1), line(2, 5)])).toEqual([
    line(1, 1),
    line(2, 5),
    line(3, 1),
  ])
})
