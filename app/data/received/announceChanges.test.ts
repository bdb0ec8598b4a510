/*
 * Checks which product ids a batch of received changes yields, and when the answer is null.
 */
import { expect, test } from 'vitest'
import { productIdsFromChanges } from './announceChanges'

/**
 * The movement's own id, 70, must not turn up in the result: its `product_id` counts.
 */
const movement = (product_id?: number) => ({ entity: 'stock_movement', entity_id: 70, data: { product_id } })

test.each([
  [
    'of products and their stock',
    [{ entity: 'Product', entity_id: 5 }, movement(5), movement(6)],
    ['5', '6'],
  ],
  ['of which one names no product', [{ table: 'products', data: { id: 5 } }, movement()], null],
  ['of something else', [{ entity: 'sale', entity_id: 5 }], null],
])('changes %s', (_, changes, ids) => {
  expect(productIdsFromChanges(changes)).toEqual(ids)
})
