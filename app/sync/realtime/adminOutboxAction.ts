import { kindNamed } from '../../../common/records/kinds'
import type { OutboxEntry } from '../../storage/database/schema'
import { listOwnOutbox, resetOutboxForRetry } from '../../storage/outbox/outbox'
import { pushOutbox } from '../push/pushOutbox'
import { cancelChanges } from '../push/trueRecords'

type Message = Readonly<Record<string, unknown>>

/** Support cancels or retries a change that waits on this device and that nobody there can help on its way. */
export async function runAdminOutboxAction(message: Message): Promise<void> {
  const action = String(message.action || 'cancel').toLowerCase()
  const unsent = await listOwnOutbox(['error', 'pending', 'syncing'])
  const isForAll = action === 'cancel_all' || message.clear_all === true || message.scope === 'all'
  const target = unsent.find(entry => isMeant(entry, message))
  if (action.startsWith('cancel')) {
    await cancelChanges((isForAll ? unsent : target ? [target] : []).map(({ id }) => id))
  } else if (action === 'retry') {
    if (target) await resetOutboxForRetry([target.id])
    void pushOutbox()
  }
}

/** Every device numbers its outbox alike, and ids are unique within a kind only: all that is named must fit. */
function isMeant(entry: OutboxEntry, { outbox_id, local_id, entity, entity_id }: Message): boolean {
  const fits = (named: unknown, own: unknown) => !named || String(named) === String(own)
  return (
    Boolean(outbox_id || local_id || (entity && entity_id)) &&
    fits(outbox_id, entry.id) &&
    fits(local_id, entry.local_id) &&
    fits(entity_id, entry.entity_id) &&
    (!entity || kindNamed(String(entity)) === kindNamed(entry.entity))
  )
}
