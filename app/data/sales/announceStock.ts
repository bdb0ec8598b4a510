/*
 * Patches the product cache with the changed rows first and only then emits dataUpdated with their
 * ids; an empty list does neither.
 */
import { emitAppEvent } from '../../foundation/events'
import type { TableRow } from '../../storage/database/schema'
import { patchCachedProducts } from '../products/productCache'

/** A bill has changed the stock of these products. */
export function announceStock(products: readonly TableRow[]): void {
  if (products.length === 0) return
  patchCachedProducts([...products])
  // A row without a server id falls back to its id, local id or pk.
  const product_ids = products.map(
    product => product.server_id ?? product.id ?? product.local_id ?? product.pk,
  )
  emitAppEvent('dataUpdated', {
    entity: 'products',
    action: 'update',
    source: 'local',
    data: { product_ids },
  })
}
