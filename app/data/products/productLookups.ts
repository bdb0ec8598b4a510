import { isServerId } from '../../../common/records/ids'
import { getCurrentUserContext } from '../../auth/scope'
import { makePk, type TableRow } from '../../storage/database/schema'
import type { WriteTransaction } from '../../storage/database/writeTogether'
import { getAllByIndex, getAllByIndexBatch, getById } from '../../storage/reads/queries'
import { belongsToScope } from '../tillScope'
import { isActiveProduct, type Product, toProduct } from './product'

const READS_AT_ONCE = 64

type Source = Pick<WriteTransaction, 'get' | 'getAllByIndex'>
const database: Source = { get: getById, getAllByIndex }

/** The stored record by its server id, its local id or its key; also from within a transaction that changes it. */
export async function findProductRow(id: unknown, source: Source = database): Promise<TableRow | null> {
  const text = String(id ?? '').trim()
  if (!text) return null
  if (isServerId(text)) {
    const [synced] = await source.getAllByIndex('products', 'server_id', Number(text))
    if (synced) return synced
  }
  const keys = [makePk('product', text), makePk('product', null, text), ...(text.includes(':') ? [text] : [])]
  for (const key of keys) {
    const row = await source.get('products', key)
    if (row) return row
  }
  return (await source.getAllByIndex('products', 'local_id', text))[0] ?? null
}

/** Read in two transactions: one for each of thousands costs many times the reading. */
export async function findProductRows(ids: readonly unknown[]): Promise<(TableRow | null)[]> {
  const texts = ids.map(id => String(id ?? '').trim())
  const [synced, made] = await Promise.all([
    getAllByIndexBatch('products', 'server_id', texts.filter(isServerId).map(Number), { strict: true }),
    getAllByIndexBatch(
      'products',
      'local_id',
      texts.filter(id => !isServerId(id)),
      { strict: true },
    ),
  ])
  const found = new Map<string, TableRow>()
  for (const [row] of synced) if (row) found.set(String(row.server_id), row)
  for (const row of made.flat()) {
    const isOwnCopy = row.pk === makePk('product', null, row.local_id)
    if (row.local_id && (isOwnCopy || !found.has(row.local_id))) found.set(row.local_id, row)
  }
  return Promise.all(texts.map(id => found.get(id) ?? findProductRow(id)))
}

/** Products of the signed-in branch, inactive ones included, in the order of the ids. Fails when one can't be read. */
export async function readProductsByIds(ids: readonly unknown[]): Promise<(Product | null)[]> {
  const scope = await getCurrentUserContext()
  const products: (Product | null)[] = []
  for (let start = 0; start < ids.length; start += READS_AT_ONCE) {
    const rows = await findProductRows(ids.slice(start, start + READS_AT_ONCE))
    products.push(...rows.map(row => (row && belongsToScope(row, scope) ? toProduct(row) : null)))
  }
  return products
}

/** For display: a product that can't be read counts as not found. */
export async function getLocalProductById(
  id: unknown,
  { includeInactive = false } = {},
): Promise<Product | null> {
  const [product = null] = await readProductsByIds([id]).catch(() => [])
  return includeInactive || isActiveProduct(product) ? product : null
}

/** Straight from the index. A code of mixed case is found only as it is written. */
async function findByCode(field: 'barcode' | 'item_code', typed: unknown): Promise<Product[]> {
  const code = String(typed ?? '').trim()
  if (!code) return []
  const forms = [code, code.toLowerCase(), code.toUpperCase()]
  const [scope, found] = await Promise.all([
    getCurrentUserContext(),
    getAllByIndexBatch('products', field, forms, { strict: true }),
  ])
  return found
    .flat()
    .filter(row => belongsToScope(row, scope) && isActiveProduct(row))
    .map(toProduct)
}

export const findAllProductsByBarcode = (barcode: unknown) => findByCode('barcode', barcode)
export const findAllProductsByItemCode = (itemCode: unknown) => findByCode('item_code', itemCode)

/** Item codes are meant to be unique: of several products with one code none is taken by chance. */
export async function findProductByItemCode(itemCode: unknown): Promise<Product | null> {
  const found = await findAllProductsByItemCode(itemCode)
  return found.length === 1 ? (found[0] ?? null) : null
}

export async function findProductByBarcodeOrItemCode(code: unknown): Promise<Product[]> {
  try {
    const byBarcode = await findAllProductsByBarcode(code)
    return byBarcode.length > 0 ? byBarcode : await findAllProductsByItemCode(code)
  } catch {
    return []
  }
}

interface SoldLine {
  product_id?: unknown
  variant_name?: string | null
}

/** Lines of older sales lack the variant's name; their products know it. */
export async function enrichSaleItemsWithVariantNames<Line extends SoldLine>(
  lines: readonly Line[],
): Promise<readonly Line[]> {
  const nameless = lines.filter(line => !line.variant_name && line.product_id)
  const ids = [...new Set(nameless.map(line => String(line.product_id)))]
  if (ids.length === 0) return lines
  const products = await readProductsByIds(ids).catch(() => [])
  const names = new Map(
    ids.map((id, index) => {
      const product = products[index]
      return [id, isActiveProduct(product) ? product?.variant_name?.trim() : '']
    }),
  )
  if (![...names.values()].some(Boolean)) return lines
  return lines.map(line => {
    const variant_name = line.variant_name ? '' : names.get(String(line.product_id))
    return variant_name ? { ...line, variant_name } : line
  })
}
