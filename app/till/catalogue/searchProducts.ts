import { readNumber } from '../../../common/text/numbers'
import type { Product } from '../../data/products/product'
import { normalizeLookupKey, type ProductIndex, searchTextOf } from './productIndex'

const MOST_RESULTS = 50
const NONE: readonly Product[] = []

const texts = new WeakMap<readonly Product[], string[]>()

function textsOf(rows: readonly Product[]): string[] {
  const known = texts.get(rows)
  if (known) return known
  const prepared = rows.map(searchTextOf)
  texts.set(rows, prepared)
  return prepared
}

const { compare } = new Intl.Collator()

/** 0 is the best. */
function rank(product: Product, query: string): number {
  const barcode = normalizeLookupKey(product.barcode)
  const itemCode = normalizeLookupKey(product.item_code)
  if (barcode === query) return 0
  if (itemCode === query) return 1
  if (barcode.startsWith(query)) return 2
  return itemCode.startsWith(query) ? 3 : 4
}

/** "@" and "&" begin the names of customers and employees. */
export function searchProducts(index: ProductIndex, typed: string): readonly Product[] {
  const query = normalizeLookupKey(typed)
  if (!query || /^[@&]/.test(query)) return NONE
  const exact = [...(index.barcodes.get(query) ?? []), ...(index.itemCodes.get(query) ?? [])]
  const found = new Set(exact)
  for (const [row, text] of textsOf(index.rows).entries()) {
    if (found.size >= MOST_RESULTS) break
    const product = index.rows[row]
    if (product && text.includes(query)) found.add(product)
  }
  if (found.size === 0) return NONE
  return [...found]
    .map(product => ({
      product,
      rank: rank(product, query),
      name: String(product.product_name ?? '').toLowerCase(),
      hasStock: Number((readNumber(product.stock) ?? 0) > 0),
    }))
    .sort((a, b) => a.rank - b.rank || compare(a.name, b.name) || b.hasStock - a.hasStock)
    .slice(0, MOST_RESULTS)
    .map(({ product }) => product)
}
