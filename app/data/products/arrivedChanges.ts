import { isRecord } from '../../storage/payloadTimes'
import { invalidateProductsCache } from './productCache'

/** A change as any road of the sync brings it. */
export interface ArrivedChange {
  entity?: string
  entity_type?: string
  table?: string
  entity_id?: unknown
  data?: unknown
}

const PRODUCTS = /^products?$/i
const MOVEMENTS = /^stock_movements?$/i

/** The products that the changes concern. Null when one does not say which, or none does: then it may be any. */
export function productIdsFromChanges(changes: readonly ArrivedChange[]): string[] | null {
  const ids = new Set<string>()
  for (const change of changes) {
    const kind = change.entity || change.entity_type || change.table || ''
    const isMovement = MOVEMENTS.test(kind)
    if (!isMovement && !PRODUCTS.test(kind)) continue
    const data = isRecord(change.data) ? change.data : {}
    const id = isMovement ? data.product_id : change.entity_id || data.server_id || data.id
    if (!id) return null
    ids.add(String(id))
  }
  return ids.size > 0 ? [...ids] : null
}

/** After changes were stored: lets the lists read the products again that they concern, and only those. */
export function invalidateProductCachesForTables(
  tables: ReadonlySet<string>,
  changes: readonly ArrivedChange[],
): void {
  if (![...tables].some(table => PRODUCTS.test(table) || MOVEMENTS.test(table))) return
  invalidateProductsCache(productIdsFromChanges(changes) ?? [])
}
