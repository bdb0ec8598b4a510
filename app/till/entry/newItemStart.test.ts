/*
 * Checks where a text without a match ends up: scanned or letterless codes as a barcode, anything
 * with a letter as a name.
 */
import { expect, test } from 'vitest'
import { newItemFrom } from './newItemStart'

test('a code that nobody knows becomes a barcode, and words the name', () => {
  for (const code of ['4791234567890', '12-7', '7'])
    expect(newItemFrom(code)).toMatchObject({ barcode: code })
  expect(newItemFrom('SKU-12', true)).toMatchObject({ barcode: 'SKU-12' })
  for (const name of ['Soap', 'Rice 5 kg', 'RICE 5 KG', 'පාන් 450g', '7UP', 'WD40', 'සබන්2'])
    expect(newItemFrom(name)).toEqual({ product_name: name })
})
