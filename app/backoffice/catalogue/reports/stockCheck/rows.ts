/*
 * Turns products into the plain rows of a stock check sheet and sorts them. Texts and numbers are
 * settled once in each row, with something to stand in for a missing name, supplier or price, so
 * that sorting works on finished values.
 */
import { stockOf, unitCostOf } from '../../../../../common/products/summary'
import { firstText } from '../../../../../common/text/cleanText'
import { readNumber } from '../../../../../common/text/numbers'
import type { Product } from '../../../../data/products/product'
import { NO_SUPPLIER, supplierKeyOf } from '../../../../data/suppliers/supplierKey'
import type { StockCheckPdfSettings } from './settings'

/**
 * Follows what toRow returns. A new way of sorting needs a field of the same name here, or a
 * translation in buildStockCheckRows.
 */
export type StockCheckRow = ReturnType<typeof toRow>

function toRow(product: Product, supplierById: ReadonlyMap<string, string>) {
  const name = firstText(product.product_name) || 'Untitled'
  const variant = firstText(product.variant_name)
  const key = supplierKeyOf(product)
  const unnamed = key === NO_SUPPLIER ? 'No supplier' : `Supplier #${key}`
  // With a stock of 4, a cost of 50 and a price of 80 the row gets 200, 320 and a profit of 120. A
  // missing price counts as 0, which makes the profit of stocked goods with a cost negative.
  const [stock, cost, price] = [stockOf(product), unitCostOf(product), readNumber(product.selling_price) ?? 0]
  return {
    code: firstText(product.item_code),
    name: variant && variant.toLowerCase() !== name.toLowerCase() ? `${name} — ${variant}` : name,
    barcode: firstText(product.barcode, product.barcode_number),
    supplier: firstText(supplierById.get(key), product.supplier_name, unnamed),
    stock,
    cost,
    price,
    stockValue: stock * cost,
    saleValue: stock * price,
    profit: stock * (price - cost),
  }
}

/**
 * Digits are compared as numbers, so A9 comes before A12, and case makes no difference.
 */
const { compare } = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' })

/** In the chosen order; among equals by item code, always upwards. */
export function buildStockCheckRows(
  products: readonly Product[],
  supplierById: ReadonlyMap<string, string>,
  { sortBy, sortDir }: Pick<StockCheckPdfSettings, 'sortBy' | 'sortDir'>,
): StockCheckRow[] {
  const field = sortBy === 'item_code' ? 'code' : sortBy === 'stock_value' ? 'stockValue' : sortBy
  // Both values come from the same field, so the type of the first tells that of the second.
  const order = (a: string | number, b: string | number) =>
    typeof a === 'number' ? a - Number(b) : compare(a, String(b))
  // Turns only the chosen order around. A tie stays zero under either factor and goes on to the
  // item codes.
  const factor = sortDir === 'desc' ? -1 : 1
  return products
    .map(product => toRow(product, supplierById))
    .sort((a, b) => factor * order(a[field], b[field]) || compare(a.code, b.code))
}
