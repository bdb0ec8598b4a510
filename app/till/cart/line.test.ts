/*
 * Checks the arithmetic of a cart line: how its quantity splits into parts, how discounts follow
 * the quantity, and how stored lines are made fit for the cart.
 */
import { expect, test } from 'vitest'
import { lineAtDiscount, lineAtQuantity, toCartLine } from './line'
import { getQuantityParts, nextQuantityParts } from './quantityParts'

// Less quantity is taken from the last parts first: 2, 3 at 4 leaves 2, 2. More goes into the last
// part, or becomes a new one with append. In the sixth row 1, 1 does not make 3, so it counts as
// one part of 3.
test.each([
  [[2, 3], 5, 4, false, [2, 2]],
  [[1, 1, 3], 5, 2, false, [1, 1]],
  [[1, 1, 3], 5, 1, false, [1]],
  [[1, 1], 2, 5, true, [1, 1, 3]],
  [[1, 1], 2, 5, false, [1, 4]],
  [[1, 1], 3, 4, true, [3, 1]],
  [[0.1], 0.1, 0.3, true, [0.1, 0.2]],
  [undefined, 2, 0, false, []],
])('parts %j of %d at %d (append: %s) are %j', (quantity_parts, quantity, next, append, expected) => {
  expect(nextQuantityParts({ quantity, quantity_parts }, next, append)).toEqual(expected)
})

test('parts that do not add up count as one', () => {
  // In floating point 0.1 + 0.2 is slightly more than 0.3, so an exact comparison would wrongly
  // merge these parts.
  expect(getQuantityParts({ quantity: 0.3, quantity_parts: [0.1, 0.2] })).toEqual([0.1, 0.2])
  expect(getQuantityParts({ quantity: 4, quantity_parts: [1, 2] })).toEqual([4])
})

const soap = toCartLine({ product_id: 7, product_name: 'Soap', quantity: 3, unit_price: 33.335 })

test('sums are whole cents, and each unit keeps its share of the discount', () => {
  expect(soap.line_total).toBe(100.01)
  const discounted = lineAtDiscount(soap, 1000)
  expect(discounted).toMatchObject({ discount_amount: 10, line_total: 90.01 })
  // The discount per unit stays unrounded at 3.333…, so one piece gets 333 cents off 3334, and
  // going back to three restores the full 10.
  const one = lineAtQuantity(discounted, 1)
  expect(one).toMatchObject({ discount_amount: 3.33, line_total: 30.01 })
  expect(lineAtQuantity(one, 3)).toMatchObject({ discount_amount: 10, line_total: 90.01 })
  // A discount is held between zero and the gross of 10001 cents.
  expect(lineAtDiscount(soap, 50_000)).toMatchObject({ discount_amount: 100.01, line_total: 0 })
  expect(lineAtDiscount(soap, -500)).toMatchObject({ discount_amount: 0, line_total: 100.01 })
})

test.each([
  ['an id of the server', { product_id: 12 }, { product_id: '12', line_total: 10 }],
  ['a product that only this device knows', { product_id: 'a-b' }, { product_id: 'a-b' }],
  ['a quick item that lost its marks', { product_id: 'quick-item-1' }, { is_quick_item: true }],
  ['a charge with a made-up id', { product_id: 'charge-1', is_charge: true }, { product_id: null }],
  [
    'returned goods, whatever their signs',
    { item_code: 'EXCH-RETURN', quantity: -2, line_total: 20 },
    { quantity: 2, unit_price: -10, line_total: -20 },
  ],
])('a stored line becomes a line of the cart: %s', (_, stored, expected) => {
  const line = toCartLine({ quantity: 1, unit_price: 10, ...stored })
  expect(line).toMatchObject(expected)
  // No row brings a `cart_item_id`, so each line must have been given a new one.
  expect(line.cart_item_id).not.toBe('')
})
