import { isServerId } from '../../../common/records/ids'
import { readClock } from '../../foundation/deviceClock'
import { serverIdOf } from '../database/records'
import type { OutboxEntry, TableRow } from '../database/schema'
import type { WriteTransaction } from '../database/writeTogether'
import { isRecord } from './payloadTimes'
import { DUPLICATE_KEY_ERROR_RE, errorDetailText } from './pushErrors'
import { announceQueued, type OutboxChange, queueChange } from './queueChange'

export interface UnsyncedEdit {
  /** The names under which this kind may have been queued; a new entry gets the first. */
  entities: readonly [string, ...string[]]
  action: 'update' | 'delete'
  localId: string
  data: Record<string, unknown>
  /** The whole record as a create, for one whose create was never queued. */
  create?: OutboxChange
  edited_from?: OutboxEntry['edited_from']
  is_apart?: boolean
  relay?: OutboxChange['relay']
}

/** Queues an edit or the deletion of a stored record, in the transaction that changes it. */
export async function queueRecordEdit(
  tx: WriteTransaction,
  record: TableRow,
  edit: Omit<UnsyncedEdit, 'localId'>,
  now: string,
): Promise<void> {
  const { local_id, business_id, branch_id } = record
  const scoped = { ...edit, data: { ...edit.data, business_id, branch_id } }
  const entity_id = serverIdOf(record)
  if (entity_id) queueChange(tx, record, { ...changeOf(scoped), entity_id, local_id }, now)
  else if (local_id) await queueUnsyncedEdit(tx, record, { ...scoped, localId: local_id }, now)
}

function changeOf({
  entities,
  action,
  data,
  edited_from,
  is_apart,
  relay,
}: Omit<UnsyncedEdit, 'localId'>): OutboxChange {
  return {
    entity: entities[0],
    action,
    data,
    relay,
    ...(edited_from && { edited_from }),
    ...(is_apart && { is_apart }),
  }
}

/**
 * Queues an edit of a record without server id, in the transaction that edits the record. While the server cannot
 * know the record, the edit goes into its waiting create, and a delete takes the create back. Once the create may
 * have arrived, even if only its answer was lost, the edit waits behind it: otherwise the server would keep what was
 * deleted here.
 */
async function queueUnsyncedEdit(
  tx: WriteTransaction,
  record: TableRow,
  edit: UnsyncedEdit,
  now: string,
): Promise<void> {
  const { entities, action, localId, data, create, is_apart } = edit
  // The server books the first goods of a new product itself, under an id of its own.
  const isOfServer = record._initial_from_product_create === true
  const creates = await readEntries(tx, entities, ['create'], localId)
  const unsent = creates.find(isUnknownToServer)
  if (unsent && !is_apart) {
    announceQueued(tx, record, { ...changeOf(edit), local_id: localId })
    const edits = await readWaitingEdits(tx, entities, localId)
    const waiting = edits.filter(entry => action === 'delete' || !entry.is_apart)
    for (const entry of waiting) tx.delete('outbox', entry.id)
    if (action === 'delete') return tx.delete('outbox', unsent.id)
    const merged = Object.assign({}, unsent.data, ...waiting.map(entry => entry.data), data)
    // What is known of earlier sends is about other data, and would keep the next edit out.
    const { last_sent_at, server_result, error, error_status, reason, ...kept } = unsent
    const times = { updated_at: now, clock: readClock() }
    tx.put('outbox', { ...kept, data: merged, status: 'pending', ...times, push_unack_count: 0 })
  } else if (creates.length === 0 && create && action !== 'delete') {
    queueChange(tx, record, create, now)
  } else if (creates.length > 0 || !isOfServer) {
    const behind = { entity_id: `temp-${localId}`, local_id: localId, _depends_on_local_id: localId }
    queueChange(tx, record, { ...changeOf(edit), ...behind }, now)
  }
}

/** Lets the edits go that waited for the id which the server has now given to their record. */
export async function releaseWaitingEdits(
  tx: WriteTransaction,
  { entities, localId }: Pick<UnsyncedEdit, 'entities' | 'localId'>,
  serverId: number,
  now: string,
): Promise<void> {
  for (const entry of await readWaitingEdits(tx, entities, localId)) {
    tx.put('outbox', { ...entry, entity_id: serverId, status: 'pending', error: null, updated_at: now })
  }
}

/** Never sent, or sent and refused. A duplicate key is no refusal: it says that the server has the record. */
export function isUnknownToServer(create: OutboxEntry): boolean {
  if (create.status === 'pending') return !create.last_sent_at
  if (create.status !== 'error') return false
  const refusal = isRecord(create.server_result) ? errorDetailText(create.server_result.error) : ''
  return !create.last_sent_at || (refusal !== '' && !DUPLICATE_KEY_ERROR_RE.test(refusal))
}

async function readWaitingEdits(
  tx: WriteTransaction,
  entities: readonly string[],
  localId: string,
): Promise<OutboxEntry[]> {
  const edits = await readEntries(tx, entities, ['update', 'delete'], localId)
  return edits.filter(
    ({ status, entity_id }) => (status === 'pending' || status === 'error') && !isServerId(entity_id),
  )
}

async function readEntries(
  tx: WriteTransaction,
  entities: readonly string[],
  actions: readonly OutboxEntry['action'][],
  localId: string,
): Promise<OutboxEntry[]> {
  const keys = entities.flatMap(entity => actions.map(action => [entity, action, localId]))
  const found = await Promise.all(
    keys.map(key => tx.getAllByIndex<OutboxEntry>('outbox', 'entity_action_local', key)),
  )
  return found.flat().sort((a, b) => a.id - b.id)
}
