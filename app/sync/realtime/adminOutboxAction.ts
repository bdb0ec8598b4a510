import { kindNamed } from '../../../common/records/kinds'
import type { OutboxEntry } from '../../storage/database/schema'
import { listOwnOutbox, resetOutboxForRetry } from '../../storage/outbox/outbox'
import { pushOutbox } from '../push/pushOutbox'
import { cancelChanges } from '../push/trueRecords'

type Message = Readonly<Record<string, unknown>>

/** Support cancels or retries a change that waits on this device and that nobody there can help on its way. */
export async function runAdminOutboxAction(message: Message): Promise<void> {
  const action = String(message.action || 'cancel').toLowerCase()
  const unsent = [
    ...(await listOwnOutbox('error')),
    ...(await listOwnOutbox('pending')),
    ...(await listOwnOutbox('syncing')),
  ]
  const isForAll = action === 'cancel_all' || message.clear_all === true || message.scope === 'all'
  const target = unsent.find(entry => isMeant(entry, message))
  if (action.startsWith('cancel')) {
    await cancelChanges((isForAll ? unsent : target ? [target] : []).map(({ id }) => id))
  } else if (action === 'retry') {
    if (target) await resetOutboxForRetry([target.id])
    void pushOutbox()
  }
}

/** Ids are unique within a kind only, so that an id without its kind means nothing. */
function isMeant(entry: OutboxEntry, { outbox_id, local_id, entity, entity_id }: Message): boolean {
  if (outbox_id) return entry.id === Number(outbox_id)
  if (local_id) return entry.local_id === String(local_id)
  const isSameKind = Boolean(entity) && kindNamed(String(entity)) === kindNamed(entry.entity)
  return isSameKind && Boolean(entity_id) && String(entry.entity_id) === String(entity_id)
}
