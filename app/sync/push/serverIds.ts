import type { Kind } from '../../../common/records/kinds'
import { rememberItemCode } from '../../data/products/itemCodeMemory'
import { emitAppEvent } from '../../foundation/events'
import { mapLedgerServerIds } from '../../storage/commits/ledgerIds'
import { applyServerRows } from '../apply/applyServerRows'

/** A record that was made here and has got its id from the server. */
export interface KnownRecord {
  kind: Kind
  localId: string
  serverId: number
  /** What the server has set itself, such as the item code. */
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
    const rows = others.map(({ kind, localId, serverId, fields: { item_code } }) => ({
      entity: kind,
      entity_id: serverId,
      action: 'create',
      data: { local_id: localId, ...(item_code !== undefined && { item_code }) },
    }))
    if (rows.length > 0) await applyServerRows(rows, { road: 'answer' })
  } catch (error) {
    console.warn('[Sync] The ids of the server could not be stored; the change stream brings them:', error)
  }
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
