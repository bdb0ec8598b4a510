/*
 * Holds the bill texts for WhatsApp and SMS to exact wording and sums, and checks how a typed list
 * of numbers is read for a bulk message. One bill is compared as a whole text. After that sumsOf
 * cuts the SMS down to its lines of money, so that the rules for sums are tested without items.
 */
import { expect, test } from 'vitest'
import type { StoredSale } from '../sale/records'
import { buildFullSmsBillMessage, buildFullWhatsAppBillMessage } from './billText'
import { parseBulkNumbers } from './gateway'

test('a bill as a text; the SMS leaves out what is zero, and every sign that would cost more', () => {
  const bill = {
    sale_number: 'A1B2C3',
    created_at: '2026-05-10T10:15:00.000Z',
    customer_name: ' Nimal ',
    total_amount: 1200.5,
    paid_amount: 1200.5,
    payment_method: '{"cash":0,"card":1200.5}',
    items: [
      { product_name: 'Rice', item_code: '7', quantity: 2, unit_price: 650.25, discount_amount: 100 },
      { product_name: 'Packing', item_code: 'CHARGE', quantity: 1, unit_price: 0 },
    ],
  }
  const options = { link: 'https://shop.example/b/A1B2C3', timeZone: 'Asia/Colombo' }
  expect(buildFullWhatsAppBillMessage(bill, options)).toContain('Tax: Rs. 0\n*Total: Rs. 1,200.50*')
  // Rice is 2 x 650.25 less 100, so its line and the subtotal both show 1,200.50, with the item's
  // discount already taken off. 10:15 UTC is 15:45 in Colombo. The cash of 0 is not named among
  // the payments.
  expect(buildFullSmsBillMessage(bill, options)).toBe(`Bill details
Bill no: A1B2C3
Date: 10.05.2026 - 03:45 PM
Customer: Nimal

Items
- Rice (7)
  Qty 2 x Rs. 650.25  =  Rs. 1,200.50
  Discount: -Rs. 100
- Packing
  Qty 1 x Rs. 0  =  Rs. 0

Subtotal: Rs. 1,200.50
Total: Rs. 1,200.50
Paid: Rs. 1,200.50
Payment: Card: Rs. 1,200.50

----------
View bill online:
https://shop.example/b/A1B2C3`)
})

/**
 * With the m flag ^ matches at each line start, and with g the result is the list of whole lines.
 */
const sumsOf = (bill: StoredSale) =>
  buildFullSmsBillMessage({ ...bill, items: [] }, { link: '' }).match(
    /^(Subtotal|Discount|Tax|Total|Paid|Payment).*/gm,
  )

test('the sums of a bill add up to its total, credit is not paid, and a refund names what each method gave back', () => {
  const sold = { subtotal: 900, discount_amount: 150, tax_amount: 20, total_amount: 870 }
  // The printed subtotal is worked back from the total, 870 + 150 - 20 = 1,000, and not taken from
  // the stored 900. Paid is 870 less the 600 on credit.
  expect(sumsOf({ ...sold, paid_amount: 870, payment_method: '{"cash":270,"credit_sale":600}' })).toEqual([
    'Subtotal: Rs. 1,000',
    'Discount: -Rs. 150',
    'Tax: Rs. 20',
    'Total: Rs. 870',
    'Paid: Rs. 270',
    'Payment: Cash: Rs. 270, Credit sale: Rs. 600',
  ])
  const refund = { is_refund: true, refund_original_sale_id: 7, subtotal: -500, discount_amount: -50 }
  // The methods hold 900 but only 450 is refunded, so each is halved: 300 becomes 150 and 600
  // becomes 300.
  expect(sumsOf({ ...refund, total_amount: -450, payment_method: '{"cash":300,"credit_sale":600}' })).toEqual(
    [
      'Subtotal: Rs. -500',
      'Discount: +Rs. 50',
      'Total: Rs. -450',
      'Paid: Rs. 150',
      'Payment: Cash: Rs. 150, Credit sale: Rs. 300',
    ],
  )
})

// Spaces and hyphens within a number are dropped, and two spellings of one number count once. A
// single unusable entry refuses the whole list. The last case repeats one valid number 1001 times
// and is still refused, so repeats do count towards the size.
test.each([
  ['077-123 4567; +94 771234567\n\n0712222222,', ['+94771234567', '+94712222222']],
  ['0771234567, 0112345678', null],
  ['0094771234567', null],
  [' , ', null],
  ['0771234567,'.repeat(1001), null],
])('bulk numbers, case %#', (typed, phones) => {
  expect(parseBulkNumbers(typed)).toEqual(phones)
})
