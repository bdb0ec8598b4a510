/*
 * Finds products for a typed text and puts the likeliest first. Exact codes come from the maps of
 * the index, the rest from a pass over the prepared texts, and the result is then ranked, sorted
 * and cut to 50.
 */
import { readNumber } from '../../../common/text/numbers'
import type { Product } from '../../data/products/product'
import { normalizeLookupKey, type ProductIndex, searchTextOf } from './productIndex'

const MOST_RESULTS = 50
const NONE: readonly Product[] = []

/**
 * Belongs to one array of rows; a new array gets new texts, mostly from those kept per product.
 */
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
  // For "77", an item code 77 gets 1, a barcode 770 gets 3 and the name "Tea 77" gets 5.
  const barcode = normalizeLookupKey(product.barcode)
  const itemCode = normalizeLookupKey(product.item_code)
  if (barcode === query) return 0
  if (itemCode === query) return 1
  if (normalizeLookupKey(product.product_name) === query) return 2
  if (barcode.startsWith(query)) return 3
  return itemCode.startsWith(query) ? 4 : 5
}

/** "@" and "&" begin the names of customers and employees. */
export function searchProducts(index: ProductIndex, typed: string): readonly Product[] {
  const query = normalizeLookupKey(typed)
  if (!query || /^[@&]/.test(query)) return NONE
  // Taken before the pass, so that the limit cannot shut them out; the set drops a product found
  // twice.
  const exact = [...(index.barcodes.get(query) ?? []), ...(index.itemCodes.get(query) ?? [])]
  const found = new Set(exact)
  // Behind many that only contain the word may stand the one that is called so.
  const wholeName = `\n${query}\n`
  // The texts stand in the order of the rows, so a position leads back to its product.
  for (const [row, text] of textsOf(index.rows).entries()) {
    const product = index.rows[row]
    if (product && text.includes(found.size < MOST_RESULTS ? query : wholeName)) found.add(product)
  }
  if (found.size === 0) return NONE
  // There may be more than 50 by now, so the cut has to follow the sorting. Stock decides only
  // between equal names.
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
