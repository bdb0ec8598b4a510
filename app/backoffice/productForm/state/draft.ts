/*
 * Turns the form's values into a flat record for storage and reads such a record back. Both
 * directions go through the names in `EMPTY_VALUES`, so a value added there is stored and read
 * without further code. Its empty value also tells which sort of value is accepted on reading.
 */
import { EMPTY_VALUES, NO_MARKS, type PriceMarks, type ProductValues } from './values'

/** The names under which a value is stored, where that is not its own; the first is written, older ones are read. */
const STORED_AS: Readonly<Record<string, readonly string[] | undefined>> = {
  supplierId: ['supplier_id'],
  supplierQuery: ['supplier_query', 'supplier_name'],
  categoryId: ['category_id'],
  categoryQuery: ['category_query', 'category_name'],
  productName: ['product_name', 'item_name'],
  variantName: ['variant_name'],
  supplierBillNumericId: ['supplier_bill_numeric_id'],
  supplierBillStringId: ['supplier_bill_id', 'bill_id'],
  enableBarcode: ['enableBarcode', 'enable_barcode'],
  imagesMode: ['imagesMode', 'images_mode'],
  allowSaleOutOfStock: ['allowSaleOutOfStock', 'allow_sale_out_of_stock'],
  currencyRate: ['currencyRate', 'currencyRateForm'],
  foreignCost: ['foreignCost', 'foreignCostForm'],
  qtyInBill: ['qtyInBill', 'qtyInBillForm'],
  qtyPerPacket: ['qtyPerPacket', 'qtyPerPacketForm'],
} satisfies Partial<Record<keyof ProductValues, string[]>>

export function draftOf(form: ProductValues & PriceMarks): object {
  const {
    supplierQuery: supplier_name,
    categoryQuery: category_name,
    lastCostEdited,
    lastSaleEdited,
    profitManuallySet,
  } = form
  // Only these names are taken, so the rest of a form's state, such as photos, stays out.
  // `supplierId` goes out as `supplier_id`, while `brand` has no entry and keeps its name.
  const values = Object.keys(EMPTY_VALUES).map(name => [
    STORED_AS[name]?.[0] ?? name,
    Reflect.get(form, name),
  ])
  return {
    ...Object.fromEntries(values),
    supplier_name,
    category_name,
    lastCostEdited,
    lastSaleEdited,
    profitManuallySet,
  }
}

/** What a stored draft says. A value of the wrong sort counts as absent. */
export function valuesOfDraft(draft: Readonly<Record<string, unknown>>): Partial<ProductValues> & PriceMarks {
  const values: Partial<ProductValues> = {}
  for (const [name, empty] of Object.entries(EMPTY_VALUES)) {
    // The first name with a value wins, so `item_name` counts only where `product_name` is null or
    // absent. An empty string is a value and ends the search.
    const stored = (STORED_AS[name] ?? [name]).map(key => draft[key]).find(value => value != null)
    // Ids may be stored as numbers, but the form holds text: 4 becomes '4'.
    const value = typeof stored === 'number' ? String(stored) : stored
    if (typeof value === typeof empty) Reflect.set(values, name, value)
  }
  // The marks for cost and sale price follow from the values, whatever the draft says of them. A
  // draft without `warrantyEnabled` has it on if there is a warranty text.
  return {
    ...NO_MARKS,
    ...values,
    warrantyEnabled: values.warrantyEnabled ?? Boolean(values.warranty?.trim()),
    profitMode: values.profitMode === 'amount' ? 'amount' : 'percent',
    displayPrice: values.displayPrice || '0',
    costPriceManuallySet: Boolean(values.costPrice),
    salePriceManuallySet: Boolean(values.sellingPrice),
    profitManuallySet: draft.profitManuallySet === true,
    lastCostEdited: draft.lastCostEdited === 'total_cost' ? 'total_cost' : 'cost_price',
    lastSaleEdited:
      (['cost', 'selling', 'profit'] as const).find(one => one === draft.lastSaleEdited) ?? null,
  }
}
