import { moveStock, soldPerProduct } from '../../../common/products/stock'
import { isServerId } from '../../../common/records/ids'
import { kindNamed } from '../../../common/records/kinds'
import { readNumber } from '../../../common/text/numbers'
import type { OutboxEntry } from '../../storage/database/schema'
import { isRecord } from '../../storage/outbox/payloadTimes'
import { waitingBalances } from './balances'
import type { Row, Waiting } from './overlay'

/** They say which record a change is about and when it was made, and are no change themselves. */
const NO_CHANGE = new Set([
  'id',
  'server_id',
  'pk',
  'local_id',
  'business_id',
  'branch_id',
  'created_by',
  'created_at',
  'updated_at',
])

/** Whether the field of an edit changes the record. */
export const isEdited = (field: string) => !NO_CHANGE.has(field)

export type WaitingChange = Pick<OutboxEntry, 'entity' | 'action' | 'data'> &
  Partial<Pick<OutboxEntry, 'entity_id' | 'local_id' | 'is_on_server' | 'is_refused' | 'edited_from' | 'id'>>

export type WaitingLookup = (table: string, record: Row, stored: Row | null) => Waiting

/** What the unsent changes of this device mean for each record. */
export function indexWaiting(unsent: readonly WaitingChange[]): WaitingLookup {
  const entries = unsent.filter(entry => !entry.is_refused)
  const edited = new Map<string, Set<string>>()
  const deleted = new Set<string>()
  const stock = new Map<string, number>()
  // They come by status, and a later edit counts over an earlier one.
  const balances = waitingBalances([...entries].sort((a, b) => (a.id ?? 0) - (b.id ?? 0)))

  const noteEdit = (key: string, data: Row) => {
    const fields = edited.get(key) ?? new Set()
    for (const field of Object.keys(data)) if (isEdited(field)) fields.add(field)
    edited.set(key, fields)
  }
  const moveProduct = (id: unknown, change: number) => {
    const key = `products:${id}`
    stock.set(key, moveStock(stock.get(key) ?? 0, change))
  }

  for (const { entity, action, entity_id, local_id, data, is_on_server } of entries) {
    const kind = kindNamed(entity)
    const keys = [...new Set([entity_id, local_id])].filter(Boolean).map(id => `${kind}:${id}`)
    if (action === 'delete') for (const key of keys) deleted.add(key)
    if (action === 'update') for (const key of keys) noteEdit(key, data)
    // What the server has returned is in its stock already.
    if (action !== 'create' || is_on_server) continue
    if (kind === 'sales' && Array.isArray(data.items)) {
      for (const [id, quantity] of soldPerProduct(data.items)) moveProduct(id, -quantity)
    }
    if (kind === 'stock_movements') {
      const id = isServerId(data.product_id) ? data.product_id : data.product_local_id
      const isIn = String(data.movement_type).toLowerCase() === 'in'
      const quantity = readNumber(data.quantity) ?? 0
      moveProduct(id, isIn ? quantity : -quantity)
      const updates = isRecord(data.product_updates) ? data.product_updates : {}
      noteEdit(`products:${id}`, isIn ? { average_cost: null, ...updates } : updates)
    }
  }

  return (table, record, stored) => {
    const keys = [...new Set([record.id, record.local_id])].filter(Boolean).map(id => `${table}:${id}`)
    const names = keys.flatMap(key => [...(edited.get(key) ?? [])])
    // An edit that replaces the lines of a sale has deleted the former ones here.
    const isReplaced =
      table === 'sale_items' &&
      stored?._local_deleted &&
      [record.sale_id, stored.local_sale_id].some(id => edited.get(`sales:${id}`)?.has('items'))
    if (isReplaced) names.push('deleted_at', '_local_deleted')
    const own = names.filter(field => stored && field in stored)
    return {
      fields: Object.fromEntries(own.map(field => [field, stored?.[field]])),
      isDeleted: keys.some(key => deleted.has(key)),
      stockChange: keys.reduce((sum, key) => sum + (stock.get(key) ?? 0), 0),
      balanceCents: keys.reduce((sum, key) => sum + (balances.get(key) ?? 0), 0),
    }
  }
}
