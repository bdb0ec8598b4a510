import { expect, test } from 'vitest'
import { EXTRACTED_FIELDS } from '../../../../common/ai/extraction'
import { fillOf } from './fillOf'

const typed = { brand: 'Old', variantName: '1 kg', sellingPrice: '90', barcode: '1', enableBarcode: true }

test('a reading replaces the main fields, and keeps a variety that it does not bring', () => {
  expect({
    ...typed,
    ...fillOf({ product_name: 'Tea', selling_price: 1250 }, EXTRACTED_FIELDS),
  }).toMatchObject({
    brand: '',
    productName: 'Tea',
    variantName: '1 kg',
    sellingPrice: '1250',
    barcode: '',
    enableBarcode: false,
  })
})

test('neither a mere note nor an unticked field touches what was typed', () => {
  expect(fillOf({ _note: 'Too dark' }, EXTRACTED_FIELDS)).toEqual({})
  expect(fillOf({ barcode: '479', selling_price: 5 }, ['barcode'])).toEqual({
    barcode: '479',
    enableBarcode: true,
  })
})
