import { isServerId } from '../../../common/records/ids'
import { sanitizeStringFields } from '../../../common/text/cleanText'
import { errorMessage } from '../../foundation/errors/errorMessage'
import { emitAppEvent } from '../../foundation/events'
import { openOfflineTransaction } from '../database/connection'
import { answer, withTimeLimit } from '../database/requests'
import { type OutboxEntry, type OutboxStatus, PENDING_SALES } from '../database/schema'
import { readWriteScope } from '../database/scope'
import { writeTogether } from '../database/writeTogether'
import { isRecord, stampOutboxPayloadTimes } from './payloadTimes'
import { reportSyncHealthIssue } from './syncHealth'

const COUNT_LIMIT_MS = 5_000
const LIST_LIMIT_MS = 60_000
const DAY_MS = 24 * 60 * 60 * 1000

/**
 * What only this device has, of every business that it was used for. For display only: an unreadable outbox counts as
 * empty here. Whoever decides something lists it strictly.
 */
export async function getOutboxCounts(): Promise<{ pending: number; error: number }> {
  try {
    return await withTimeLimit(countUnsent(), COUNT_LIMIT_MS, 'no answer')
  } catch (error) {
    console.warn('[offlineDB] Failed to count the outbox:', error)
    return { pending: 0, error: 0 }
  }
}

/** By the indexes alone: a waiting photo is megabytes, and this runs after every sale. */
async function countUnsent(): Promise<{ pending: number; error: number }> {
  const transaction = await openOfflineTransaction(['outbox', 'tables'], 'readonly')
  const byStatus = transaction.objectStore('outbox').index('status')
  const [pending, syncing, error, bills] = await Promise.all([
    answer(byStatus.count('pending')),
    answer(byStatus.count('syncing')),
    answer(byStatus.count('error')),
    // A bill that waits for its products is in the queue only after them.
    answer(transaction.objectStore('tables').index('table').count(PENDING_SALES)),
  ])
  return { pending: pending + syncing + bills, error }
}

export async function readNewestChange(): Promise<OutboxEntry | undefined> {
  const store = (await openOfflineTransaction('outbox', 'readonly')).objectStore('outbox')
  return (await answer(store.openCursor(null, 'prev')))?.value
}

/** What people of the signed-in business may see and touch. */
export async function listOwnOutbox(status: OutboxStatus | readonly OutboxStatus[]): Promise<OutboxEntry[]> {
  const { business_id } = await readWriteScope()
  return (await listOutbox(status)).filter(entry => isOfBusiness(entry, business_id))
}

/** Tells what the signed-in person may see and touch: also what he has made himself for another business. */
export async function readOwnership(): Promise<(entry: OutboxEntry) => boolean> {
  const { business_id, user_id } = await readWriteScope()
  return entry =>
    isOfBusiness(entry, business_id) || (entry.made_by !== undefined && entry.made_by === user_id)
}

export const businessOf = ({ data, business_id }: OutboxEntry) =>
  Number(data?.business_id ?? business_id) || null

export function isOfBusiness(entry: OutboxEntry, businessId: number | null | undefined): boolean {
  const own = businessOf(entry)
  return own === null || businessId == null || own === Number(businessId)
}

/** Before something is deleted, an outbox that cannot be read counts as a full one. */
export async function hasUnsentChanges(): Promise<boolean> {
  try {
    const { pending, error } = await countUnsent()
    return pending + error > 0
  } catch (error) {
    console.warn('[offlineDB] The outbox cannot be read, so that nothing may be deleted:', error)
    return true
  }
}

/**
 * The changes of one status in the order in which they were made, or those of several at one moment: between two lists
 * a change that is put back would be in neither. With `strict` a failed read throws: whoever sends or clears must never
 * take an unreadable outbox for an empty one.
 */
export async function listOutbox(
  status: OutboxStatus | readonly OutboxStatus[] = 'pending',
  { strict = false } = {},
): Promise<OutboxEntry[]> {
  try {
    // Entries of one status lie in the order of their numbers. Their times would not do: a clock may be set back.
    const entries = openOfflineTransaction('outbox', 'readonly').then(transaction => {
      const byStatus = transaction.objectStore('outbox').index('status')
      return Promise.all([status].flat().map(one => answer<OutboxEntry[]>(byStatus.getAll(one))))
    })
    const tooSlow = `Outbox ${status} read timed out after ${LIST_LIMIT_MS}ms; entries remain queued`
    return (await withTimeLimit(entries, LIST_LIMIT_MS, tooSlow)).flat()
  } catch (error) {
    const message = errorMessage(error)
    reportSyncHealthIssue('outboxRead', message, { soft: /timed out/i.test(message) })
    if (strict) throw error
    return []
  }
}

