import { readNumber } from '../../../../common/text/numbers'
import type { Product } from '../../../data/products/product'
import { serverIdOf } from '../../../storage/database/records'
import { isFavoriteProduct } from '../productMarks'
import { createdAtMs } from './filterProducts'
import type { ProductsViewFilters } from './filters'

/** When goods of a product last came in, in milliseconds, under any of its ids. */
export type StockInDates = Readonly<Record<string, number>>

type Sorting = Pick<ProductsViewFilters, 'sortBy' | 'sortDirection' | 'sortByPrice' | 'sortByCost'>

/** Compares two places of the list. Its values are read once, not in each of a million comparisons. */
type Order = (a: number, b: number) => number

export const collator = new Intl.Collator()

export function newestMs(product: Product, dates: StockInDates): number {
  const stockIn = Math.max(dates[serverIdOf(product)] ?? 0, dates[product.local_id ?? ''] ?? 0)
  return stockIn || createdAtMs(product)
}

function rising(products: readonly Product[], read: (product: Product) => number): Order {
  const values = new Float64Array(products.map(read))
  return (a, b) => (values[a] ?? 0) - (values[b] ?? 0)
}

function alphabetical(products: readonly Product[], field: 'item_code' | 'product_name'): Order {
  const texts = products.map(product => String(product[field] ?? '').toLowerCase())
  return (a, b) => collator.compare(texts[a] ?? '', texts[b] ?? '')
}

const then =
  (first: Order, next: Order): Order =>
  (a, b) =>
    first(a, b) || next(a, b)

const reversed =
  (order: Order): Order =>
  (a, b) =>
    order(b, a)

/** Of one moment, as an import gives it to thousands, the one that the server numbered last comes first. */
function latestFirst(products: readonly Product[], time: (product: Product) => number): Order {
  const byNumber = rising(products, product => serverIdOf(product) || Number.MAX_SAFE_INTEGER)
  return reversed(then(rising(products, time), byNumber))
}

/** The whole catalogue in its order, favourites first. While searching, price and cost only settle ties. */
export function orderProducts(
  products: readonly Product[],
  { sortBy, sortDirection, sortByPrice, sortByCost }: Sorting,
  dates: StockInDates,
  isSearching = false,
): Product[] {
  const directed = (order: Order) => (sortDirection === 'desc' ? reversed(order) : order)
  const byAmount = (field: 'selling_price' | 'average_cost') =>
    directed(rising(products, product => readNumber(product[field]) ?? 0))
  const byCreation = () => latestFirst(products, createdAtMs)
  const byNewest = () => latestFirst(products, product => newestMs(product, dates))
  const main = {
    item_code: () => then(directed(alphabetical(products, 'item_code')), byCreation()),
    newest: () => directed(byNewest()),
    none: () => alphabetical(products, 'product_name'),
  }[sortBy]
  const amounts = ([sortByPrice && 'selling_price', sortByCost && 'average_cost'] as const).filter(
    field => field !== false,
  )
  const order =
    amounts[0] && !isSearching
      ? then(byAmount(amounts[0]), byCreation())
      : amounts.map(byAmount).reduceRight(then, main())

  const [favorites, others]: [number[], number[]] = [[], []]
  for (const [place, product] of products.entries())
    (isFavoriteProduct(product) ? favorites : others).push(place)
  favorites.sort(sortBy === 'newest' && amounts.length > 0 ? byNewest() : order)
  return favorites.concat(others.sort(order)).map(place => products[place] as Product) // places of this list
}

/** A search puts exact codes first; favourites stand even before those. */
export function favoritesFirst(products: readonly Product[]): readonly Product[] {
  const favorites = products.filter(isFavoriteProduct)
  return favorites.length > 0 ? favorites.concat(products.filter(one => !isFavoriteProduct(one))) : products
}
