import { newLocalId } from '../../../common/records/ids'
import { KINDS, type Kind } from '../../../common/records/kinds'
import { nowIsoUtc } from '../../../common/time/time'
import type { UserContext } from '../../auth/scope'
import { recordKey } from '../../storage/database/records'
import type { WriteTransaction } from '../../storage/database/writeTogether'
import { queueChange } from '../../storage/outbox/queueChange'

const QUEUED_AS_TABLE: readonly Kind[] = [
  'cash_registers',
  'pos_v3_payment_methods',
  'pos_v3_printers',
  'timecards',
]

/** The names under which changes of a kind may lie in the outbox; new ones get the first. */
export function entitiesOf(kind: Kind): [string, ...string[]] {
  const [singular, ...others] = KINDS[kind].pushedAs ?? []
  if (!singular) throw new Error(`Only the server writes ${kind}`)
  return QUEUED_AS_TABLE.includes(kind) ? [kind, singular, ...others] : [singular, kind, ...others]
}

/** Stores a new record and queues it, for the few writers that need the whole transaction. Others use `saveRecords`. */
export function createRecord<Fields extends object>(
  tx: WriteTransaction,
  kind: Kind,
  fields: Fields,
  { business_id, branch_id, user_id: created_by }: UserContext,
  sendOnly: Record<string, unknown> = {},
) {
  const now = nowIsoUtc()
  const local_id = newLocalId()
  // An advance belongs to the month in which it was paid, however late this device or the server hears of it.
  const isDated = kind === 'salary_payments'
  const created_at = (isDated && 'created_at' in fields && String(fields.created_at)) || now
  const record = { business_id, branch_id, ...fields, created_by, created_at, updated_at: now }
  const ids = { pk: recordKey(kind, null, local_id), server_id: null, id: null, local_id }
  const row = { ...ids, table: kind, entity: kind, ...record, _local_updated_at: now }
  tx.put('tables', row)
  const [entity] = entitiesOf(kind)
  const change = { entity, action: 'create', entity_id: null, local_id } as const
  const ownTime = isDated && { created_at }
  queueChange(tx, row, { ...change, data: { ...fields, ...ownTime, ...sendOnly } }, now)
  return row
}
