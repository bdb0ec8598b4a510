import { kindNamed } from '../../../../common/records/kinds'
import { Refusal } from '../../../../common/refusal'
import type { QueuedAt } from '../../../data/staff/staffWrites'
import { showToast } from '../../../foundation/events'
import { type OutboxEntry, UNSENT } from '../../../storage/database/schema'
import { deleteOutboxEntriesByIds, listOwnOutbox } from '../../../storage/outbox/outbox'
import { pushOutbox } from '../../../sync/push/pushOutbox'

const LONGEST_WAIT_MS = 8_000
const KINDS: readonly unknown[] = ['users', 'business_users', 'user_permissions']

export async function listUnsentStaffChanges(): Promise<OutboxEntry[]> {
  const entries = await listOwnOutbox(UNSENT)
  return entries.filter(({ entity }) => KINDS.includes(kindNamed(entity))).sort((a, b) => a.id - b.id)
}

const listQueuedAt = async (time: QueuedAt) =>
  (await listUnsentStaffChanges()).filter(entry => entry.created_at === time)

/** What is left of one write leaves the queue. */
export async function forgetStaffChanges(time: QueuedAt): Promise<void> {
  await deleteOutboxEntriesByIds((await listQueuedAt(time)).map(({ id }) => id))
}

/**
 * Waits a little for the server, so that a refusal reaches the open form: that still has the password, which the queue
 * has dropped by then.
 */
export async function awaitAnswer(time: QueuedAt, done: string): Promise<void> {
  await Promise.race([pushOutbox(), new Promise(resolve => setTimeout(resolve, LONGEST_WAIT_MS))])
  const left = await listQueuedAt(time)
  const refused = left.find(({ status }) => status === 'error')
  if (refused) {
    await forgetStaffChanges(time)
    throw new Refusal(refused.error ?? 'The server did not take this change.')
  }
  if (left.length > 0) showToast('Saved on this device. It takes effect once the server has it.')
  else showToast(done, { type: 'success' })
}
