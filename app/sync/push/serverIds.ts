import type { Kind } from '../../../common/kinds'
import { rememberItemCode } from '../../data/products/itemCodeMemory'
import { emitAppEvent } from '../../foundation/events'
import { mapLedgerServerIds } from '../../storage/commits/ledgerIds'
import { isRecord } from '../../storage/payloadTimes'
import type { TableRow } from '../../storage/schema'
import { applyServerRows, type ServerRow } from '../apply/applyServerRows'
import { readByLocalIds } from './storedRecords'

/** A record that was made here and has got its id from the server. */
export interface KnownRecord {
  kind: Kind
  localId: string
  serverId: number
  /** What the server has set itself: the item code, or the stock as it really is. */
  fields: Readonly<Record<string, unknown>>
  /** What was sent. */
  data: Readonly<Record<string, unknown>>
}

/**
 * Moves records to the ids of the server, by the rules for everything that comes from there. A failure does no lasting
 * harm: the change stream brings the same records with both their ids.
 */
export async function storeServerIds(records: readonly KnownRecord[]): Promise<void> {
  const ofLedger = records.filter(({ kind }) => kind === 'transactions')
  const others = records.filter(({ kind }) => kind !== 'transactions')
  try {
    await mapLedgerServerIds(
      ofLedger.map(({ localId, serverId, data }) => ({
        localId,
        serverId,
        businessId: Number(data.business_id),
        branchId: Number(data.branch_id),
      })),
    )
    const stored = await readByLocalIds(others)
    const rows = others.flatMap(record => {
      const own = stored(record)
      return own ? toServerRows(record, own) : []
    })
    if (rows.length > 0) await applyServerRows(rows, { road: 'server' })
  } catch (error) {
    console.warn('[Sync] The ids of the server could not be stored; the change stream brings them:', error)
  }
}

/** The record as it is stored, but for the stock: what has not been sent yet is taken off the server's figure only. */
function toServerRows(record: KnownRecord, { stock, ...stored }: TableRow): ServerRow[] {
  const { kind, localId, serverId, fields } = record
  const { stock_movement, product, ...own } = fields
  const data = { ...stored, ...own, ...(isRecord(stock_movement) && stock_movement), local_id: localId }
  const row = { entity: kind, entity_id: serverId, action: 'create', data }
  if (!isRecord(product)) return [row]
  return [row, { entity: 'products', entity_id: Number(product.id), action: 'update', data: product }]
}

/** An open screen shows the code at once, so that labels can be printed. */
export function announceItemCode({ kind, localId, serverId, fields, data }: KnownRecord): void {
  const code = String(fields.item_code ?? '').trim()
  if (kind !== 'products' || !code) return
  const [business_id, branch_id] = [Number(data.business_id), Number(data.branch_id)]
  rememberItemCode(code, business_id, branch_id)
  emitAppEvent('itemCodeAssigned', {
    local_id: localId,
    server_id: serverId,
    item_code: code,
    business_id,
    branch_id,
  })
}
