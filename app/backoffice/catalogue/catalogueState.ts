import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { stockOf } from '../../../common/products/summary'
import type { Product } from '../../data/products/product'
import type { GroupBy } from './model/filters'
import { type Names, NO_NAMES } from './model/names'

/** The products of each card or group under its key, in the order in which they are shown. */
export type Groups = ReadonlyMap<string, readonly Product[]>

/** What the products page knows of the branch. Only `model/` writes here. */
interface CatalogueState {
  /** The till's own list, no copy. Null until it has been read. */
  products: readonly Product[] | null
  /** A sale changes the stock within the product, not its object. This count tells that it happened. */
  stockChanges: number
  names: Names
  /** The products that pass search and filters, in their order. Null until there is a first answer. */
  listed: readonly Product[] | null
  /** What the totals are of: all products, or those of the chosen categories, suppliers or brands. */
  summed: readonly Product[] | null
  /** The search text and the grouping that `listed` and `visibleGroups` answer. */
  query: string
  groupBy: GroupBy
  visibleGroups: Groups
  hasMore: boolean
  error: string | null
  /** The business has an online shop, and each card a switch for it. */
  shopfrontEnabled: boolean
}

export const catalogueState = createStore<CatalogueState>(() => ({
  products: null,
  stockChanges: 0,
  names: NO_NAMES,
  listed: null,
  summed: null,
  query: '',
  groupBy: 'none',
  visibleGroups: new Map(),
  hasMore: false,
  error: null,
  shopfrontEnabled: false,
}))

export const useCatalogue = <Value>(select: (state: CatalogueState) => Value) =>
  useStore(catalogueState, select)

/** Draws a card again when its own stock changes, and no other. */
export const useStockOf = (product: Product) => useCatalogue(() => stockOf(product))
