import { readNumber } from '../../../common/text/numbers'
import { isActiveProduct, type Product, productIds } from './product'

/** The products of one branch, each to be found by any of its ids. */
export interface ProductList {
  rows: readonly Product[]
  byId: Map<string, Product>
}

/** A record that took another's place. One of the two is missing for a product that came or went. */
export interface Replacement {
  previous: Product | null
  next: Product | null
}

export interface PatchResult {
  /** A new list when products came, went or were replaced. A new stock changes the product itself. */
  rows: readonly Product[]
  stockOnly: boolean
  changedIds: string[]
  replacements: Replacement[]
}

/** What a sale changes. Screens with thousands of products must not be drawn again for it. */
const STOCK_FIELDS = new Set<keyof Product>([
  'stock',
  'updated_at',
  '_stock_updated_at',
  '_last_stock_movement_at',
  '_stock_snapshot_at',
])

export function addToIndex(byId: Map<string, Product>, product: Product): void {
  for (const id of productIds(product)) byId.set(id, product)
}

/** 5 and "5" are one value, whichever way a record came. */
function isSameValue(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true
  if (a == null || b == null) return a == null && b == null
  if (typeof a === 'number' || typeof b === 'number') {
    return readNumber(a) !== null && readNumber(a) === readNumber(b)
  }
  return typeof a === 'object' || typeof b === 'object'
    ? JSON.stringify(a) === JSON.stringify(b)
    : String(a) === String(b)
}

function changedFields<Row extends Product>(a: Row, b: Row): (keyof Row)[] {
  const changed: (keyof Row)[] = []
  const compare = (field: keyof Row) => {
    if (field !== '_newestMs' && !isSameValue(a[field], b[field])) changed.push(field)
  }
  for (const field in b) compare(field)
  for (const field in a) if (!(field in b)) compare(field)
  return changed
}

export function isSameProduct(a: Product, b: Product): boolean {
  return changedFields(a, b).length === 0
}

/** Brings products, as they are stored now, into the list. The others keep their objects: screens draw by that. */
export function patchProducts(list: ProductList, stored: readonly Product[]): PatchResult {
  const changedIds = new Set<string>()
  const replacements: Replacement[] = []
  const added: Product[] = []
  const successors = new Map<Product, Product | null>()
  const replace = (previous: Product | null, next: Product | null) => {
    if (previous) {
      successors.set(previous, next)
      for (const id of productIds(previous)) list.byId.delete(id)
    }
    if (next) addToIndex(list.byId, next)
    if (next && !previous) added.push(next)
    replacements.push({ previous, next })
    const id = productIds(previous ?? next ?? {})[0]
    if (id !== undefined) changedIds.add(id)
  }

  for (const fields of stored) {
    const ids = productIds(fields)
    const product = ids.map(id => list.byId.get(id)).find(found => found !== undefined)
    if (!isActiveProduct(fields)) {
      if (product) replace(product, null)
    } else if (!product) {
      if (ids.length > 0) replace(null, fields)
    } else {
      const changed = changedFields(product, fields)
      if (changed.some(field => !STOCK_FIELDS.has(field))) {
        replace(product, fields)
      } else if (changed.length > 0) {
        const take = <Name extends keyof Product>(field: Name) => {
          product[field] = fields[field]
        }
        changed.forEach(take)
        if (changed.includes('stock')) changedIds.add(productIds(product)[0] ?? '')
      }
    }
  }

  const latest = (row: Product): Product[] => {
    let now: Product | null = row
    while (now && successors.has(now)) now = successors.get(now) ?? null
    return now ? [now] : []
  }
  const stockOnly = replacements.length === 0
  if (!stockOnly) list.rows = [...added, ...list.rows].flatMap(latest)
  return { rows: list.rows, stockOnly, changedIds: [...changedIds], replacements }
}
