import { mapInSlices, runInSlices } from '../../storage/database/pacing'
import type { Product } from './product'

const MOST_REMEMBERED = 14
const ROWS_BETWEEN_PAUSES = 2_048

/** All without blanks, so that "AB 12" and "ab12" find each other. */
interface SearchText {
  barcode: string
  itemCode: string
  /** Everything by which a product is found, in one text: one comparison instead of seven. */
  all: string
  cost: string
}

interface SearchedList {
  texts: SearchText[]
  results: Map<string, readonly Product[]>
}

interface SearchOptions {
  /** Off for whoever may not see costs: he could try figures until the product shows. */
  byCost?: boolean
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
  const all = [barcode, itemCode, ...words.map(plain), plain(product.id ?? product.server_id)].join('\n')
  const text = { barcode, itemCode, all, cost: plain(product.average_cost ?? product.cost_price) }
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

/**
 * The products whose codes, names, prices or id contain the typed text, whether or not its blanks are typed. An exact
 * barcode comes first, then an exact item code, then the others in list order.
 */
export function filterProductsBySearchQuery(
  products: readonly Product[],
  typed: string,
  options: SearchOptions = {},
): readonly Product[] {
  const steps = searchInSteps(products, plain(typed), options)
  for (let step = steps.next(); ; step = steps.next()) if (step.done) return step.value
}

/** The same while somebody is typing: the page answers his keys in between. */
export async function searchInSlices(
  products: readonly Product[],
  typed: string,
  options: SearchOptions = {},
) {
  if (!searchedLists.has(products))
    searchedLists.set(products, { texts: await mapInSlices(products, searchTextOf), results: new Map() })
  return runInSlices(searchInSteps(products, plain(typed), options))
}

function* searchInSteps(
  products: readonly Product[],
  query: string,
  { byCost = false }: SearchOptions,
): Generator<void, readonly Product[]> {
  if (!query) return products
  const { texts, results } = searchedList(products)
  const key = `${query}\n${byCost}`
  const known = results.get(key)
  if (known) return known

  const groups: [number[], number[], number[]] = [[], [], []]
  const mayBeCost = byCost && /^[\d.]+$/.test(query)
  for (const [row, text] of texts.entries()) {
    if (row % ROWS_BETWEEN_PAUSES === 0) yield
    if (!text.all.includes(query) && !(mayBeCost && text.cost.includes(query))) continue
    groups[text.barcode === query ? 0 : text.itemCode === query ? 1 : 2].push(row)
  }
  const result = groups.flat().map(row => products[row] as Product) // rows of this list
  results.set(key, result)
  const [oldest] = results.keys()
  if (results.size > MOST_REMEMBERED && oldest !== undefined) results.delete(oldest)
  return result
}
