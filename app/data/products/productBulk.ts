/*
 * Stores or deletes many products of a branch in one strict transaction over `products`,
 * `stock_movements` and `outbox`, so that the records and the changes queued for the server stand
 * or fall together. An import builds all its records before the transaction opens, then writes
 * products ahead of their movements. A deletion reads the products inside its transaction and
 * hands them to `deleteProduct` one after another. Each run uses a single time for all it writes.
 */
import { newLocalId } from '../../../common/records/ids'
import { Refusal } from '../../../common/refusal'
import { getCurrentUserContext, type UserContext } from '../../auth/scope'
import type { TableRow } from '../../storage/database/schema'
import { type WriteTransaction, writeTogether } from '../../storage/database/writeTogether'
import { queueChange } from '../../storage/outbox/queueChange'
import { deleteProduct } from './productDeletion'
import { type NewProduct, newProductRecord, openingMovement } from './productWrites'

/**
 * An id of 0 is refused like a missing one.
 */
async function requireBranch(): Promise<UserContext> {
  const context = await getCurrentUserContext()
  if (!context.business_id || !context.branch_id) throw new Refusal('No branch selected')
  return context
}

/** Stores many new products at once, all or none. Gives their number. */
export async function bulkImportProductsDirect(given: readonly NewProduct[]): Promise<number> {
  const context = await requireBranch()
  // Comes after the branch check, so an empty import without a branch is still refused.
  if (given.length === 0) return 0
  const now = new Date().toISOString()
  const made = given.map(fields => {
    // `stock` does not reach `newProductRecord`; the opening movement is made from the finished
    // product.
    const { stock, ...entry } = fields
    const { product, data } = newProductRecord(entry, context, newLocalId(), now)
    const movement = openingMovement(product)
    // The server knows by this note that it has the goods already, from the product's `initial_stock`.
    if (movement) movement.notes = 'Initial stock (Excel import)'
    return { product, data, movement }
  })
  // A product without an opening movement adds nothing here, so three products may give two
  // movements.
  const movements = made.flatMap(({ movement }) => movement ?? [])
  await writeTogether(
    ['products', 'stock_movements', 'outbox'],
    tx => {
      for (const { product, data } of made) {
        tx.put('products', product)
        const { local_id } = product
        queueChange(
          tx,
          product,
          { entity: 'product', action: 'create', entity_id: null, local_id, data },
          now,
        )
      }
      for (const movement of movements) {
        tx.put('stock_movements', movement)
        queueOpeningStock(tx, movement, now)
      }
    },
    { durability: 'strict', failure: 'Product save aborted' },
  )
  return made.length
}

/**
 * The queued note ends in the movement's local id, as in `Initial stock (Excel import)
 * [pos-ref:a]`, while the stored movement keeps the shorter note.
 */
function queueOpeningStock(tx: WriteTransaction, movement: TableRow, now: string): void {
  const { local_id, product_id, item_code } = movement
  const { movement_type, quantity, cost, stock_before, stock_after } = movement
  const data = {
    product_id,
    item_code,
    movement_type,
    quantity,
    cost,
    stock_before,
    stock_after,
    notes: `${movement.notes} [pos-ref:${local_id}]`,
  }
  queueChange(
    tx,
    movement,
    { entity: 'stock_movement', action: 'create', entity_id: null, local_id, data },
    now,
  )
}

/** Deletes every product of the branch with its stock movements, here and on the server. Gives their number. */
export async function clearProductsForBranch(): Promise<number> {
  const { business_id, branch_id } = await requireBranch()
  const now = new Date().toISOString()
  return writeTogether(
    ['products', 'stock_movements', 'outbox'],
    async tx => {
      const shop = [Number(business_id), Number(branch_id)]
      // Not filtered by `isActiveProduct`: products that are switched off are deleted and counted
      // too.
      const products = await tx.getAllByIndex('products', 'business_branch', shop)
      for (const product of products) await deleteProduct(tx, product, now)
      return products.length
    },
    { durability: 'strict', failure: 'Products could not be deleted' },
  )
}
