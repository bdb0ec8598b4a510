import { newLocalId } from '../../../common/records/ids'
import type { Kind } from '../../../common/records/kinds'
import { nowIsoUtc } from '../../../common/time/time'
import type { UserContext } from '../../auth/scope'
import { emitAppEvent, onAppEvent } from '../../foundation/events'
import { recordKey, serverIdOf } from '../../storage/database/records'
import type { TableRow } from '../../storage/database/schema'
import type { WriteTransaction } from '../../storage/database/writeTogether'
import { queueChange } from '../../storage/outbox/outbox'

const LONGEST_WAIT_MS = 8_000

/** Stores a new record of `tables` and queues it for the server under its entity's name. */
export function createRecord<Fields extends object>(
  tx: WriteTransaction,
  kind: Kind,
  entity: string,
  fields: Fields,
  { business_id, branch_id, user_id: created_by }: UserContext,
  sendOnly: object = {},
) {
  const now = nowIsoUtc()
  const local_id = newLocalId()
  const shop = { business_id, branch_id }
  const row = {
    pk: recordKey(kind, null, local_id),
    table: kind,
    entity: kind,
    server_id: null,
    id: null,
    local_id,
    ...shop,
    ...fields,
    created_by,
    created_at: now,
    updated_at: now,
    _local_updated_at: now,
  }
  tx.put('tables', row)
  const data = { ...fields, ...sendOnly, ...shop, created_by }
  queueChange(tx, { entity, action: 'create', entity_id: null, local_id, data }, now)
  return row
}

/** Tells screens, sync and the other tills of a stored change. */
export function announceRecord(
  row: TableRow,
  entity: string,
  action: 'create' | 'update' | 'delete',
  data: object,
): void {
  const { business_id, branch_id, local_id = null } = row
  const entity_id = serverIdOf(row) || null
  emitAppEvent('outboxChange', { count: 1 })
  emitAppEvent('changeCommitted', {
    entity,
    action,
    entity_id: entity_id ?? local_id,
    local_id,
    data: { ...data, business_id, branch_id },
  })
}

/** Resolves once the next push has ended, however it ended. Ask before the change is announced that starts it. */
export function nextPush(): Promise<void> {
  if (!navigator.onLine) return Promise.resolve()
  return new Promise(resolve => {
    const end = () => {
      stop()
      clearTimeout(timer)
      resolve()
    }
    const stop = onAppEvent('outboxChange', detail => {
      if (detail?.pushFinished) end()
    })
    const timer = setTimeout(end, LONGEST_WAIT_MS)
  })
}
