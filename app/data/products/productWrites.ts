import { hasPendingStickers } from '../../../common/products/stickers'
import { newLocalId } from '../../../common/records/ids'
import { Refusal } from '../../../common/refusal'
import { readNumber } from '../../../common/text/numbers'
import { getCurrentUserContext, type UserContext } from '../../auth/scope'
import { commitLocalProductCreate, type ImportOperation } from '../../storage/commits/products'
import { serverIdOf } from '../../storage/database/records'
import { makePk, type TableRow } from '../../storage/database/schema'
import { type WriteTransaction, writeTogether } from '../../storage/database/writeTogether'
import { queueRecordEdit } from '../../storage/outbox/unsyncedEdits'
import type { Only } from '../records/saveRecords'
import { belongsToScope } from '../tillScope'
import { type Product, type ProductPatch, productIds, toProduct } from './product'
import { deleteProduct } from './productDeletion'
import { findProductRow } from './productLookups'

export interface NewProduct extends ProductPatch {
  supplier_id?: number | null
  supplier_bill_id?: string | null
  supplier_bill_numeric_id?: number | null
  /** A bill that the server does not know yet. */
  supplier_bill_local_id?: string | null
  /** Of an import that was paid in another currency. */
  foreign_cost?: number
  currency_rate?: number
  import_operation?: ImportOperation
}

/** The product's first goods. The server makes the same movement from `initial_stock`, so this one is not sent. */
export function openingMovement(product: TableRow & NewProduct): TableRow | null {
  const quantity = Number(product.initial_stock)
  if (!(quantity > 0)) return null
  const localId = newLocalId()
  const { local_id, business_id, branch_id, created_by, created_at } = product
  return {
    pk: makePk('stock_movement', null, localId),
    local_id: localId,
    server_id: null,
    entity: 'stock_movement',
    table: 'stock_movements',
    business_id,
    branch_id,
    product_id: local_id,
    item_code: product.item_code ?? '',
    movement_type: 'in',
    quantity,
    cost: Number(product.average_cost || product.cost_price) || 0,
    stock_before: 0,
    stock_after: quantity,
    supplier_id: product.supplier_id ?? null,
    ...(Boolean(product.supplier_local_id) && { supplier_local_id: product.supplier_local_id }),
    bill_id: product.supplier_bill_numeric_id ?? null,
    supplier_bill_local_id: product.supplier_bill_local_id ?? null,
    notes: `Initial stock entry${product.supplier_bill_id ? ` - Bill: ${product.supplier_bill_id}` : ''}`,
    created_by,
    created_at,
    updated_at: created_at,
    _local_created: true,
    _initial_from_product_create: true,
  }
}

/** The record of a product made on this device, and what the server is told of it. */
export function newProductRecord(given: NewProduct, context: UserContext, localId: string, now: string) {
  const { import_operation, ...fields } = given
  const stock = readNumber(given.initial_stock ?? given.stock) ?? 0
  const { business_id, branch_id, user_id } = context
  const data = {
    barcode_sticker_status: 'printed',
    barcode_sticker_count: 0,
    ...fields,
    initial_stock: stock,
    stock,
    local_id: localId,
    business_id,
    branch_id,
    created_by: user_id,
  }
  const product: TableRow & NewProduct = {
    ...data,
    ...(import_operation && { import_operation }),
    pk: makePk('product', null, localId),
    entity: 'product',
    table: 'products',
    id: null,
    server_id: null,
    created_at: now,
    updated_at: now,
    _local_created: true,
  }
  return { product, data }
}

/** Stores a product with its opening stock. An import that repeats a step finds its product there already. */
export async function createProduct(given: NewProduct, context: UserContext): Promise<Product> {
  const local_id = given.import_operation?.id || newLocalId()
  const { product, data } = newProductRecord(given, context, local_id, new Date().toISOString())
  const change = { entity: 'product', action: 'create', entity_id: null, local_id, data } as const
  await commitLocalProductCreate(product, openingMovement(product), change)
  return toProduct(product)
}

const PRODUCT = ['product', 'products'] as const

/** As a function they are worked out from the record as it is stored at that moment. */
type Changes = ProductPatch | ((stored: Product) => ProductPatch)
type Known<Given> = Only<Given, Product> | ((stored: Product) => Only<Given, Product>)

/** Edits a product by any of its ids, also one that the server does not know yet. */
export function updateLocalProduct<Given extends ProductPatch>(
  id: unknown,
  changes: Known<Given>,
): Promise<Product> {
  return editProducts(edit => edit(id, changes))
}

/** The same edit of several products: all or none. */
export function updateLocalProducts<Given extends ProductPatch>(
  ids: readonly unknown[],
  changes: Known<Given>,
): Promise<Product[]> {
  return editProducts(edit => Promise.all(ids.map(id => edit(id, changes))))
}

async function editProducts<Result>(
  work: (edit: (id: unknown, changes: Changes) => Promise<Product>) => Promise<Result>,
): Promise<Result> {
  const context = await getCurrentUserContext()
  const now = new Date().toISOString()
  return writeTogether(
    ['products', 'stock_movements', 'outbox'],
    tx =>
      work(async (id, given) => {
        const stored = await findProductRow(id, tx)
        if (!stored || !belongsToScope(stored, context)) throw new Refusal('Product not found locally')
        const changes = typeof given === 'function' ? given(toProduct(stored)) : given
        return putProductEdit(tx, stored, changes, now)
      }),
    { durability: 'strict', failure: 'Product save aborted' },
  )
}

/** Within a transaction that has just read the product. */
export async function putProductEdit(
  tx: WriteTransaction,
  stored: TableRow,
  given: ProductPatch,
  now: string,
): Promise<Product> {
  // A batch edit has written the category's name on the product, and each sale is reported under it.
  const isMoved = 'category_id' in given && !('category_name' in given) && Boolean(stored.category_name)
  const changes = isMoved ? { ...given, category_name: null } : given
  const { pk, local_id, business_id, branch_id } = stored
  const kept = { pk, local_id, business_id, branch_id }
  const edited = { ...stored, ...changes, ...kept, updated_at: now, _local_updated_at: now }
  if (changes.deleted_at && !serverIdOf(stored)) {
    await deleteProduct(tx, stored, now)
  } else {
    tx.put('products', edited)
    await queueRecordEdit(tx, stored, { entities: PRODUCT, action: 'update', data: { ...changes } }, now)
  }
  return toProduct(edited)
}

/**
 * For stickers that somebody orders by hand. They are none that the last print has left: under its batch, to recall that
 * one would order its stickers once more.
 */
export async function persistProductStickerFields(
  product: ProductPatch | null | undefined,
  fields: ProductPatch,
): Promise<Product> {
  const [id] = productIds(product ?? {})
  return updateLocalProduct(id, stored => {
    const areNew = fields.barcode_sticker_status === 'pending' && !hasPendingStickers(stored)
    return { ...fields, ...(areNew && { barcode_sticker_batch: null }) }
  })
}
