import { formatRupeesCompact } from '../../../../common/money'
import { stockOf } from '../../../../common/products/summary'
import { readNumber } from '../../../../common/text/numbers'
import { getApiDateTimeMs } from '../../../../common/time/time'
import type { Product } from '../../../data/products/product'
import { keyOf } from '../../../data/records/links'
import { serverIdOf } from '../../../storage/database/records'
import { append, combinedStockOf, duplicateKeyOf, normalizeGroupingText } from './clusters'

type Rows = readonly Product[]

/** One chip of a group: the rows of a variant, or those without a variant that have one price. */
export interface VariantOption {
  key: string
  label: string
  products: Rows
  /** Its rows are one article that was entered several times. */
  isDuplicate: boolean
}

const byLabel = new Intl.Collator('en', { sensitivity: 'base', numeric: true }).compare

export const tidyName = (text: unknown) =>
  String(text ?? '')
    .trim()
    .replace(/\s+/g, ' ')

export function isExactCodeMatch({ item_code, barcode }: Product, query: string): boolean {
  const code = normalizeGroupingText(query)
  return code !== '' && (code === normalizeGroupingText(item_code) || code === normalizeGroupingText(barcode))
}

export function isProductActive({ is_active, status }: Product): boolean {
  if (is_active == null) return normalizeGroupingText(status) !== 'inactive'
  return !['false', '0', 'f'].includes(String(is_active))
}

/** First the row that best stands for the others: active, best stocked, last changed, oldest. */
export function inRepresentativeOrder(rows: Rows): Product[] {
  return rows
    .map(row => ({
      row,
      active: Number(isProductActive(row)),
      stock: stockOf(row),
      changedAt: getApiDateTimeMs(row.updated_at) || 0,
      id: serverIdOf(row) || Number.MAX_SAFE_INTEGER,
    }))
    .sort((a, b) => b.active - a.active || b.stock - a.stock || b.changedAt - a.changedAt || a.id - b.id)
    .map(({ row }) => row)
}

function variantNameOf(rows: Rows): string {
  return tidyName(rows.find(row => tidyName(row.variant_name))?.variant_name)
}

/** All rows of a cluster as one. */
export function combinedOption(products: Rows): VariantOption {
  return { key: 'all', label: variantNameOf(products) || 'No variant', products, isDuplicate: true }
}

/** The named variants by their names, then the other rows by rising price, those without a price last. */
export function buildVariantOptions(rows: Rows): VariantOption[] {
  const variants = new Map<string, Product[]>()
  const prices = new Map<number | null, Product[]>()
  for (const row of rows) {
    if (tidyName(row.variant_name)) append(variants, duplicateKeyOf(row), row)
    else append(prices, readNumber(row.selling_price), row)
  }
  const named = [...variants]
    .map(([key, products]) => ({
      key,
      label: variantNameOf(products),
      products,
      isDuplicate: products.length > 1,
    }))
    .sort((a, b) => byLabel(a.label, b.label))
  const priced = [...prices]
    .sort(([a], [b]) => (a ?? Number.MAX_VALUE) - (b ?? Number.MAX_VALUE))
    .map(([price, products]) => ({
      key: `price:${price ?? 'missing'}`,
      label: price === null ? 'No price' : formatRupeesCompact(price),
      products,
      // That two rows both lack a price does not make them one article.
      isDuplicate:
        products.length > 1 && (price !== null || new Set(products.map(duplicateKeyOf)).size === 1),
    }))
  return [...named, ...priced]
}

/** The option of the row that was chosen, else of one whose code was searched for, else of the first row. */
export function findActiveOption(
  options: readonly VariantOption[],
  rows: Rows,
  query: string,
  chosen?: Product,
) {
  const holding = (row: Product | undefined) => row && options.find(({ products }) => products.includes(row))
  const matching = () => options.find(({ products }) => products.some(row => isExactCodeMatch(row, query)))
  return holding(chosen) ?? (query ? matching() : undefined) ?? holding(rows[0])
}

/** Weighted by what lies on the shelf; the plain mean when nothing does. Null when no row has the figure. */
function averageOf(rows: Rows, field: 'average_cost' | 'selling_price') {
  let [sum, count, weighted, weight] = [0, 0, 0, 0]
  for (const row of rows) {
    const value = readNumber(row[field])
    if (value === null) continue
    const stock = Math.max(stockOf(row), 0)
    sum += value
    count++
    weighted += value * stock
    weight += stock
  }
  if (weight > 0) return { value: weighted / weight, isWeighted: true }
  return { value: count > 0 ? sum / count : null, isWeighted: false }
}

/** Not kept with the option: a sale changes the stock within its rows. */
export function totalsOf(rows: Rows) {
  const [price = null, ...others] = new Set(rows.map(row => readNumber(row.selling_price)))
  return {
    stock: combinedStockOf(rows),
    cost: averageOf(rows, 'average_cost'),
    averagePrice: averageOf(rows, 'selling_price').value,
    /** Only when all rows have this one. */
    sharedPrice: others.length === 0 ? price : null,
  }
}

export const inVariantOrder = (rows: Rows) =>
  [...rows].sort((a, b) => byLabel(a.variant_name ?? '', b.variant_name ?? ''))

function isLowStock(product: Product): boolean {
  const stock = readNumber(product.stock)
  return stock !== null && (stock <= 0 || stock < (readNumber(product.min_stock_level) ?? 0))
}

/** The rows that get a chip in a category, a supplier or a brand: its variants or, without any, one for each price. */
export function chipRowsOf(rows: Rows, isLowStockFirst: boolean): Product[] {
  const variants = inVariantOrder(rows.filter(row => row.variant_name))
  if (variants.length === 0) {
    const byPrice = new Map(rows.map(row => [readNumber(row.selling_price) ?? 0, row]))
    return [...byPrice].sort(([a], [b]) => b - a).map(([, row]) => row)
  }
  if (!isLowStockFirst) return variants
  return variants.sort((a, b) => Number(isLowStock(b)) - Number(isLowStock(a)) || stockOf(a) - stockOf(b))
}

export const findByKey = (rows: Rows, keys: ReadonlySet<string>) =>
  keys.size > 0 ? rows.find(row => keys.has(keyOf(row))) : undefined
