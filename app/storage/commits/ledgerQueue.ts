import { isServerId } from '../../../common/ids'
import { type OutboxChange, queueChange } from '../outbox'
import { isRecord } from '../payloadTimes'
import { DUPLICATE_KEY_ERROR_RE, errorDetailText } from '../pushErrors'
import { makePk, type OutboxEntry, type TableRow } from '../schema'
import { type WriteTransaction, writeTogether } from '../writeTogether'
import { isSameShop } from './shop'

interface UnsyncedEdit {
  action: 'update' | 'delete'
  localId: string
  data: Record<string, unknown>
  /** The whole transaction as a create, for one that was never queued. */
  create: OutboxChange
}

/**
 * An edit of a transaction without server id. While the server cannot know the transaction, the edit goes into its
 * waiting create, and a delete takes the create back. Once the create may have arrived, even if only its answer was
 * lost, the edit waits behind it: otherwise the server would keep what was deleted here.
 */
export async function queueEditOfUnsynced(
  tx: WriteTransaction,
  edit: UnsyncedEdit,
  now: string,
): Promise<void> {
  const { action, localId, data } = edit
  const creates = await readEntries(tx, ['create'], localId)
  const unsent = creates.find(isUnknownToServer)
  if (unsent) {
    const waiting = (await readEntries(tx, ['update', 'delete'], localId)).filter(isWaitingForServerId)
    for (const entry of waiting) tx.delete('outbox', entry.id)
    if (action === 'delete') return tx.delete('outbox', unsent.id)
    const merged = Object.assign({}, unsent.data, ...waiting.map(entry => entry.data), data)
    // What is known of earlier sends is about other data, and would keep the next edit out.
    const { last_sent_at, server_result, error, error_status, reason, ...kept } = unsent
    tx.put('outbox', { ...kept, data: merged, status: 'pending', updated_at: now, push_unack_count: 0 })
  } else if (creates.length > 0) {
    const behind = { entity_id: `temp-${localId}`, local_id: localId, _depends_on_local_id: localId }
    queueChange(tx, { entity: 'transaction', action, ...behind, data }, now)
  } else if (action !== 'delete') {
    queueChange(tx, edit.create, now)
  }
}

/** Never sent, or sent and refused. A duplicate key is no refusal: it says that the server has the record. */
function isUnknownToServer(create: OutboxEntry): boolean {
  if (create.status === 'pending') return !create.last_sent_at
  if (create.status !== 'error') return false
  const refusal = isRecord(create.server_result) ? errorDetailText(create.server_result.error) : ''
  return !create.last_sent_at || (refusal !== '' && !DUPLICATE_KEY_ERROR_RE.test(refusal))
}

function isWaitingForServerId(entry: OutboxEntry): boolean {
  return (entry.status === 'pending' || entry.status === 'error') && !isServerId(entry.entity_id)
}

async function readEntries(
  tx: WriteTransaction,
  actions: readonly OutboxEntry['action'][],
  localId: string,
): Promise<OutboxEntry[]> {
  const keys = ['transaction', 'transactions'].flatMap(entity =>
    actions.map(action => [entity, action, localId]),
  )
  const found = await Promise.all(
    keys.map(key => tx.getAllByIndex<OutboxEntry>('outbox', 'entity_action_local', key)),
  )
  return found.flat().sort((a, b) => a.id - b.id)
}

export interface LedgerIdMapping {
  localId: string
  serverId: number
  businessId: number
  branchId: number
}

/** Moves transactions to the ids that the server gave them, and lets the edits go that waited for these ids. */
export async function mapLedgerServerIds(mappings: readonly LedgerIdMapping[]): Promise<void> {
  if (mappings.length === 0) return
  const now = new Date().toISOString()
  await writeTogether(['tables', 'outbox'], async tx => {
    for (const { localId, serverId, businessId, branchId } of mappings) {
      const shop = { business_id: businessId, branch_id: branchId }
      const found = await tx.getAllByIndex<TableRow>('tables', 'table_local_id', ['transactions', localId])
      const copies = found.filter(copy => isSameShop(copy, shop))
      const record = copies.find(copy => copy.pk === makePk('transactions', null, localId)) ?? copies[0]
      if (record) {
        for (const copy of copies) tx.delete('tables', copy.pk)
        tx.put('tables', {
          ...record,
          pk: makePk('transactions', serverId),
          id: serverId,
          server_id: serverId,
        })
      }
      for (const entry of (await readEntries(tx, ['update', 'delete'], localId)).filter(
        isWaitingForServerId,
      )) {
        tx.put('outbox', { ...entry, entity_id: serverId, status: 'pending', error: null, updated_at: now })
      }
    }
  })
}
