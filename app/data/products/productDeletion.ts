import type { TableRow } from '../../storage/database/schema'
import type { WriteTransaction } from '../../storage/database/writeTogether'
import { queueRecordEdit } from '../../storage/outbox/unsyncedEdits'
import { productIds } from './product'

/**
 * Deletes a product with its stock movements. What the server does not know yet is taken back from the outbox: sent
 * later, it would bring the product back.
 */
export async function deleteProduct(tx: WriteTransaction, product: TableRow, now: string): Promise<void> {
  for (const movement of await readMovements(tx, productIds(product))) {
    tx.delete('stock_movements', movement.pk)
    await queueRecordEdit(tx, movement, { entities: ['stock_movement'], action: 'delete', data: {} }, now)
  }
  tx.delete('products', product.pk)
  await queueRecordEdit(tx, product, { entities: ['product', 'products'], action: 'delete', data: {} }, now)
}

/** A movement may name its product by any id, and a server id as number or as text. */
export async function readMovements(tx: WriteTransaction, ids: readonly string[]): Promise<TableRow[]> {
  const keys = ids.flatMap(id => (/^\d+$/.test(id) ? [id, Number(id)] : [id]))
  const found = await Promise.all(keys.map(key => tx.getAllByIndex('stock_movements', 'product_id', key)))
  return found.flat()
}
