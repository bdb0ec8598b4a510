/*
 * Checks import rows against a column mapping and builds the products from them, with the errors,
 * the number of negative stocks and the totals. Faults in the mapping end the work before any row
 * is looked at. After that each row gives a product even when it is faulty, so `errors` must be
 * empty before the products are used.
 */
import { type ImportProduct, PRODUCT_IMPORT_FIELDS } from '../../../../common/console/productImport'
import { cellText, type ImportRow, type Mapping, readSheetNumber } from '../../../../common/console/sheets'

export type NegativeStock = 'keep' | 'zero'

export interface ImportReview {
  products: ImportProduct[]
  errors: string[]
  negativeStockCount: number
  totals: { quantity: number; cost: number; sale: number }
}

/**
 * One row having the column is enough, because rows may leave keys out. With no rows at all, each
 * mapped field is reported as unknown.
 */
function mappingFaults(rows: ImportRow[], mapping: Mapping): string[] {
  return PRODUCT_IMPORT_FIELDS.flatMap(({ id, label, required }) => {
    const column = mapping[id]
    if (!column) return required ? `Map ${label} before importing.` : []
    return rows.some(row => Object.hasOwn(row, column)) ? [] : `Unknown source column for ${label}.`
  })
}

const orZero = (value: number) => (Number.isFinite(value) ? value : 0)

/** Pauses now and then, for `runInSlices`: 100,000 rows are checked again at every change of the mapping. */
export function* buildMappedProducts(
  rows: ImportRow[],
  mapping: Mapping,
  negativeStock: NegativeStock,
): Generator<void, ImportReview> {
  const errors = mappingFaults(rows, mapping)
  // The review shares the `errors` array that `fault` pushes to, so row faults found later appear
  // in it as well.
  const review: ImportReview = {
    products: [],
    errors,
    negativeStockCount: 0,
    totals: { quantity: 0, cost: 0, sale: 0 },
  }
  if (errors.length > 0) return review

  const codes = new Set<string>()
  for (const [index, row] of rows.entries()) {
    // Pauses before rows 0, 200, 400 and so on: 1,000 rows give five pauses.
    if (index % 200 === 0) yield
    const fault = (text: string) => errors.push(`Row ${row.__sourceRow ?? index + 1}: ${text}.`)
    const values: Partial<Record<keyof ImportProduct, unknown>> = {}
    for (const { id, label, required, most, isNumber } of PRODUCT_IMPORT_FIELDS) {
      const text = cellText(row, mapping[id])
      if (!isNumber) {
        if (required && !text) fault(`${label} is empty`)
        if (text.length > most) fault(`${label} exceeds ${most} characters`)
        values[id] = text || null
        continue
      }
      const number = readSheetNumber(text)
      const isStock = id === 'initial_stock'
      values[id] = number
      // The range is negated so that NaN, which fails both comparisons, is a fault too. Stock may
      // go down to `-most`, the other numbers only to 0.
      if (!(number <= most && number >= (isStock ? -most : 0)))
        fault(
          `${label} must be a ${isStock ? 'valid' : 'non-negative'} number within the product field limit (selected ${mapping[id]})`,
        )
      else if (number < 0) {
        // Counted under either choice. A stock of -5 at cost 10 adds -50 to the cost total when
        // kept, and 0 when zeroed.
        review.negativeStockCount++
        if (negativeStock === 'zero') values[id] = 0
      }
    }
    const product = values as ImportProduct // it has every field, and none is sent while there are errors
    const code = product.item_code?.toLowerCase()
    // Case is ignored: "ab1" after "AB1" is a duplicate. Rows without a code never clash.
    if (code && codes.has(code)) fault(`duplicate item code ${product.item_code}`)
    codes.add(code)
    review.products.push(product)
    review.totals.quantity += orZero(product.initial_stock)
    review.totals.cost += orZero(product.initial_stock * product.average_cost)
    review.totals.sale += orZero(product.initial_stock * product.selling_price)
  }
  return review
}
