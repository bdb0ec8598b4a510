/*
 * Feeds mixed batches of changes to productIdsFromChanges and checks the product ids, or the null,
 * that come back.
 */
import { expect, test } from 'vitest'
import { type ArrivedChange, productIdsFromChanges } from './arrivedChanges'

// Sales are skipped, but one movement without a product_id turns the whole batch into null, even
// beside product 7.
test.each<[ArrivedChange[], string[] | null]>([
  [
    [
      { entity: 'Product', entity_id: 7 },
      { table: 'stock_movements', data: { product_id: '7' } },
    ],
    ['7'],
  ],
  [
    [
      { entity: 'sales', entity_id: 1 },
      { entity_type: 'products', data: { id: 8 } },
    ],
    ['8'],
  ],
  [
    [
      { entity: 'product', entity_id: 7 },
      { entity: 'stock_movement', entity_id: 3, data: {} },
    ],
    null,
  ],
  [[{ entity: 'sales', entity_id: 1 }], null],
])('%j concern the products %j', (changes, ids) => expect(productIdsFromChanges(changes)).toEqual(ids))
