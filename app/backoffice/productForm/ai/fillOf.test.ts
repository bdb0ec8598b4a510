/*
 * Checks how an AI reading is merged into the product form, with `fillOf` for the printed fields
 * and `categoryFillOf` for the guessed category. Both return only the changes, so a test compares
 * either those changes or the form with the changes laid over it. The cases start from `typed`, a
 * new product that already has some values.
 */
import { expect, test } from 'vitest'
import { EXTRACTED_FIELDS } from '../../../../common/ai/extraction'
import { EMPTY_VALUES, NO_MARKS } from '../state/values'
import { categoryFillOf, fillOf } from './fillOf'

const typed = {
  ...EMPTY_VALUES,
  ...NO_MARKS,
  isEdit: false,
  brand: 'Old',
  variantName: '1 kg',
  sellingPrice: '90',
  barcode: '1',
  enableBarcode: true,
}

test('a reading replaces the main fields, and keeps a variety that it does not bring', () => {
  // Brand and barcode were asked for but not read, so they are emptied; an unread variety is one
  // of the fields that stay.
  expect({
    ...typed,
    ...fillOf(typed, { product_name: 'Tea', selling_price: 1250 }, EXTRACTED_FIELDS),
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
  expect(fillOf(typed, { _note: 'Too dark' }, EXTRACTED_FIELDS)).toEqual({})
  // The price is in the reading but not among the fields asked for, so it is left out.
  expect(fillOf(typed, { barcode: '479', selling_price: 5 }, ['barcode'])).toEqual({
    barcode: '479',
    enableBarcode: true,
  })
})

test('a stored product keeps what its photos do not show', () => {
  const stored = { ...typed, isEdit: true, displayPrice: '120' }
  expect(fillOf(stored, { brand: 'Lak' }, EXTRACTED_FIELDS)).toEqual({ brand: 'Lak' })
  // The display price of 120 stays, and its profit is worked out again: (120 − 100) / 100 is 20.00
  // percent.
  expect(fillOf(stored, { selling_price: 100 }, EXTRACTED_FIELDS)).toMatchObject({
    sellingPrice: '100',
    displayPrice: '120',
    displayProfitPercent: '20.00',
  })
})

test('what is typed while the photos are read stands', () => {
  // Price and barcode differ from `typed`, passed below as what was sent, so the reading may not
  // touch them. Brand and expiry date are unchanged and unread, hence emptied.
  const now = { ...typed, sellingPrice: '95', barcode: '479', quantity: '5' }
  const read = { product_name: 'Tea', selling_price: 950 }
  expect(fillOf(now, read, EXTRACTED_FIELDS, typed)).toEqual({
    brand: '',
    productName: 'Tea',
    expiryDate: '',
  })
  // The one value read belongs to a field changed meanwhile, so nothing is left to bring and the
  // brand is not emptied either.
  expect(fillOf(now, { selling_price: 950 }, EXTRACTED_FIELDS, typed)).toEqual({})
})

// Letter case does not matter for a match, an unknown name makes no category, and a category
// already filled in stays.
test.each([
  ['', 'drinks', { categoryId: '7', categoryQuery: 'Drinks' }],
  ['', 'Beverages', {}],
  ['Snacks', 'Drinks', {}],
])('with the category %j, the guess %j fills %j', (categoryQuery, category, wanted) => {
  const categories = [{ id: 7, category_name: 'Drinks' }]
  expect(categoryFillOf({ categories, categoryQuery }, { category })).toEqual(wanted)
})

test('the profit follows a price that arrives after it', () => {
  // The typed profit of 10 gives way to 100 − 80 = 20.00.
  const priced = { ...typed, costPrice: '80', profit: '10', profitMode: 'amount' } as const
  expect(fillOf(priced, { selling_price: 100 }, EXTRACTED_FIELDS)).toMatchObject({
    sellingPrice: '100',
    profit: '20.00',
  })
})
