/*
 * Pins down which values of a model's answer `readProduct` lets through, and in what form. The
 * table feeds it one field at a time; the last test covers the words around the JSON and the note.
 */
import { expect, test } from 'vitest'
import { EXTRACTED_FIELDS, type ExtractedField } from '../../common/ai/extraction'
import { readProduct } from './packageReading'

// In 4006381338931 one digit differs from the sound code above it, which lifts the weighted sum
// from 90 to 105, no multiple of ten. 479202401 has nine digits, a length without such a check.
test.each<[ExtractedField, unknown, unknown]>([
  ['selling_price', 'Rs. 1,250.00', 1250],
  ['selling_price', 'රු.450/=', 450],
  ['selling_price', 99.5, 99.5],
  ['selling_price', '12,50', undefined],
  ['selling_price', '.50', undefined],
  ['selling_price', '2 for 100', undefined],
  ['selling_price', -5, undefined],
  ['selling_price', 0, undefined],
  ['barcode', '4 792024-01', '479202401'],
  ['barcode', '4006381333931', '4006381333931'],
  ['barcode', '4006381338931', undefined],
  ['barcode', '036000291452', '036000291452'],
  ['barcode', 'none', undefined],
  ['expiry_date', '2027-02-28', '2027-02-28'],
  ['expiry_date', '2027-02-30', undefined],
  ['expiry_date', '03/2027', undefined],
  ['product_name', ' Tea ', 'Tea'],
  ['product_name', 'NULL', undefined],
  ['brand', { name: 'x' }, undefined],
])('%s %j is read as %j', (field, given, wanted) => {
  // A rejected value is left out of the result, hence `undefined`.
  expect(readProduct(JSON.stringify({ [field]: given }), EXTRACTED_FIELDS)[field]).toBe(wanted)
})

test('only the asked fields come through, also from a chatty answer; without any there is a note', () => {
  expect(readProduct('Sure!\n```json\n{"brand":"Lak","barcode":"12","stock":9}\n```', ['brand'])).toEqual({
    brand: 'Lak',
  })
  // Without braces the slice is empty, parsing fails and no field is found.
  expect(readProduct('I see a cat.', ['brand'])._note).toBeTruthy()
})
