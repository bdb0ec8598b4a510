/*
 * Saves stock changes made by hand or by an import. `createStockAdjustment` resolves the bill,
 * then gives `record` a function instead of a finished request, because what `set` must move
 * depends on the stock found when saving. An ordinary change is planned and written in one
 * transaction, while one with an import operation id takes the path of `recordImport`, which first
 * looks whether the step was done before. Peers hear of new stickers only after the save.
 */
import { moveStock } from '../../../common/products/stock'
import { isServerId } from '../../../common/records/ids'
import { Refusal } from '../../../common/refusal'
import { getCurrentUserContext, type UserContext } from '../../auth/scope'
import { commitLocalImportedStock, type ImportOperation } from '../../storage/commits/products'
import { getMeta } from '../../storage/database/meta'
import { IMPORT_MARKS, type TableRow } from '../../storage/database/schema'
import { writeTogether } from '../../storage/database/writeTogether'
import { queueChange, relayPeerChangeNow } from '../../storage/outbox/queueChange'
import { type Product, toProduct } from '../products/product'
import { findProductRow } from '../products/productLookups'
import { resolveSupplierBillIdsForMovement } from '../suppliers/billReference'
import { belongsToScope } from '../tillScope'
import { findStockMovementByAnyId } from './findMovement'
import { type MovementRequest, type PlannedMovement, planMovement } from './planMovement'
import { canonicalStockRemoveCategory, DEFAULT_STOCK_REMOVE_CATEGORY } from './removalCategories'
import type { StockMovement } from './stockMovement'

/**
 * Who and where the caller believes to be working. All three fields are compared as text, so the
 * number 5 matches "5", but a field left out doesn't match one that is set.
 */
interface ExpectedScope {
  user_id?: unknown
  business_id?: unknown
  branch_id?: unknown
}

interface RecordedMovement extends StockMovement {
  stickers_added?: number
  /** Of a stock-in; goods that leave don't change it. */
  new_average_cost?: number
  updated_product: Product
}

export interface StockAdjustment
  extends Omit<MovementRequest, 'movement_type' | 'quantity' | 'bill_id' | 'supplier_bill_local_id'> {
  /** A bill's server id, stable key or local id. */
  bill_id?: number | string | null
  /**
   * With an id, the change is saved as a step of an import and under that id.
   */
  import_operation?: ImportOperation | null
  expectedScope?: ExpectedScope | null
}

export type StockAction = 'add' | 'add_free' | 'remove' | 'set'
export type AdjustedStock = RecordedMovement & { new_stock: number; new_avg_cost: number }

/**
 * Changes a product's stock by hand: movement, stock, average cost and the server's copy, all or nothing. `set` takes the
 * counted stock and records the difference.
 */
export async function createStockAdjustment(
  productId: number | string,
  action: StockAction,
  quantity: number | string,
  options: StockAdjustment = {},
): Promise<AdjustedStock> {
  // The reference may be any kind of bill id, so it is kept out of `given`; the request gets the
  // resolved pair instead.
  const { bill_id: billReference, import_operation, expectedScope, ...given } = options
  // Whatever goes wrong in the lookup becomes a refusal that keeps the cause. Nothing has been
  // written by then.
  const bill = await resolveSupplierBillIdsForMovement(billReference).catch(cause => {
    throw new Refusal('Invalid supplier bill', { cause })
  })
  // The order of the spreads matters: the split, category and return status from `movementFor`
  // replace those in `given`.
  const toRequest = (product: TableRow): MovementRequest => ({
    ...given,
    ...movementFor(action, Number(quantity), product, given),
    bill_id: bill.billId,
    supplier_bill_local_id: bill.supplierBillLocalId,
  })
  const recorded = await record(productId, toRequest, import_operation, expectedScope)
  const { new_average_cost, updated_product } = recorded
  // A removal brings no new average, so the product's stored one is reported, or 0 if it has none.
  return {
    ...recorded,
    new_stock: Number(updated_product.stock),
    new_avg_cost: new_average_cost ?? (Number(updated_product.average_cost) || 0),
  }
}

/**
 * Turns an action into direction, quantity and details. `product` must be the row that the plan is
 * made from, or the difference for `set` would be taken from an outdated stock.
 */
function movementFor(
  action: StockAction,
  quantity: number,
  product: TableRow,
  given: StockAdjustment,
): MovementRequest {
  const stock = Number(product.stock) || 0
  // With 10 in stock, `set` to 7 gives -3 and so an "out" of 3, and `set` to 12 gives an "in" of
  // 2. `remove` of 4 gives -4 whatever the stock is.
  const change = action === 'set' ? moveStock(quantity, -stock) : action === 'remove' ? -quantity : quantity
  if (!['add', 'add_free', 'remove', 'set'].includes(action)) {
    throw new Refusal('Invalid action. Must be "add", "add_free", "remove", or "set"')
  }
  // For `set` a quantity of 0 is a valid count as long as the stock differs from it. The other
  // actions need more than 0, which also turns away text that is no number.
  const isNoChange = action === 'set' ? !change : !(quantity > 0)
  if (isNoChange) throw new Refusal('No stock change needed')
  const status = given.stock_remove_return_status?.trim().toLowerCase()
  const isRemoval = action === 'remove'
  // The default steps in when no category is recognised, but only `remove` stores it: a difference
  // that `set` takes out carries none.
  const category = canonicalStockRemoveCategory(given.stock_remove_category) || DEFAULT_STOCK_REMOVE_CATEGORY
  // `add_free` names no paid pieces, so the plan counts 0 paid and gives the movement a cost of 0.
  return {
    movement_type: change > 0 ? 'in' : 'out',
    quantity: Math.abs(change),
    layer_split: action === 'add_free' ? { free_qty: quantity } : given.layer_split,
    stock_remove_category: isRemoval ? category : null,
    stock_remove_return_status: isRemoval && status && status !== 'none' ? status : null,
  }
}

