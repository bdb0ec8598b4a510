/*
 * Checks how a product from the server is laid over the stored one: which side wins, how waiting
 * stock is added, and how partial or differently named records are filled.
 */
import { expect, test } from 'vitest'
import { NOTHING_WAITS } from './overlay'
import { isProductPayloadIncomplete, mergeProduct } from './products'

const stored = {
  id: 7,
  product_name: 'Soap',
  item_code: 'P7',
  selling_price: 100,
  average_cost: 60,
  stock: 8,
  barcode: '479',
}

test('the server decides, but what still waits to be sent stays', () => {
  const incoming = {
    ...stored,
    selling_price: 120,
    stock: 20,
    barcode: null,
    barcode_sticker_status: 'pending',
  }
  // The barcode may be emptied because it is not a required field; a blank required field would
  // keep its stored value.
  expect(mergeProduct(stored, incoming, NOTHING_WAITS)).toMatchObject({
    selling_price: 120,
    stock: 20,
    barcode: null,
  })
  // The waiting `stock` of 1 is ignored, and only `stockChange` counts: 20 - 1.2 = 18.8.
  const waiting = {
    ...NOTHING_WAITS,
    fields: { barcode_sticker_status: 'printed', stock: 1 },
    stockChange: -1.2,
  }
  expect(mergeProduct(stored, incoming, waiting)).toMatchObject({
    selling_price: 120,
    stock: 18.8,
    barcode_sticker_status: 'printed',
  })
})

test('a part of a product, or one with other field names, leaves no gaps', () => {
  expect(mergeProduct(stored, { id: 7, product_name: ' ', sell_price: 90 }, NOTHING_WAITS)).toEqual({
    ...stored,
    sell_price: 90,
    selling_price: 90,
  })
  // A cost of 0 is a value, not a gap.
  const renamed = { id: 7, name: 'Soap', item_code: 'P7', display_price: 1, cost_price: 0, stock_quantity: 7 }
  expect(isProductPayloadIncomplete(mergeProduct(null, renamed, NOTHING_WAITS))).toBe(false)
  expect(isProductPayloadIncomplete(mergeProduct(null, { ...renamed, item_code: '' }, NOTHING_WAITS))).toBe(
    true,
  )
})
