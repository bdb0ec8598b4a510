/*
 * Turns what was typed into the product form into the payloads for creating or changing a product.
 * validateProductForm comes first: it throws a Refusal with the message for the user or returns
 * plain numbers, which the caller passes on as qty, cost and sale. The builders do not repeat
 * those checks. The create payload is the update payload with stock, cost price, bill, pictures
 * and stickers added.
 */
import { isServerId } from '../../../../common/records/ids'
import { Refusal } from '../../../../common/refusal'
import { isBlank } from '../../../../common/text/cleanText'
import { readNumber } from '../../../../common/text/numbers'
import { readTypedFigure } from '../../../../common/text/typedAmount'
import type { ProductPatch } from '../product'
import type { NewProduct } from '../productWrites'

/**
 * Counted in characters after trimming; a longer text is cut, not refused, so 80 become 60.
 */
const LONGEST_WARRANTY = 60

type Typed = string | number | null | undefined

export interface CheckedProductForm {
  isEdit?: boolean
  productName?: string | null
  resolvedCategoryId?: Typed
  quantity?: Typed
  costPrice?: Typed
  sellingPrice?: Typed
  requireCategory?: boolean
}

const orNull = (value: string | null | undefined) => value?.trim() || null
/**
 * The counterpart of the isServerId checks in the payload: '3' gives null here and goes out as the
 * number 3, while 'a-b' is kept here and leaves the numeric id null. The two are never both set.
 */
const localIdIn = (id: Typed) => (isServerId(id) || isBlank(id) ? null : String(id).trim())

/** "1,250" is a number. Any other text that is none must not be stored as 0. */
export function readFigure(typed: Typed, field: string): number {
  // Blank reads as 0 without complaint, so a caller that needs an answer has to test for blank
  // itself, as validateProductForm does for the quantity.
  if (isBlank(typed)) return 0
  // Typed text goes through readTypedFigure first, which tells the uses of the comma apart:
  // '1,250' gives 1250, '12,50' gives 12.5, and '1,2.5' ends in the refusal below.
  const number = readNumber(typeof typed === 'string' ? readTypedFigure(typed) : typed)
  if (number === null) throw new Refusal(`${field} must be a number`)
  return number
}

/** The figures of a form that can be saved; otherwise throws what is wrong with it. */
export function validateProductForm(form: CheckedProductForm): { qty: number; cost: number; sale: number } {
  // The first failing check decides the message, so a form without name and category hears about
  // the name only.
  if (isBlank(form.productName)) throw new Refusal('Item Name is required')
  // Left undefined, requireCategory still demands a category; only false lifts it.
  if (form.requireCategory !== false && isBlank(form.resolvedCategoryId)) {
    throw new Refusal('Category is required')
  }
  // All three figures are read before their ranges are checked, so a price like '12x' is reported
  // ahead of a missing quantity.
  const qty = readFigure(form.quantity, 'Stock Qty')
  const cost = readFigure(form.costPrice, 'Cost Price')
  const sale = readFigure(form.sellingPrice, 'Sale Price')
  // 0 is an answer: goods that are listed before they arrive.
  if (!form.isEdit && (isBlank(form.quantity) || qty < 0)) throw new Refusal('Stock Qty is required')
  if (sale <= 0) throw new Refusal('Sale Price must be greater than 0')
  if (cost < 0) throw new Refusal('Cost Price cannot be negative')
  // Selling at cost is allowed: with a sale price of 1300, a cost of 1300 passes and 1301 does
  // not.
  if (sale < cost) throw new Refusal('Sale Price cannot be below Cost')
  return { qty, cost, sale }
}

export interface ProductFormValues {
  resolvedSupplierId?: Typed
  resolvedCategoryId?: Typed
  brand?: string
  productName: string
  variantName?: string
  enableBarcode?: boolean
  barcode?: string
  /**
   * Cost and sale are numbers by now, as validateProductForm returns them, while displayPrice is
   * still as typed and can make the builder throw.
   */
  cost: number
  sale: number
  displayPrice?: Typed
  manufactureDate?: string
  expiryDate?: string
  description?: string
  notes?: string
  allowSaleOutOfStock?: boolean
  enableWarranty?: boolean
  warranty?: string
}

export interface NewProductFormValues extends ProductFormValues {
  qty: number
  supplierBillNumericId?: Typed
  supplierBillStringId?: string | null
  /** Of a bill that the server does not know yet. */
  supplierBillLocalId?: string | null
  existingImageUrls?: readonly string[]
  uploadedUrls?: readonly string[]
  stickerCount?: number
  barcodeStickerPrinted?: boolean
}

/** What an edit may change. Stock, cost price, pictures and stickers have ways of their own. */
export function buildProductUpdatePayload(form: ProductFormValues) {
  // Either id may be the server's or a local one, and each fills one of two fields below. A text
  // field that the form leaves out becomes null rather than staying out of the payload, so the
  // caller has to pass the values that should remain.
  const { resolvedSupplierId: supplier, resolvedCategoryId: category } = form
  return {
    supplier_id: isServerId(supplier) ? Number(supplier) : null,
    category_id: isServerId(category) ? Number(category) : null,
    supplier_local_id: localIdIn(supplier),
    category_local_id: localIdIn(category),
    brand: orNull(form.brand),
    product_name: form.productName.trim(),
    variant_name: orNull(form.variantName),
    barcode: form.enableBarcode ? orNull(form.barcode) : null,
    average_cost: form.cost,
    selling_price: form.sale,
    display_price: readFigure(form.displayPrice, 'Display Price'),
    manufacture_date: orNull(form.manufactureDate),
    expiry_date: orNull(form.expiryDate),
    description: orNull(form.description),
    notes: orNull(form.notes),
    allow_sale_out_of_stock: form.allowSaleOutOfStock,
    warranty: form.enableWarranty ? orNull(form.warranty?.trim().slice(0, LONGEST_WARRANTY)) : null,
  } satisfies ProductPatch
}

/**
 * The one cost of the form goes out twice, as average_cost from the update payload and as
 * cost_price here.
 */
export function buildProductCreatePayload(form: NewProductFormValues) {
  const { existingImageUrls = [], uploadedUrls = [], stickerCount = 0 } = form
  // Five stickers give 'pending' and none give null, but barcodeStickerPrinted overrules both with
  // 'printed'.
  const stickersToPrint = stickerCount > 0 ? 'pending' : null
  return {
    ...buildProductUpdatePayload(form),
    supplier_bill_numeric_id: readNumber(form.supplierBillNumericId),
    supplier_bill_id: form.supplierBillStringId || null,
    supplier_bill_local_id: form.supplierBillLocalId || null,
    initial_stock: form.qty,
    cost_price: form.cost,
    product_images: [...existingImageUrls, ...uploadedUrls],
    barcode_sticker_count: stickerCount,
    barcode_sticker_status: form.barcodeStickerPrinted ? 'printed' : stickersToPrint,
  } satisfies NewProduct
}
