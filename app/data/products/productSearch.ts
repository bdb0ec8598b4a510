import { mapInSlices } from '../../storage/database/pacing'
import type { Product } from './product'

const MOST_REMEMBERED = 14

/** All without blanks, so that "AB 12" and "ab12" find each other. */
interface SearchText {
  barcode: string
  itemCode: string
  /** Everything by which a product is found, in one text: one comparison instead of seven. */
  all: string
}

interface SearchedList {
  texts: SearchText[]
  results: Map<string, readonly Product[]>
}

export interface SearchLimits {
  maxResults?: number
  maxScan?: number
}

const plain = (value: unknown) =>
  String(value ?? '')
    .toLowerCase()
    .replace(/\s+/g, '')

// Both live as long as the product or the list that they describe.
const searchTexts = new WeakMap<Product, SearchText>()
const searchedLists = new WeakMap<readonly Product[], SearchedList>()

function searchTextOf(product: Product): SearchText {
  const known = searchTexts.get(product)
  if (known) return known
  const [barcode, itemCode] = [plain(product.barcode), plain(product.item_code)]
  const words = [product.product_name, product.variant_name, product.selling_price]
  const others = [...words, product.average_cost ?? product.cost_price, product.id ?? product.server_id]
  const text = { barcode, itemCode, all: [barcode, itemCode, ...others.map(plain)].join('\n') }
  searchTexts.set(product, text)
  return text
}

function searchedList(products: readonly Product[]): SearchedList {
  const known = searchedLists.get(products)
  if (known) return known
  const list = { texts: products.map(searchTextOf), results: new Map() }
  searchedLists.set(products, list)
  return list
}

/** Does in slices what the first search of a long list would do at once, while somebody is typing. */
export async function prepareSearch(products: readonly Product[]): Promise<void> {
  if (searchedLists.has(products)) return
  searchedLists.set(products, { texts: await mapInSlices(products, searchTextOf), results: new Map() })
}

/**
 * The products whose codes, names, prices or id contain the typed text, whether or not its blanks are typed. An exact
 * barcode comes first, then an exact item code, then the others in list order.
 */
export function filterProductsBySearchQuery(
  products: readonly Product[],
  typed: string,
  { maxResults = Number.POSITIVE_INFINITY, maxScan = Number.POSITIVE_INFINITY }: SearchLimits = {},
): readonly Product[] {
  const query = plain(typed)
  if (!query) return products
  const { texts, results } = searchedList(products)
  const key = `${query}\n${maxResults}\n${maxScan}`
  const known = results.get(key)
  if (known) return known

  const groups: [number[], number[], number[]] = [[], [], []]
  let found = 0
  for (const [row, text] of texts.entries()) {
    if (row >= maxScan || found >= maxResults) break
    if (!text.all.includes(query)) continue
    groups[text.barcode === query ? 0 : text.itemCode === query ? 1 : 2].push(row)
    found++
  }
  const result = groups.flat().map(row => products[row] as Product) // rows of this list
  results.set(key, result)
  const [oldest] = results.keys()
  if (results.size > MOST_REMEMBERED && oldest !== undefined) results.delete(oldest)
  return result
}
