/*
 * Checks which toast `cartNews` picks between two carts, by its kicker and the amount saved. Each
 * row gives the cart before, the cart after and the expected pair, or undefined where nothing
 * should be said.
 */
import { expect, test } from 'vitest'
import { readDisplayCart } from '../../../common/display/cart'
import { cartNews, kickerOf } from './cartNews'

const soap = (quantity = 1, discount_amount = 0) => ({ name: 'Soap', quantity, discount_amount })
const cart = (items: object[], more = {}) => readDisplayCart({ items, ...more })

// As plain floats 80.3 less 50.1 is not exactly 30.2, so that row also guards the subtraction in
// cents.
test.each([
  ['a new product', cart([soap()]), cart([{ name: 'Tea' }, soap()]), ['Added', 0]],
  ['one more', cart([soap(10)]), cart([soap(11)]), ['11th', 0]],
  ['a second line of it', cart([soap()]), cart([soap(), soap()]), ['2nd', 0]],
  ['the same goods for the next customer', cart([soap()], { completed: true }), cart([soap()]), ['Added', 0]],
  ['a discount', cart([soap()]), cart([soap(1, 50)]), ['Deal', 50]],
  ['a higher one', cart([soap(1, 50.1)]), cart([soap(1, 80.3)]), ['Another', 30.2]],
  ['one more at a discount', cart([soap(1, 50)]), cart([soap(2, 100)]), ['2nd', 50]],
  ['a discount on the bill', cart([soap()]), cart([soap()], { discountAmount: 100 }), ['Bill deal', 100]],
  [
    'a higher one on the bill',
    cart([soap()], { totalDiscount: 100 }),
    cart([soap()], { totalDiscount: 150 }),
    ['Another deal', 50],
  ],
  ['one less', cart([soap(2)]), cart([soap()]), undefined],
])('the toast for %s', (_what, before, after, said) => {
  // The set is empty, so "Another" can come only from the two carts and not from remembered deals.
  const { toast } = cartNews(before, after, new Set())
  expect(toast && [kickerOf(toast), toast.saved]).toEqual(said)
})
