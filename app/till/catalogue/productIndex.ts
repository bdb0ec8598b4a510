/*
 * Builds and maintains the maps by which the till finds products without asking the database: by
 * id, by item code and by barcode, along with one lower-case text per product for searching. A new
 * list is indexed in steps that let other work in between, while single changes are made in place
 * in the index that is in use. Taking a product out goes by object identity, so it needs the very
 * object that was put in.
 */
import { plainText } from '../../../common/text/cleanText'
import type { Replacement } from '../../data/products/patchProducts'
import { type Product, productIds } from '../../data/products/product'
import { runInSlices } from '../../storage/database/pacing'

type ByCode = Map<string, Product[]>

export interface ProductIndex {
  rows: readonly Product[]
  byId: Map<string, Product>
  itemCodes: ByCode
  barcodes: ByCode
}

/**
 * A new object each time: the maps are changed in place, and the catalogue tells an unread index
 * by its identity.
 */
export const emptyIndex = (): ProductIndex => ({
  rows: [],
  byId: new Map(),
  itemCodes: new Map(),
  barcodes: new Map(),
})

/** Codes are the same in capital and small letters. */
export const normalizeLookupKey = (code: unknown) => plainText(code)

/**
 * Kept per object and never renewed, so a product with a changed name or code has to come as a new
 * object.
 */
const searchTexts = new WeakMap<Product, string>()

/** All by which a product is found, in one text: one comparison instead of four. */
export function searchTextOf(product: Product): string {
  const known = searchTexts.get(product)
  if (known !== undefined) return known
  const { item_code, barcode, product_name, variant_name } = product
  // The line breaks also mark where a name begins and ends: "77\nab1\nrice\n" contains "\nrice\n",
  // which a longer name would not.
  const text = [item_code, barcode, product_name, variant_name].join('\n').toLowerCase()
  searchTexts.set(product, text)
  return text
}

function addCode(codes: ByCode, code: unknown, product: Product): void {
  const key = normalizeLookupKey(code)
  // Without a code there is no entry, or an empty key would find all such products.
  if (!key) return
  const known = codes.get(key)
  if (known) known.push(product)
  else codes.set(key, [product])
}

function removeCode(codes: ByCode, code: unknown, product: Product): void {
  const key = normalizeLookupKey(code)
  const others = codes.get(key)?.filter(known => known !== product) ?? []
  if (others.length > 0) codes.set(key, others)
  else codes.delete(key)
}

function add(index: ProductIndex, product: Product): void {
  for (const id of productIds(product)) index.byId.set(id, product)
  addCode(index.itemCodes, product.item_code, product)
  addCode(index.barcodes, product.barcode, product)
  searchTextOf(product) // Now, or the first letter of a search would wait for all of them.
}

function remove(index: ProductIndex, product: Product): void {
  // An id that meanwhile leads to another product stays.
  for (const id of productIds(product)) if (index.byId.get(id) === product) index.byId.delete(id)
  removeCode(index.itemCodes, product.item_code, product)
  removeCode(index.barcodes, product.barcode, product)
}

/** Null when the list is no longer wanted. Keys and scans go on while it is built. */
export function buildIndex(rows: readonly Product[], isWanted: () => boolean): Promise<ProductIndex | null> {
  return runInSlices(buildInSteps(rows, isWanted))
}

const ROWS_IN_A_STEP = 256

function* buildInSteps(
  rows: readonly Product[],
  isWanted: () => boolean,
): Generator<void, ProductIndex | null> {
  const index = { ...emptyIndex(), rows }
  for (const [position, product] of rows.entries()) {
    // 600 rows pause before rows 256 and 512. Only during a pause can a newer list arrive, so that
    // is where it is asked.
    if (position > 0 && position % ROWS_IN_A_STEP === 0) {
      yield
      if (!isWanted()) return null
    }
    add(index, product)
  }
  return index
}

/**
 * A pair without `previous` is a new product, one without `next` is gone. A replaced product moves
 * to the end of those that share its code.
 */
export function replaceInIndex(
  index: ProductIndex,
  rows: readonly Product[],
  replacements: readonly Replacement[],
): void {
  for (const { previous, next } of replacements) {
    if (previous) remove(index, previous)
    if (next) add(index, next)
  }
  index.rows = rows
}