/** Every change of one record, whatever its state. A kind may have been queued under two names. */
export async function findOutboxByEntityActionLocal(
  entities: string | readonly string[],
  action: string,
  localId: unknown,
): Promise<OutboxEntry[]> {
  const names = [entities]
    .flat()
    .map(name => name.trim())
    .filter(Boolean)
  if (names.length === 0 || !action || !localId) return []
  try {
    const transaction = await openOfflineTransaction('outbox', 'readonly')
    const index = transaction.objectStore('outbox').index('entity_action_local')
    const found = await Promise.all(names.map(name => answer(index.getAll([name, action, String(localId)]))))
    return found.flat()
  } catch (error) {
    console.warn('[offlineDB] findOutboxByEntityActionLocal failed:', error)
    return []
  }
}

/**
 * The id that the server has given to a record of this device. The record itself gets it a moment later, and where the
 * device dies or leaves the branch before, only with the next download of that branch.
 */
export async function findGivenId(entities: readonly string[], localId: unknown): Promise<number | null> {
  const creates = await findOutboxByEntityActionLocal(entities, 'create', localId)
  const { entity_id } = creates.find(({ status }) => status === 'applied') ?? {}
  return isServerId(entity_id) ? Number(entity_id) : null
}

/** Sent changes are kept for a while, because they show what happened; the newest always. */
export async function pruneAppliedOutbox({
  maxAgeDays = 7,
  keepLast = 200,
} = {}): Promise<{ deleted: number }> {
  const applied = await listOutbox('applied')
  if (applied.length <= keepLast) return { deleted: 0 }
  const oldest = Date.now() - maxAgeDays * DAY_MS
  const expired = applied
    .sort((a, b) => lastChangedAt(b) - lastChangedAt(a))
    .slice(keepLast)
    .filter(entry => lastChangedAt(entry) < oldest)
  return deleteOutboxEntriesByIds(expired.map(entry => entry.id))
}

/** Puts failed changes back into the queue. What failed stays readable until the next answer. */
export async function resetOutboxForRetry(ids: readonly number[]): Promise<{ reset: number }> {
  const now = new Date().toISOString()
  const reset = await rewriteEntries(ids, entry => {
    if (entry.status !== 'error') return null
    const { reason, error_status, server_timestamp, server_result, ...kept } = entry
    const data = entry.entity === 'pos_v3_printers' ? sanitizeStringFields(entry.data) : entry.data
    return { ...kept, data, status: 'pending', updated_at: now }
  })
  if (reset > 0) emitAppEvent('outboxChange', { count: reset, retry: true })
  return { reset }
}

export async function markOutboxSendAttempt(
  ids: readonly number[],
  at = new Date().toISOString(),
): Promise<void> {
  await rewriteEntries(ids, entry => ({ ...entry, last_sent_at: at }))
  emitAppEvent('outboxChange', { sent: true })
}

/** Moves entries to a status; the fields given with it win over the stored ones. */
export async function updateOutboxStatus(
  ids: readonly number[],
  status: OutboxStatus,
  fields: Partial<OutboxEntry> = {},
): Promise<void> {
  const now = new Date().toISOString()
  await rewriteEntries(ids, entry => {
    const changed = { ...entry, status, updated_at: now, ...fields }
    if (!isRecord(fields.data)) return changed
    return { ...changed, data: stampOutboxPayloadTimes(fields.data, { action: entry.action, now }) }
  })
}

export async function deleteOutboxEntriesByIds(
  ids: readonly (number | null | undefined)[],
): Promise<{ deleted: number }> {
  const distinct = new Set(ids.filter(id => id != null))
  if (distinct.size === 0) return { deleted: 0 }
  await writeTogether(['outbox'], tx => {
    for (const id of distinct) tx.delete('outbox', id)
  })
  emitAppEvent('outboxChange', { deleted: true, count: distinct.size })
  return { deleted: distinct.size }
}

/** Reads and writes each entry in one transaction, so that a status set meanwhile is never undone. */
function rewriteEntries(
  ids: readonly number[],
  change: (entry: OutboxEntry) => OutboxEntry | null,
): Promise<number> {
  return writeTogether(['outbox'], async tx => {
    const entries = await Promise.all([...new Set(ids)].map(id => tx.get<OutboxEntry>('outbox', id)))
    const changed = entries.flatMap(entry => (entry && change(entry)) ?? [])
    for (const entry of changed) tx.put('outbox', entry)
    return changed.length
  })
}

export function lastChangedAt(entry: OutboxEntry): number {
  return Date.parse(entry.updated_at || entry.created_at) || 0
}
