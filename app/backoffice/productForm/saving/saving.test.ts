/*
 * Checks the way of a stored product through the form: opening it, following a version stored
 * elsewhere, and working out which columns an edit has to store. The state is a plain object built
 * by spreads, so neither a store nor a page is needed. Further tables pin down when an entered
 * product counts as one already known and what a delivery changes in it. The last test sends
 * values through a draft and back.
 */
import { expect, test } from 'vitest'
import type { Product } from '../../../data/products/product'
import { draftOf, valuesOfDraft } from '../state/draft'
import { type Edit, followProduct, holdsUnsaved, openProduct } from '../state/opening'
import { EMPTY_VALUES, NO_MARKS, type ProductValues } from '../state/values'
import { changesOfEdit } from './changes'
import {
  changesByDelivery,
  describeProductForPicker,
  findMatchingInventoryByBarcodeAndPrice,
  findNamesakes,
} from './duplicates'

const soap: Product = {
  id: 7,
  product_name: 'Soap',
  barcode: 'abc123',
  selling_price: 250,
  average_cost: 200,
  category_id: 3,
  product_images: ['a.jpg'],
  barcode_sticker_status: 'printed',
  barcode_sticker_count: 4,
}
/**
 * `openProduct` gives only part of the state, so the empty values come first and its result is
 * spread last. That way it replaces the null in `opened` with the values later edits are compared
 * with.
 */
const opened: Edit = {
  ...EMPTY_VALUES,
  opened: null,
  product: null,
  existingImageUrls: [],
  ...openProduct(soap, []),
}

// Each row types over the opened soap and names the whole result, so a further stored column would
// fail it. ' Soap ' differs from the stored name only by spaces and stores nothing, while '1,250'
// is stored as the number 1250.
test.each<[Partial<Edit>, object]>([
  [{}, {}],
  [{ sellingPrice: '1,250', productName: ' Soap ' }, { selling_price: 1250 }],
  [{ enableBarcode: false }, { barcode: null }],
  [{ categoryId: 'new' }, { category_id: null, category_local_id: 'new' }],
  [{ existingImageUrls: [] }, { product_images: [] }],
  [{ barcodeStickerPrinted: false }, { barcode_sticker_status: 'pending', barcode_sticker_batch: null }],
])('the edit %j stores %j', (typed, changes) => {
  expect(changesOfEdit({ ...opened, ...typed }, [])).toEqual(changes)
})

test('an edit keeps the price, cost and photo that another device stored while the form was open', () => {
  const elsewhere = { ...soap, selling_price: 300, average_cost: 220, product_images: ['a.jpg', 'b.jpg'] }
  // Nothing was typed before `followProduct` runs, so all fields move to the new product and only
  // the brand is left as a change.
  const edit = { ...opened, ...followProduct(opened, elsewhere, []), brand: 'Lux' }
  expect(edit).toMatchObject({ sellingPrice: '300', costPrice: '220.00' })
  expect(changesOfEdit(edit, ['new'])).toEqual({ brand: 'Lux', product_images: ['new', 'a.jpg', 'b.jpg'] })
  // 250 was the price when the form was opened, yet it is a change now, because the comparison is
  // with the 300 stored since.
  expect(changesOfEdit({ ...edit, sellingPrice: '250' }, [])).toMatchObject({ selling_price: 250 })
})

test('what was typed stays when another device changes the same field', () => {
  const typed = { ...opened, barcode: 'xyz', sellingPrice: '260' }
  // The barcode was removed elsewhere, but typing 'xyz' also holds on to `enableBarcode`, which
  // belongs to the same pair. Without that the typed code would be kept with its switch off.
  const edit = { ...typed, ...followProduct(typed, { ...soap, barcode: null, selling_price: 300 }, []) }
  expect(changesOfEdit(edit, [])).toEqual({ barcode: 'xyz', selling_price: 260 })
})

test('an edit holds up an update of the app only once something was typed', () => {
  const form = { ...opened, host: { onBack() {} }, saving: false, newFiles: [] }
  // Unfolding the details changes a value of the form, but nothing that could be lost.
  expect(holdsUnsaved({ ...form, showAdvancedDetails: true })).toBe(false)
  expect(holdsUnsaved({ ...form, sellingPrice: '260' })).toBe(true)
})

