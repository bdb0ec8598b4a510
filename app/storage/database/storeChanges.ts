import { emitAppEvent } from '../../foundation/events'
import type { StoreName, TableRow } from './schema'

const LULL_MS = 80
const MOST_PRODUCT_IDS = 100
const ANNOUNCED: readonly StoreName[] = [
  'sales',
  'products',
  'stock_movements',
  'tables',
  'categories',
  'suppliers',
  'inventory',
]

const kinds = new Set<string>()
const productIds = new Set<string>()
let areProductsComplete = true
let timer: ReturnType<typeof setTimeout> | undefined

/** Announces stored rows with one `dataUpdated` once writing has paused for 80 ms. */
export function notifyStoreChange(store: StoreName, rows: readonly object[]): void {
  if (typeof window === 'undefined' || !ANNOUNCED.includes(store)) return
  // Rows of every kind come in here, and only fields that all may have are read.
  const changed = rows as readonly Partial<TableRow>[]
  kinds.add(kindOf(store, changed))
  if (store === 'products') {
    for (const row of changed) addProduct(row.id ?? row.server_id ?? row.local_id)
  } else if (store === 'stock_movements') {
    for (const row of changed) addProduct(row.product_id)
  }
  clearTimeout(timer)
  timer = setTimeout(announce, LULL_MS)
}

function kindOf(store: StoreName, rows: readonly Partial<TableRow>[]): string {
  if (store !== 'tables') return store
  const named = rows.find(row => row.table || row.entity)
  return named?.table || named?.entity || store
}

function addProduct(id: unknown): void {
  if (id == null || productIds.size >= MOST_PRODUCT_IDS) areProductsComplete = false
  else productIds.add(String(id))
}

function announce(): void {
  const entities = [...kinds]
  // An empty list tells listeners to read every product again.
  const product_ids = areProductsComplete ? [...productIds] : []
  kinds.clear()
  productIds.clear()
  areProductsComplete = true
  emitAppEvent('dataUpdated', {
    entity: entities[0],
    entities,
    action: 'upsert',
    source: 'indexeddb',
    product_ids,
  })
}
