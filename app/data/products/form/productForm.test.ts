/*
 * Checks the way of a product form from typed text to the payloads that are saved, along with the
 * sticker rules that go with it. Validation is run on one good form with a few fields replaced in
 * each case, and gives either three figures or the message of the refusal. The payload tests then
 * start from figures that are already numbers.
 */
import { expect, test } from 'vitest'
import { buildProductCreatePayload, buildProductUpdatePayload, validateProductForm } from './productForm'
import { computeInitialStickerCount, stickerStatusForEdit } from './stickers'

/**
 * Valid as it stands, so a refusal in a case below comes from the fields which that case replaces.
 */
const form = {
  productName: 'Soap',
  resolvedCategoryId: 3,
  quantity: '2',
  costPrice: '1,250',
  sellingPrice: 1300,
}

test.each<[object, object | string]>([
  [{}, { qty: 2, cost: 1250, sale: 1300 }],
  [
    { isEdit: true, quantity: 0, costPrice: '' },
    { qty: 0, cost: 0, sale: 1300 },
  ],
  [{ productName: ' ', resolvedCategoryId: '' }, 'Item Name is required'],
  [{ resolvedCategoryId: '' }, 'Category is required'],
  [
    { resolvedCategoryId: '', requireCategory: false },
    { qty: 2, cost: 1250, sale: 1300 },
  ],
  [{ quantity: ' ' }, 'Stock Qty is required'],
  [{ quantity: '0' }, { qty: 0, cost: 1250, sale: 1300 }],
  [{ sellingPrice: 0 }, 'Sale Price must be greater than 0'],
  [{ costPrice: -1 }, 'Cost Price cannot be negative'],
  [{ costPrice: 1301 }, 'Sale Price cannot be below Cost'],
  [{ costPrice: '12x' }, 'Cost Price must be a number'],
  [{ costPrice: '1,2.5' }, 'Cost Price must be a number'],
  [{ costPrice: '12,50' }, { qty: 2, cost: 12.5, sale: 1300 }],
])('a form with %o gives %o', (fields, result) => {
  // Wrapped in a function because toThrow has to make the call itself to catch the refusal.
  const validate = () => validateProductForm({ ...form, ...fields })
  if (typeof result === 'string') expect(validate).toThrow(result)
  else expect(validate()).toEqual(result)
})

test('a new product names what the server does not know yet by its local id', () => {
  // The barcode is filled in but enableBarcode is not set, so the create payload must hold null;
  // the update below sets it and keeps '479'.
  const values = { productName: ' Soap ', cost: 60, sale: 100, qty: 5, barcode: '479' }
  const payload = buildProductCreatePayload({
    ...values,
    resolvedSupplierId: '3',
    resolvedCategoryId: 'a-b',
    supplierBillNumericId: 'c-d',
    supplierBillLocalId: 'c-d',
    stickerCount: 5,
    existingImageUrls: ['old'],
    uploadedUrls: ['new'],
    enableWarranty: true,
    warranty: 'x'.repeat(80),
  })
  expect(payload).toMatchObject({
    supplier_id: 3,
    category_id: null,
    category_local_id: 'a-b',
    supplier_bill_numeric_id: null,
    supplier_bill_local_id: 'c-d',
    product_name: 'Soap',
    barcode: null,
    initial_stock: 5,
    cost_price: 60,
    display_price: 0,
    barcode_sticker_status: 'pending',
    product_images: ['old', 'new'],
    warranty: 'x'.repeat(60),
  })
  // A category id of '3' is the server's, so it goes out as the number 3 and the local id stays
  // null.
  const update = buildProductUpdatePayload({ ...values, enableBarcode: true, resolvedCategoryId: '3' })
  expect(update).toMatchObject({ category_id: 3, category_local_id: null, barcode: '479' })
  expect(update).not.toHaveProperty('initial_stock')
})

// The usual limit of 12 still belongs to the quantities that need no question. At 13 the user is
// asked and the count stays 0 meanwhile, while a fraction such as 3.7 is cut down to 3.
test.each([
  [{ qty: 12 }, 12, false],
  [{ qty: 13 }, 0, true],
  [{ qty: 13, stickerThreshold: 20 }, 13, false],
  [{ qty: 3.7, stickerThreshold: 0 }, 3, false],
  [{ qty: 0 }, 0, false],
])('%o asks for stickers', (given, stickerCount, needsPrompt) => {
  expect(computeInitialStickerCount(given)).toEqual({ stickerCount, needsPrompt })
})

test('printed stickers are printed again after an edit', () => {
  const editMeta = { barcode_sticker_status: 'printed', barcode_sticker_count: 3 }
  // An edit puts printed stickers back to pending unless the form says they were printed again;
  // with a count of 0 there is no status to set.
  expect(stickerStatusForEdit({ editMeta })).toBe('pending')
  expect(stickerStatusForEdit({ editMeta, barcodeStickerPrinted: true })).toBe('printed')
  expect(stickerStatusForEdit({ editMeta: { ...editMeta, barcode_sticker_count: 0 } })).toBeUndefined()
})
