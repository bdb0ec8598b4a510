import { stockOf } from '../../../../common/products/summary'
import type { Product } from '../../../data/products/product'
import { keyOf } from '../../../data/records/links'
import { runInSlices } from '../../../storage/database/pacing'

// A catalogue holds several rows for what a shopkeeper sees as one product: entered twice, received again under a new
// row, or variants that share a barcode. Such rows form a cluster. All lists here are those of one branch.

type Rows = readonly Product[]

/** For each row that has company, the rows of its cluster in the order of the catalogue. */
type DuplicateIndex = ReadonlyMap<Product, Rows>

const ROWS_BETWEEN_PAUSES = 256

export const normalizeGroupingText = (value: unknown) =>
  String(value ?? '')
    .trim()
    .toLowerCase()
    .replace(/\s+/g, ' ')

const barcodeOf = (product: Product) => String(product.barcode ?? '').trim()

const nameKeys = new WeakMap<Product, string>()

/** Rows without a name have nothing in common. */
function nameKeyOf(product: Product): string {
  let key = nameKeys.get(product)
  if (key === undefined) {
    key = normalizeGroupingText(product.product_name) || `\0${keyOf(product)}`
    nameKeys.set(product, key)
  }
  return key
}

/** Rows of one name that agree in this are the same article. */
export function duplicateKeyOf(product: Product): string {
  const variant = normalizeGroupingText(product.variant_name)
  if (variant) return `variant:${variant}`
  return barcodeOf(product) ? `barcode:${barcodeOf(product)}` : `row:${keyOf(product)}`
}

export function append<Key>(groups: Map<Key, Product[]>, key: Key, product: Product): void {
  const group = groups.get(key)
  if (group) group.push(product)
  else groups.set(key, [product])
}

/** A variant and a barcode that stand on one row belong together, and so does whatever either is joined with. */
function* clustersOfName(rows: Rows): Generator<void, Iterable<Rows>> {
  const parents = new Map<string, string>()
  function rootOf(key: string): string {
    const passed: string[] = []
    let root = key
    for (let parent = parents.get(root); parent; parent = parents.get(root)) {
      passed.push(root)
      root = parent
    }
    for (const one of passed) parents.set(one, root)
    return root
  }
  const keys: string[] = []
  for (const row of rows) {
    const key = duplicateKeyOf(row)
    const own = rootOf(key)
    const shared = barcodeOf(row) ? rootOf(`barcode:${barcodeOf(row)}`) : own
    if (shared !== own) parents.set(shared, own)
    if (keys.push(key) % ROWS_BETWEEN_PAUSES === 0) yield
  }
  const clusters = new Map<string, Product[]>()
  for (const [at, row] of rows.entries()) append(clusters, rootOf(keys[at] ?? ''), row)
  return clusters.values()
}

function* indexInSteps(products: Rows): Generator<void, DuplicateIndex> {
  const byName = new Map<string, Product[]>()
  let handled = 0
  for (const product of products) {
    append(byName, nameKeyOf(product), product)
    if (++handled % ROWS_BETWEEN_PAUSES === 0) yield
  }
  const index = new Map<Product, Rows>()
  for (const rows of byName.values()) {
    if (rows.length === 1) continue
    for (const cluster of yield* clustersOfName(rows)) {
      if (cluster.length > 1) for (const row of cluster) index.set(row, cluster)
    }
    yield
  }
  return index
}

const indexes = new WeakMap<Rows, Promise<DuplicateIndex>>()

/** Built once for each catalogue, in slices between which the page answers keys. */
export function buildDuplicateIndex(catalogue: Rows): Promise<DuplicateIndex> {
  const index = indexes.get(catalogue) ?? runInSlices(indexInSteps(catalogue))
  indexes.set(catalogue, index)
  return index
}

type Accept = ((product: Product) => boolean) | null

function* groupInSteps(
  groupKeyOf: (first: Product) => string,
  listed: Rows,
  index: DuplicateIndex,
  accept: Accept,
) {
  const groups = new Map<string, Product[]>()
  const handled = new Set<Rows>()
  let walked = 0
  for (const product of listed) {
    if (++walked % ROWS_BETWEEN_PAUSES === 0) yield
    const cluster = index.get(product)
    if (!cluster) append(groups, groupKeyOf(product), product)
    else if (!handled.has(cluster)) {
      handled.add(cluster)
      const key = groupKeyOf(cluster[0] ?? product)
      for (const row of cluster) if (!accept || accept(row)) append(groups, key, row)
    }
  }
  return groups
}

/**
 * One group for each cluster, in the order of `listed`. A group also holds the rows that a search did not find, as far
 * as `accept` lets them in: their stock lies on the same shelf.
 */
export const groupProductsByCluster = (listed: Rows, index: DuplicateIndex, accept: Accept = null) =>
  runInSlices(groupInSteps(keyOf, listed, index, accept))

/** The same, with the clusters of one name in one group. */
export const groupProductsByName = (listed: Rows, index: DuplicateIndex, accept: Accept = null) =>
  runInSlices(groupInSteps(nameKeyOf, listed, index, accept))

/** Without the noise of binary fractions: 0.1 and 0.2 are not more than 0.3. */
export const combinedStockOf = (rows: Rows) =>
  Math.round(rows.reduce((sum, row) => sum + stockOf(row), 0) * 1e6) / 1e6

/** The listed products whose cluster has at most `threshold` in stock. */
export function filterLowStockClusters(listed: Rows, index: DuplicateIndex, threshold: number): Product[] {
  const stocks = new Map<Rows, number>()
  return listed.filter(product => {
    const cluster = index.get(product)
    if (!cluster) return stockOf(product) <= threshold
    const stock = stocks.get(cluster) ?? combinedStockOf(cluster)
    stocks.set(cluster, stock)
    return stock <= threshold
  })
}

/** The leading groups that hold `limit` products. A huge group counts as `perGroupCap`: it is one card. */
export function takeVisibleGroups(
  groups: Iterable<readonly [string, Rows]>,
  limit: number,
  perGroupCap: number,
) {
  const visible = new Map<string, Rows>()
  let count = 0
  for (const [key, rows] of groups) {
    if (count >= limit) break
    visible.set(key, rows)
    count += Math.min(rows.length, perGroupCap)
  }
  return visible
}
