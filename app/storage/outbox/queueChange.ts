import { embeddedIn } from '../../../common/pictures/embedded'
import { isServerId } from '../../../common/records/ids'
import { isToldByServer, kindNamed } from '../../../common/records/kinds'
import { readClock } from '../../foundation/deviceClock'
import { emitAppEvent } from '../../foundation/events'
import type { OutboxEntry } from '../database/schema'
import { readAuthor } from '../database/scope'
import type { WriteTransaction } from '../database/writeTogether'
import { stampOutboxPayloadTimes } from './payloadTimes'

type Data = Record<string, unknown>

/** A change as its writer hands it in; the queue adds the number, the state and the times. */
export type OutboxChange = Omit<OutboxEntry, 'id' | 'status' | 'created_at' | 'updated_at' | 'data'> & {
  data?: Data
  /** What the other devices hear ahead of the server, where that is not `data`. False: they wait for the server. */
  relay?: Data | false
}

/** The record that a change is about, or that it is stored with. */
type Origin = Partial<Record<'business_id' | 'branch_id' | 'created_by', unknown>>

/**
 * The one door into the outbox. The change is queued within the transaction that stores its record, so that neither
 * can exist without the other. After the commit the push starts and the other devices are told.
 */
export function queueChange(tx: WriteTransaction, origin: Origin, given: OutboxChange, now: string): void {
  const { relay, ...change } = withScope(given, origin)
  const data = stampOutboxPayloadTimes(change.data, { action: change.action, now })
  const made_by = readAuthor()
  const times = { created_at: now, updated_at: now, clock: change.clock ?? readClock() }
  tx.put('outbox', { ...change, data, ...(made_by && { made_by }), status: 'pending', ...times })
  announceQueued(tx, origin, { ...change, data, relay })
}

/** Fills in business, branch and author where the change does not name them. People belong to no single shop. */
function withScope(change: OutboxChange, { business_id, branch_id, created_by }: Origin): OutboxChange {
  if (/^users?$/i.test(change.entity)) return { ...change, business_id: Number(business_id) || null }
  const data = { ...change.data }
  data.business_id ??= business_id
  // A branch of one business says nothing about a change of another one.
  if (String(data.business_id) === String(business_id)) data.branch_id ??= branch_id
  if (change.action === 'create') data.created_by ??= created_by
  return { ...change, data }
}

/** The changes of an import would only crowd the sales of the other tills out of the connection. */
const MOST_RELAYS_PER_COMMIT = 50

const queuedIn = new WeakMap<WriteTransaction, { origin: Origin; change: OutboxChange }[]>()

/** Once the transaction is committed, starts the push and offers its changes to the other devices. */
export function announceQueued(tx: WriteTransaction, origin: Origin, change: OutboxChange): void {
  const queued = queuedIn.get(tx) ?? []
  if (queued.push({ origin, change }) > 1) return
  queuedIn.set(tx, queued)
  tx.afterCommit(() => {
    emitAppEvent('outboxChange', { count: queued.length })
    if (queued.length > MOST_RELAYS_PER_COMMIT) return
    for (const { origin, change } of queued) if (mayRelay(change)) relayPeerChangeNow(origin, change)
  })
}

/** The server may still refuse a bulk edit as a whole, and new records are told by it alone. */
function mayRelay({ entity, entity_id, relay, bulk_edit_id }: OutboxChange): boolean {
  return relay !== false && isServerId(entity_id) && !bulk_edit_id && !isToldByServer(kindNamed(entity))
}

/** Tells the other devices of something that is stored here. By itself only for what is not queued in this form. */
export function relayPeerChangeNow({ business_id, branch_id }: Origin, change: OutboxChange): void {
  const { entity, action, entity_id, local_id = null } = change
  // A photo is too large to go ahead: it comes from the server, by its address.
  const fields = Object.entries(change.relay || change.data || {}).filter(
    ([, value]) => embeddedIn(value).length === 0,
  )
  emitAppEvent('changeCommitted', {
    entity,
    action,
    entity_id: Number(entity_id),
    local_id,
    data: { business_id, branch_id, ...Object.fromEntries(fields), ...(local_id && { local_id }) },
  })
}
