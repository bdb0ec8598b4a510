/*
 * Holds the product list that shoppers scroll through, together with its filters and paging
 * position. A change of filters empties the list and asks for the first page, and further pages
 * are appended to what is there. One request counts at a time: a newer one aborts the one before
 * it, whose answer is then ignored.
 */
import { create } from 'zustand'
import type { ShopProduct, ShopProductsPage } from '../../../common/shop/catalogue'
import { shopRequest } from './shopRequest'

export const PAGE_SIZE = 60

interface Filters {
  /** As it was typed. */
  search: string
  /**
   * Null means every category. It is sent as category_id, apart from the collection below.
   */
  category: number | null
  collection: { type: 'all' | 'category' | 'brand' | 'tag'; value: string } | null
}

const NO_FILTERS: Filters = { search: '', category: null, collection: null }

export const useCatalogue = create(() => ({
  filters: NO_FILTERS,
  products: [] as ShopProduct[],
  total: 0,
  /** Where the next page begins. More than there are products, when a page repeated some. */
  requested: 0,
  isLoading: false,
  fault: '',
}))

export function showFirstPage({ products = [], total = products.length }: Partial<ShopProductsPage>): void {
  useCatalogue.setState({ products, total, requested: products.length })
}

/**
 * Belongs to the latest query, so that the next one can abort it.
 */
let running: AbortController | undefined

export async function queryShopProducts(skip: number): Promise<void> {
  running?.abort()
  running = new AbortController()
  const { signal } = running
  const { search, category, collection } = useCatalogue.getState().filters
  const query = new URLSearchParams({ limit: String(PAGE_SIZE), skip: String(skip) })
  if (category !== null) query.set('category_id', String(category))
  if (search.trim()) query.set('search', search.trim())
  // Only brands and tags are sent from the collection. A category travels as category_id, and
  // "all" needs no parameter.
  if (collection?.type === 'brand' || collection?.type === 'tag') query.set(collection.type, collection.value)

  useCatalogue.setState({ isLoading: true, fault: '' })
  const page = await shopRequest<Partial<ShopProductsPage>>(`/products?${query}`, undefined, {
    signal,
  }).catch(() => null)
  // An aborted request also ends up as null, so this check must come before the one for failure.
  // Otherwise a superseded query would show a fault while its successor is still loading.
  if (signal.aborted) return
  if (!page)
    return useCatalogue.setState({ isLoading: false, fault: 'Could not load products. Please try again.' })
  const { products = [], total = 0 } = page
  const earlier = skip > 0 ? useCatalogue.getState().products : []
  const known = new Set(earlier.map(product => product.id))
  // Products that moved between pages are not listed twice. If 60 are shown and the next 60 repeat
  // 2 of them, the list grows to 118 but requested becomes 120, which is the right place to go on
  // from.
  useCatalogue.setState({
    products: [...earlier, ...products.filter(product => !known.has(product.id))],
    requested: skip + products.length,
    total,
    isLoading: false,
  })
}

export function loadMoreProducts(): void {
  const { isLoading, fault, requested, total } = useCatalogue.getState()
  // After a fault nothing more is loaded from here, so scrolling does not repeat a failing
  // request. Any new query clears the fault.
  if (!isLoading && !fault && requested < total) void queryShopProducts(requested)
}

export function filterCatalogue(changes: Partial<Filters>): void {
  const before = useCatalogue.getState().filters
  const filters = { ...before, ...changes }
  // Comparing as text works because the spread keeps the order of the keys. Unchanged filters keep
  // the list and the scroll position.
  if (JSON.stringify(filters) === JSON.stringify(before)) return
  useCatalogue.setState({ filters, products: [] })
  scrollTo(0, 0)
  void queryShopProducts(0)
}

export const clearFilters = () => filterCatalogue(NO_FILTERS)

/**
 * The search is reset, so the collection is shown whole. For a category, "12" becomes 12, while an
 * empty or non-numeric value becomes null and does not filter.
 */
export function browse(type: NonNullable<Filters['collection']>['type'], value: string): void {
  // A collection may be set to "category" and name none.
  const category = (type === 'category' && Number(value)) || null
  filterCatalogue({ search: '', category, collection: { type, value } })
}
