/*
 * Keeps the rights of one member in step inside a caller's write transaction. `storeGrants` swaps
 * the stored rows for a new set, and `dropSupersededPermissionOutbox` takes unsent changes of the
 * same member out of the outbox. The second must run before the new change is queued, or it could
 * delete that one too.
 */
import { kindNamed } from '../../../common/records/kinds'
import { nowIsoUtc } from '../../../common/time/time'
import { recordKey } from '../../storage/database/records'
import { type OutboxEntry, UNSENT } from '../../storage/database/schema'
import type { WriteTransaction } from '../../storage/database/writeTogether'

const TABLE = 'user_permissions'

/** Replaces all rights of one member on this device. */
export async function storeGrants(
  tx: WriteTransaction,
  set: { business_user_id: number; business_id: number; updated_at: unknown },
  items: readonly { id: unknown }[],
): Promise<void> {
  const stored = await tx.getAllByIndex('tables', 'table', TABLE)
  for (const row of stored)
    if (Number(row.business_user_id) === set.business_user_id) tx.delete('tables', row.pk)
  for (const item of items) {
    const server_id = Number(item.id)
    const names = { pk: recordKey(TABLE, server_id), table: TABLE, entity: TABLE, server_id }
    // `names` and `set` come after `item`, so the row's key, member and business win over whatever
    // the item carries.
    tx.put('tables', { ...item, ...names, ...set, _local_updated_at: nowIsoUtc() })
  }
}

/** Only the newest set of a member is sent: a retry of an older one would undo it. */
export async function dropSupersededPermissionOutbox(tx: WriteTransaction, memberId: number): Promise<void> {
  const unsent = await Promise.all(
    UNSENT.map(status => tx.getAllByIndex<OutboxEntry>('outbox', 'status', status)),
  )
  // Entries are queued as `user_permission`, hence the comparison through `kindNamed`.
  for (const { id, entity, entity_id } of unsent.flat())
    if (kindNamed(entity) === TABLE && Number(entity_id) === memberId) tx.delete('outbox', id)
}
