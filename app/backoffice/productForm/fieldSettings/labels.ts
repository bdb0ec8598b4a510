/*
 * Holds the label texts of the field settings dialog. The two lists pair a setting's name with its
 * label, and the tabs draw one switch per pair in the order written, so moving a pair moves its
 * switch. The last table names the rows of the Enter order list.
 */
import type { AIFieldSettings, EnterField, FieldSettings } from '../../../data/products/form/formSettings'

/**
 * `satisfies` rejects a name that is no setting, while `as const` keeps the names exact.
 * `FieldsTab` needs that, since its `flag` takes boolean settings only.
 */
export const PRODUCT_FIELD_TOGGLES = [
  ['supplierRow', 'Supplier & Bill Row'],
  ['brand', 'Brand'],
  ['category', 'Category'],
  ['variety', 'Variety Name'],
  ['barcode', 'Barcode'],
  ['costCalc', 'Cost Calculation Row'],
  ['priceCalc', 'Sale Price Calculation Row'],
  ['displayPrice', 'Display Price'],
  ['displayProfit', 'Display Profit %'],
  ['manufactureDate', 'Manufacture Date'],
  ['expiryDate', 'Expiry Date'],
  ['description', 'Description'],
  ['notes', 'Notes'],
] as const satisfies [keyof FieldSettings, string][]

/**
 * These are the reading's names, such as `selling_price`, where the form's values say
 * `sellingPrice`.
 */
export const AI_FIELD_TOGGLES = [
  ['brand', 'Brand'],
  ['product_name', 'Product Name'],
  ['variant_name', 'Variant Name'],
  ['selling_price', 'Selling Price'],
  ['barcode', 'Barcode'],
  ['expiry_date', 'Expiry Date'],
  ['manufacture_date', 'Manufacture Date'],
  ['description', 'Description'],
  ['category', 'Category'],
] as const satisfies [keyof AIFieldSettings, string][]

/**
 * `save` is a step in the Enter order too, so it needs a label like the fields.
 */
export const ENTER_FIELD_LABELS: Record<EnterField, string> = {
  supplier: 'Supplier',
  brand: 'Brand',
  category: 'Category',
  productName: 'Item Name',
  variety: 'Variety Name',
  barcode: 'Barcode',
  quantity: 'Stock Quantity',
  totalCost: 'Total Cost',
  costPrice: 'Average Cost',
  profit: 'Profit %',
  sellingPrice: 'Sales Price',
  displayPrice: 'Display Price',
  displayProfit: 'Display Profit %',
  description: 'Description',
  notes: 'Notes',
  save: 'Save / Update',
}