async function record(
  productId: number | string,
  toRequest: (product: TableRow) => MovementRequest,
  operation: ImportOperation | null | undefined,
  expectedScope: ExpectedScope | null | undefined,
): Promise<RecordedMovement> {
  const context = await getCurrentUserContext()
  // Stands before the two paths part, so that it holds for imports and ordinary changes alike.
  requireExpectedWriteScope(context, expectedScope)
  if (operation?.id) return recordImport(productId, toRequest, operation, context)

  const planned = await writeTogether(
    ['products', 'stock_movements', 'stock_layers', 'outbox'],
    async tx => {
      // As it is stored now: whoever asks may have read the product before the last sale.
      const product = requireProduct(await findProductRow(productId, tx), context)
      // The stock is checked on the row read in this transaction, so two removals close together
      // can't both count on the same pieces.
      const plan = planMovement(product, toRequest(product), context)
      tx.put('products', plan.product)
      tx.put('stock_movements', plan.movement)
      for (const layer of plan.layers) tx.put('stock_layers', layer)
      queueChange(tx, plan.movement, plan.change, plan.movement.created_at)
      return plan
    },
    { durability: 'strict', failure: 'Stock save aborted' },
  )
  // Only after the transaction: a save that failed must not be announced to peers.
  return announced(planned)
}

/** An import repeats a step whose end it did not hear of: the goods came in only once. */
async function recordImport(
  productId: number | string,
  toRequest: (product: TableRow) => MovementRequest,
  operation: ImportOperation,
  context: UserContext,
): Promise<RecordedMovement> {
  // Once the server knows the movement, it lies under another key. The mark of the import stays.
  const isKnown = await getMeta(IMPORT_MARKS + operation.id, null, { strict: true })
  const stored = isKnown ? await findStockMovementByAnyId(operation.id) : null
  const product = requireProduct(await findProductRow(productId), context)
  // A repeated step gives back the stored movement with the product as it is now. It writes
  // nothing and announces no stickers again.
  if (stored) return { ...stored, updated_product: toProduct(product) }
  // The operation's id becomes the movement's local id, by which a repetition finds it.
  const planned = planMovement(product, toRequest(product), context, operation.id)
  const { movement, layers, change } = planned
  // The plan rests on a read made before the commit, so the commit is told which stock it started
  // from.
  const expectedStock = Number(movement.stock_before)
  await commitLocalImportedStock(planned.product, movement, change, operation, expectedStock, layers)
  // Another window may have been first, and something been sold since.
  return announced({ ...planned, product: (await findProductRow(productId)) ?? planned.product })
}

function requireExpectedWriteScope(context: UserContext, expected: ExpectedScope | null | undefined): void {
  const fields = ['user_id', 'business_id', 'branch_id'] as const
  if (expected && fields.some(field => String(expected[field]) !== String(context[field]))) {
    throw new Refusal('The selected business or branch changed. Reopen the import before saving.')
  }
}

/**
 * A deleted product, or one outside the user's scope, is refused in the same words as one that
 * doesn't exist.
 */
function requireProduct(product: TableRow | null, context: UserContext): TableRow {
  if (!product || product.deleted_at || !belongsToScope(product, context)) {
    throw new Refusal('Product not found')
  }
  return product
}

const STICKER_FIELDS = ['barcode_sticker_status', 'barcode_sticker_count', 'barcode_sticker_batch'] as const
const LABEL_FIELDS = [
  'product_name',
  'variant_name',
  'item_code',
  'barcode',
  'selling_price',
  'display_price',
]

function announced({ movement, product, stickersAdded }: PlannedMovement): RecordedMovement {
  const updated_product = toProduct(product)
  // A product without a server id is not announced, even when stickers were added.
  const id = [product.server_id, product.id].find(isServerId)
  if (stickersAdded > 0 && id) announceStickers(product, Number(id))
  const isIn = movement.movement_type === 'in'
  return {
    ...movement,
    stickers_added: stickersAdded,
    ...(isIn && { new_average_cost: Number(product.average_cost) }),
    updated_product,
  }
}

/** Whoever prints labels, here or at another till, sees at once that there are new ones to print. */
function announceStickers(product: TableRow, id: number): void {
  // A field that the product lacks goes out as null, so the message names every field of the list.
  const pick = (fields: readonly string[]) =>
    Object.fromEntries(fields.map(field => [field, product[field] ?? null]))
  const change = {
    entity: 'product',
    action: 'update',
    entity_id: id,
    local_id: product.local_id ?? null,
  } as const
  const { updated_at } = product
  const ids = { id, server_id: id }
  relayPeerChangeNow(product, {
    ...change,
    data: { ...ids, ...pick(LABEL_FIELDS), ...pick(STICKER_FIELDS), updated_at },
  })
}
