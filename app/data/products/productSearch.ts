import type { Product } from './product'

const MOST_REMEMBERED = 14

interface SearchText {
  barcode: string[]
  itemCode: string[]
  /** Everything by which a product is found, in one text: one comparison instead of eleven. */
  all: string
}

export interface SearchLimits {
  maxResults?: number
  maxScan?: number
}

const normal = (value: unknown) =>
  String(value ?? '')
    .toLowerCase()
    .replace(/\s+/g, ' ')
    .trim()
const compact = (text: string) => text.replaceAll(' ', '')

// Both live as long as the product or the list that they describe.
const searchTexts = new WeakMap<Product, SearchText>()
const rememberedResults = new WeakMap<readonly Product[], Map<string, readonly Product[]>>()

function searchTextOf(product: Product): SearchText {
  const known = searchTexts.get(product)
  if (known) return known
  const barcode = normal(product.barcode)
  const itemCode = normal(product.item_code)
  const words = [barcode, itemCode, normal(product.product_name), normal(product.variant_name)]
  const figures = [
    product.selling_price,
    product.average_cost ?? product.cost_price,
    product.id ?? product.server_id,
  ]
  const text = {
    barcode: [barcode, compact(barcode)],
    itemCode: [itemCode, compact(itemCode)],
    all: [...new Set([...words, ...words.map(compact), ...figures.map(normal)])].join('\n'),
  }
  searchTexts.set(product, text)
  return text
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
  const query = normal(typed)
  if (!query) return products
  const remembered = rememberedResults.get(products) ?? new Map<string, readonly Product[]>()
  rememberedResults.set(products, remembered)
  const key = `${query}\n${maxResults}\n${maxScan}`
  const known = remembered.get(key)
  if (known) return known

  const compactQuery = compact(query)
  const isExact = (forms: string[]) => forms.includes(query) || forms.includes(compactQuery)
  const groups: [Product[], Product[], Product[]] = [[], [], []]
  let found = 0
  for (let row = 0; row < products.length && row < maxScan && found < maxResults; row++) {
    const product = products[row] as Product // below the list's length
    const text = searchTextOf(product)
    if (!text.all.includes(query) && !text.all.includes(compactQuery)) continue
    groups[isExact(text.barcode) ? 0 : isExact(text.itemCode) ? 1 : 2].push(product)
    found++
  }
  const results = groups.flat()
  remembered.set(key, results)
  const [oldest] = remembered.keys()
  if (remembered.size > MOST_REMEMBERED && oldest !== undefined) remembered.delete(oldest)
  return results
}
