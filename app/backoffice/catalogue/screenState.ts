import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import type { Product } from '../../data/products/product'
import { onProductsChange } from '../../data/products/productCache'
import { keyOf } from '../../data/records/links'
import { deviceSetting } from '../../foundation/deviceSetting'
import { onAppEvent } from '../../foundation/events'
import { getProductsPageSize, isLowEndDevice } from '../../foundation/performance'
import { cleanFilters, hasBound, type ProductsViewFilters } from './model/filters'

// What somebody has chosen on the products page. It outlives the page: the list is found as it was left.
// Products are named by `keyOf`, which stays when the server's id arrives.

const SHORTEST_SEARCH = 3
/** The second tap of a double tap on "Save" would land on the card beneath it. */
const AFTER_CLOSING_MS = 950

const defaultFilters = () => cleanFilters(undefined, isLowEndDevice())
const storedFilters = deviceSetting('productsViewFilters', stored => cleanFilters(stored, isLowEndDevice()))
const storedSearch = deviceSetting('productsViewSearchQuery', stored => toQuery(String(stored ?? '')))

function toQuery(typed: string): string {
  const text = typed.trim()
  return text.length >= SHORTEST_SEARCH ? text : ''
}

interface ScreenState {
  filters: ProductsViewFilters
  /** What stands in the search field. */
  typed: string
  /** What the list is searched for. */
  query: string
  /** How many products are drawn. */
  visibleCount: number
  selectionMode: boolean
  selected: ReadonlySet<string>
  /** The one product whose card is open. */
  expandedCard: string | null
  /** The product whose stock dialog is open. */
  stockProduct: Product | null
}

const nothingChosen = () => ({
  visibleCount: getProductsPageSize(),
  selectionMode: false,
  selected: new Set<string>(),
  expandedCard: null,
  stockProduct: null,
})

export const screenState = createStore<ScreenState>(() => ({
  ...nothingChosen(),
  filters: storedFilters.read(),
  typed: storedSearch.read(),
  query: storedSearch.read(),
}))
const { getState: get, setState: set } = screenState

export const useScreen = <Value>(select: (state: ScreenState) => Value) => useStore(screenState, select)

const forgetChoices = () => set(nothingChosen())
onAppEvent('scopeChanged', forgetChoices)

// What another device has deleted can neither be edited nor be found to be taken out of the selection.
onProductsChange(({ rows, stockOnly }) => {
  const { selected } = get()
  if (stockOnly || selected.size === 0) return
  const kept = rows.map(keyOf).filter(key => selected.has(key))
  if (kept.length < selected.size) set({ selected: new Set(kept) })
})

export function applyFilters(changes: Partial<ProductsViewFilters>): void {
  const filters = { ...get().filters, ...changes }
  storedFilters.write(filters)
  set({ filters, visibleCount: getProductsPageSize() })
}

export function resetFilters(): void {
  applyFilters(defaultFilters())
  endSelection()
}

/** Filters stay on the device. Those by cost would tell it to the next person, who is not even offered them. */
export function dropCostFilters(): void {
  const { sortByCost, costRange } = get().filters
  if (sortByCost || hasBound(costRange)) applyFilters({ sortByCost: false, costRange: {} })
}

/** A scanned code is searched for however short it is. */
export function search(typed: string, { isCode = false } = {}): void {
  const query = isCode ? typed.trim() : toQuery(typed)
  storedSearch.write(toQuery(typed))
  set(query === get().query ? { typed } : { typed, query, visibleCount: getProductsPageSize() })
}

export const showMore = () => set({ visibleCount: get().visibleCount + getProductsPageSize() })

export const endSelection = () => set({ selectionMode: false, selected: new Set() })

export const toggleSelectionMode = () => (get().selectionMode ? endSelection() : set({ selectionMode: true }))

/** Selects the products, or takes them out when all are selected already. */
export function toggleSelection(products: readonly Product[]): void {
  const selected = new Set(get().selected)
  const keys = products.map(keyOf)
  const isAll = keys.every(key => selected.has(key))
  for (const key of keys) selected[isAll ? 'delete' : 'add'](key)
  set({ selected })
}

let closedAt = Number.NEGATIVE_INFINITY

export function openStockModal(product: Product, { isScanned = false } = {}): void {
  const isSlip = !isScanned && performance.now() - closedAt < AFTER_CLOSING_MS
  if (!isSlip && !get().stockProduct) set({ stockProduct: product })
}

export function closeStockModal(): void {
  closedAt = performance.now()
  set({ stockProduct: null })
}
