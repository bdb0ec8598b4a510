/*
 * Checks which products a typed text finds and in which order, and that costs take part on request
 * alone.
 */
import { expect, test } from 'vitest'
import { filterProductsBySearchQuery } from './productSearch'

const products = [
  { id: 1, product_name: 'Box for AB12', barcode: '1', selling_price: 250 },
  { id: 2, product_name: 'Tea', variant_name: 'Green  Leaf', item_code: 'ab 12', average_cost: 99.5 },
  { id: 3, product_name: 'Soap', barcode: 'AB12' },
]

// Blanks and case don't count: "ab 12" becomes "ab12", which is the barcode of 3, the item code of
// 2 and merely part of the name of 1.
test.each([
  ['ab 12', [3, 2, 1]],
  ['AB12', [3, 2, 1]],
  ['green leaf', [2]],
  ['99.5', []],
  ['250', [1]],
  ['nothing', []],
  [' ', [1, 2, 3]],
])('"%s" finds %j', (query, ids) => {
  expect(filterProductsBySearchQuery(products, query).map(product => product.id)).toEqual(ids)
})

test('a cost finds its product only for whoever may see it', () => {
  expect(filterProductsBySearchQuery(products, '99.5', { byCost: true })).toEqual([products[1]])
  expect(filterProductsBySearchQuery(products, '99.5')).toEqual([])
})

test('an answer is remembered for its list', () => {
  // Both texts reduce to "ab12", so the same array comes back.
  expect(filterProductsBySearchQuery(products, 'Ab12')).toBe(filterProductsBySearchQuery(products, ' ab12'))
})
