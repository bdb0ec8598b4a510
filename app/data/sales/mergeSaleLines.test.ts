/*
 * Pins down how null entries in a sale's embedded lists are dropped.
 */
import { expect, test } from 'vitest'
import { extractEmbeddedSaleItems } from './mergeSaleLines'

// A list left empty counts as absent, hence null and not [].
test('what is no line does not keep a report from being read', () => {
  const soap = { product_id: 7, quantity: 1 }
  expect(extractEmbeddedSaleItems({ cart: [null] } as object)).toBeNull()
  expect(extractEmbeddedSaleItems({ items: [null, soap] } as object)).toEqual([soap])
})
