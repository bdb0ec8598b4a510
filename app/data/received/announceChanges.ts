import { emitAppEvent } from '../../foundation/events'
import { invalidateProductsCache } from '../products/productCache'

/** A change as it comes from the server or from another till. */
interface ReceivedChange {
  entity?: string | null
  entity_type?: string | null
  table?: string | null
  entity_id?: number | string | null
  data?: Record<string, unknown> | null
}

const kindOf = ({ entity, entity_type, table }: ReceivedChange) =>
  String(entity || entity_type || table || '').toLowerCase()
const isMovement = (name: string) => /^stock_movements?$/.test(name)
const concernsProducts = (name: string) => isMovement(name) || /^products?$/.test(name)

/** The products whose record or stock changed; null when it may be any of them. */
export function productIdsFromChanges(changes: readonly ReceivedChange[]): string[] | null {
  const ids = changes
    .filter(change => concernsProducts(kindOf(change)))
    .map(change => {
      const { product_id, server_id, id } = change.data ?? {}
      return isMovement(kindOf(change)) ? product_id : change.entity_id || server_id || id
    })
  return ids.length > 0 && ids.every(Boolean) ? [...new Set(ids.map(String))] : null
}

/** Lets the products be read again that changes from elsewhere have touched. */
export function invalidateProductCachesForTables(
  tables: ReadonlySet<string>,
  changes: readonly ReceivedChange[] = [],
): void {
  const isTouched = [...tables].some(name => concernsProducts(name.toLowerCase()))
  if (isTouched) invalidateProductsCache(productIdsFromChanges(changes) ?? [])
}

/** Tells the screens which tables have changed, without a word to the user. */
export function dispatchSyncV3DataUpdated(
  tables: ReadonlySet<string>,
  changes: readonly ReceivedChange[] = [],
): void {
  const entities = tables.size > 0 ? [...tables] : ['sync_v3']
  emitAppEvent('dataUpdated', {
    entity: entities[0],
    entities,
    product_ids: productIdsFromChanges(changes) ?? undefined,
    source: 'sync_v3',
    silent: true,
  })
}