// The columns are the photos still shown in the form, those stored now, and the expected result;
// the form began with 'a' and 'b'. In the third row the number stored is still two, so '/a.jpg' is
// taken for the uploaded 'a' and stays away with it. In the last, 'x' was never stored and is
// added at the end.
test.each([
  ['a photo that came from elsewhere joins', ['b'], ['a', 'b', 'c'], ['b', 'c']],
  ['one that was taken away elsewhere goes', ['a'], ['b'], []],
  ['one that was taken away here stays away when it has been uploaded', ['b'], ['/a.jpg', 'b'], ['b']],
  ['one whose background was removed here stays', ['a', 'b', 'x'], ['a'], ['a', 'x']],
])('of the photos, %s', (_name, existingImageUrls, product_images, left) => {
  const edit = { ...opened, product: { ...soap, product_images: ['a', 'b'] }, existingImageUrls }
  expect(followProduct(edit, { ...soap, product_images }, []).existingImageUrls).toEqual(left)
})

// Spaces and case do not matter, and a price off by 0.001 still matches where one off by 0.01 does
// not.
test.each([
  [' ABC123 ', 250, 1],
  ['abc123', 249.999, 1],
  ['abc123', 249.99, 0],
  ['', 250, 0],
])('the barcode "%s" at %d is that of %d products', (barcode, price, count) => {
  // The second product has the same price and no barcode. It would be found in the last row if two
  // absent barcodes counted as equal.
  const products = [soap, { selling_price: 250 }]
  expect(findMatchingInventoryByBarcodeAndPrice(products, barcode, price)).toHaveLength(count)
})

const cheap = { id: 1, selling_price: 100 }
const dear = { id: 2, selling_price: 120, barcode: 'abc' }
const red = { id: 3, selling_price: 100, variant_name: 'Red ' }
// The price narrows the choice only if some product has it: 120 leaves `dear`, 150 leaves both. A
// variant or barcode that matches outweighs a different price, and 'other' still allows `cheap`,
// which has no barcode yet.
test.each<[Partial<ProductValues>, Product[]]>([
  [{}, [cheap, dear]],
  [{ sellingPrice: '120' }, [dear]],
  [{ sellingPrice: '150' }, [cheap, dear]],
  [{ variantName: 'red', sellingPrice: '150' }, [red]],
  [{ variantName: 'Blue' }, []],
  [{ enableBarcode: true, barcode: 'ABC ', sellingPrice: '150' }, [dear]],
  [{ enableBarcode: true, barcode: 'other' }, [cheap]],
])('%j of a known name may be more of %j', (typed, found) => {
  expect(findNamesakes([cheap, dear, red], { ...EMPTY_VALUES, ...typed })).toEqual(found)
})

// `cheap` sells at 100. A price of 120 is taken over only with permission, 12 is below the cost of
// 90 and brings nothing, and a barcode is added even without permission.
test.each<[Partial<ProductValues>, boolean, object]>([
  [{ sellingPrice: '120', costPrice: '90' }, true, { selling_price: 120 }],
  [{ sellingPrice: '120', costPrice: '90' }, false, {}],
  [{ sellingPrice: '12', costPrice: '90' }, true, {}],
  [{ sellingPrice: '', costPrice: '90' }, true, {}],
  [{ sellingPrice: '100', enableBarcode: true, barcode: 'abc' }, false, { barcode: 'abc' }],
])('the delivery %j, where prices may be changed: %j, brings its product %j', (typed, may, changes) => {
  expect(changesByDelivery(cheap, { ...EMPTY_VALUES, ...typed }, may)).toEqual(changes)
})

test('a product is described by what is known of it', () => {
  expect(describeProductForPicker({ id: 7 })).toBe('Item · Code 7')
  expect(describeProductForPicker({ ...soap, stock: 12 })).toBe('Soap · Code 7 · Cost Rs. 200 · Stk 12')
})

test('a draft comes back as it was typed, also under older names, and rubbish in it counts as absent', () => {
  const typed = { ...EMPTY_VALUES, supplierId: '4', productName: 'Tea', packetMode: true, costPrice: '1,2' }
  // '1,2' must return exactly as typed, and being non-empty it marks the cost as set by hand.
  expect(valuesOfDraft({ ...draftOf({ ...typed, ...NO_MARKS }) })).toMatchObject({
    ...typed,
    costPriceManuallySet: true,
  })
  const old = valuesOfDraft({
    item_name: 'Tea',
    supplier_id: 4,
    brand: {},
    displayPrice: '',
    profitMode: 'x',
  })
  expect(old).toMatchObject({ productName: 'Tea', supplierId: '4', displayPrice: '0', profitMode: 'percent' })
  // The key must be missing, not empty, so that spreading the result over other values leaves
  // their brand alone.
  expect(old).not.toHaveProperty('brand')
})
