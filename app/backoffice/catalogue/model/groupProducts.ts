import type { Product } from '../../../data/products/product'
import { keyOf } from '../../../data/records/links'
import type { Groups } from '../catalogueState'
import { append } from '../groups/clusters'
import { isFavoriteProduct } from '../productMarks'
import type { ProductsViewFilters } from './filters'
import { type Names, resolveCategoryName, resolveSupplierName } from './names'
import { collator, newestMs, type StockInDates } from './orderProducts'

type Entry = readonly [key: string, products: readonly Product[]]

/** Stands in the key of a favourite that was taken out of its group. */
export const FAVORITE_PIN = '\0__fav__\0'

/** Every favourite as a group of its own, and what is left of the groups. */
function takeOutFavorites(groups: Groups): [pinned: Entry[], rest: Entry[]] {
  const [pinned, rest]: [Entry[], Entry[]] = [[], []]
  for (const [key, products] of groups) {
    const favorites = products.filter(isFavoriteProduct)
    for (const product of favorites) pinned.push([`${key}${FAVORITE_PIN}${keyOf(product)}`, [product]])
    const others = favorites.length > 0 ? products.filter(one => !isFavoriteProduct(one)) : products
    if (others.length > 0) rest.push([key, others])
  }
  return [pinned, rest]
}

export const splitFavoriteGroups = (groups: Groups): readonly Entry[] => takeOutFavorites(groups).flat()

/** An exact barcode counts most, then an exact item code. */
function matchPriority({ barcode, item_code }: Product, query: string): number {
  const isQuery = (code: unknown) =>
    String(code ?? '')
      .trim()
      .toLowerCase() === query
  return isQuery(barcode) ? 1 : isQuery(item_code) ? 2 : 3
}

const NAME_OF = {
  category: (product: Product, names: Names) => resolveCategoryName(product, names) || 'No Category',
  supplier: (product: Product, names: Names) => resolveSupplierName(product, names) || 'No Supplier',
  brand: (product: Product) => String(product.brand || 'No Brand'),
}

interface Grouping {
  field: keyof typeof NAME_OF
  sortBy: ProductsViewFilters['sortBy']
  query: string
  names: Names
  dates: StockInDates
}

/** Favourites first, each alone; then groups with an exact code; then by their newest product, or by name. */
export function groupProductsByField(listed: readonly Product[], grouping: Grouping): readonly Entry[] {
  const { field, sortBy, names, dates } = grouping
  const query = grouping.query.toLowerCase()
  const groups = new Map<string, Product[]>()
  for (const product of listed) append(groups, NAME_OF[field](product, names), product)

  const ranked = (entry: Entry) => {
    let [priority, newest] = [3, 0]
    for (const product of entry[1]) {
      if (query) priority = Math.min(priority, matchPriority(product, query))
      newest = Math.max(newest, newestMs(product, dates))
    }
    return { entry, priority, newest }
  }
  return takeOutFavorites(groups).flatMap(entries =>
    entries
      .map(ranked)
      .sort(
        (a, b) =>
          a.priority - b.priority ||
          (sortBy === 'newest' ? b.newest - a.newest : collator.compare(a.entry[0], b.entry[0])),
      )
      .map(({ entry }) => entry),
  )
}
