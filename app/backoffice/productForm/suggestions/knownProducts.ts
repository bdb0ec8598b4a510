/*
 * Keeps one suggestion index beside the cached product list and hands out both together. A change
 * that names its replaced rows patches the index; any other drops it, and the next read builds it
 * anew.
 */
import type { Product } from '../../../data/products/product'
import { getCachedProducts, onProductsChange } from '../../../data/products/productCache'
import { mapInSlices } from '../../../storage/database/pacing'
import { SuggestionIndex } from './suggestionIndex'

export interface KnownProducts {
  products: readonly Product[]
  index: SuggestionIndex
}

// Built once for the shared list and then patched with it: built anew for each saved product, it would stall the next.
let built: { products: readonly Product[]; index: Promise<SuggestionIndex> } | null = null

onProductsChange(({ rows, replacements }) => {
  if (!built || !replacements) built = null
  else if (replacements.length > 0) {
    // Chained to the promise, so a change that comes during the build is applied after it.
    const patched = built.index.then(index => {
      for (const { previous, next } of replacements) {
        if (previous) index.remove(previous)
        if (next) index.add(next)
      }
      return index
    })
    built = { products: rows, index: patched }
  }
})

async function buildIndex(products: readonly Product[]): Promise<SuggestionIndex> {
  const index = new SuggestionIndex()
  // Backwards, because a tally lists first what was counted last: the list's first product leads.
  await mapInSlices(products.toReversed(), product => index.add(product))
  return index
}

export async function readKnownProducts(): Promise<KnownProducts> {
  const products = await getCachedProducts()
  // The promise is stored before it is awaited, so callers that overlap share one build.
  if (built?.products !== products) built = { products, index: buildIndex(products) }
  return { products, index: await built.index }
}
