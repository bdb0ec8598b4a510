/*
 * Defines what a product import can fill and the limits it has to keep. Each entry of the table
 * ties a property of `ImportProduct` to its label, its limit and the headings by which
 * `autoMapColumns` finds its column: "Unit Price" is reduced to "unitprice" and so fills the
 * selling price.
 */
import type { ImportField } from './sheets'

export const IMPORT_BATCH_SIZE = 500
/**
 * At 500 rows a batch this makes 200 full batches.
 */
export const MOST_IMPORTED_PRODUCTS = 100_000

/** In the order of the mapping and of the preview. `most` is the length of a text, or the size of a number. */
// biome-ignore format: a table
export const PRODUCT_IMPORT_FIELDS: readonly ProductImportField[] = [
  { id: 'item_code', label: 'Item code', required: true, most: 50, synonyms: ['itemcode', 'itemnumber', 'sku', 'code', 'productcode'] },
  { id: 'product_name', label: 'Product name', required: true, most: 255, synonyms: ['productname', 'itemname', 'description', 'name'] },
  { id: 'barcode', label: 'Barcode', most: 100, synonyms: ['barcode', 'ean', 'upc'] },
  { id: 'selling_price', label: 'Selling price', required: true, isNumber: true, most: 9_999_999_999.99, synonyms: ['sellingprice', 'unitprice', 'price', 'retailprice'] },
  { id: 'average_cost', label: 'Average unit cost', required: true, isNumber: true, most: 99_999_999.9999, synonyms: ['averagecost', 'cost', 'costprice', 'purchaseprice', 'unitcost'] },
  { id: 'initial_stock', label: 'Opening stock quantity', required: true, isNumber: true, most: 999_999_999.999, fills: 'stock', synonyms: ['initialstock', 'stock', 'qty', 'quantity', 'openingstock'] },
  { id: 'variant_name', label: 'Variant name', most: 255, synonyms: ['variantname', 'variant'] },
  { id: 'category_name', label: 'Category name', most: 255, fills: 'category_id (by name)', synonyms: ['categoryname', 'category'] },
  { id: 'brand', label: 'Brand', most: 255, synonyms: ['brand', 'itemtype'] },
]

export interface ProductImportField extends ImportField {
  /**
   * A misspelt id fails to compile, but a property of `ImportProduct` that has no entry in the
   * table goes unnoticed.
   */
  id: keyof ImportProduct
  most: number
  /**
   * Decides how `most` is read: 50 is a number of characters without it, and would be the highest
   * value with it.
   */
  isNumber?: boolean
  /** The product's column, where it has another name. */
  fills?: string
}

/**
 * The properties that may be null are just those whose field is not required.
 */
export interface ImportProduct {
  item_code: string
  product_name: string
  barcode: string | null
  selling_price: number
  average_cost: number
  initial_stock: number
  variant_name: string | null
  category_name: string | null
  brand: string | null
}
