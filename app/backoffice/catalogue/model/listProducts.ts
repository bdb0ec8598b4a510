/*
 * Turns the catalogue and one question about it into the list and its groups. The products are put
 * in order first, then narrowed by the search, the filters and the low stock choice, and at last
 * grouped by a field, by twins or by name. The order is the one thing this code keeps between
 * calls, and it is found again only if the products come as the same array.
 */
import type { Product } from '../../../data/products/product'
import { searchInSlices } from '../../../data/products/productSearch'
import { yieldToMain } from '../../../storage/database/pacing'
import {
  buildDuplicateIndex,
  filterLowStockClusters,
  groupProductsByCluster,
  groupProductsByName,
} from '../groups/clusters'
import { type BillFacts, buildProductFilter } from './filterProducts'
import type { ProductsViewFilters } from './filters'
import { groupProductsByField, splitFavoriteGroups } from './groupProducts'
import type { Names } from './names'
import { favoritesFirst, orderProducts, type StockInDates } from './orderProducts'

export interface Question {
  products: readonly Product[]
  names: Names
  dates: StockInDates
  bills?: BillFacts
  filters: ProductsViewFilters
  query: string
  canViewCost?: boolean
}

let lastOrder: { of: unknown[]; products: readonly Product[] } | undefined

/**
 * Compares by identity and goes by the length of the first list, so both must be built with the
 * same places.
 */
export const areSame = (a: readonly unknown[], b: readonly unknown[]) => a.every((one, at) => one === b[at])

/** Sorting is the dearest step, so it comes first and is kept: searching and filtering leave the order as it is. */
function inOrder({ products, dates, filters, query }: Question): readonly Product[] {
  const { sortBy, sortDirection, sortByPrice, sortByCost } = filters
  // A search changes the order only when price or cost would lead it. Without those, typing a
  // query must not cause another sort.
  const isSearching = query !== '' && (sortByPrice || sortByCost)
  // The dates count only when sorting by newest; otherwise false takes their place and newly read
  // dates do not undo the order.
  const of = [
    products,
    sortBy,
    sortDirection,
    sortByPrice,
    sortByCost,
    isSearching,
    sortBy === 'newest' && dates,
  ]
  if (!lastOrder || !areSame(of, lastOrder.of))
    lastOrder = { of, products: orderProducts(products, filters, dates, isSearching) }
  return lastOrder.products
}

/** From the catalogue to the groups of the list. Between its steps the page answers keys. */
export async function listProducts(question: Question) {
  const { products, names, dates, filters, query } = question
  const { groupBy, sortBy, sortLowStock } = filters
  let listed = inOrder(question)
  if (query) {
    listed = await searchInSlices(listed, query, { byCost: question.canViewCost })
    await yieldToMain()
    listed = favoritesFirst(listed)
  }
  await yieldToMain()
  const accept = buildProductFilter(filters, question.bills)
  if (accept) listed = listed.filter(accept)
  if (sortLowStock)
    listed = filterLowStockClusters(listed, await buildDuplicateIndex(products), filters.lowStockThreshold)

  if (groupBy !== 'none' && groupBy !== 'name')
    return { listed, groups: groupProductsByField(listed, { field: groupBy, sortBy, query, names, dates }) }
  // The index is of the whole catalogue, so that a row found by the search can bring twins that
  // the query missed. The filter goes along to hold back twins it refuses: "green" gives 1 and 2,
  // but with a stock of at least 4 only 2.
  const index = await buildDuplicateIndex(products)
  const groups =
    groupBy === 'none'
      ? await groupProductsByCluster(listed, index, accept)
      : splitFavoriteGroups(await groupProductsByName(listed, index, accept))
  return { listed, groups }
}
