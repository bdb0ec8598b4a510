import { isMovementSynced } from '../../../common/records/fingerprints'
import { isServerId } from '../../../common/records/ids'
import { resolveChangeTable } from '../../../common/records/tableNames'
import type { Row } from '../../data/merge/overlay'
import { firstIsoTimestamp } from '../../data/received/changes'

/** One changed record, as the change stream, another till, an answer or a repair brings it. */
export interface ServerRow {
  /** The kind, by its table or in the singular. */
  entity: string
  /** The server's id, or the local id of a record that the server does not know. */
  entity_id: number | string
  /** "create", "update" or "delete". */
  action: string
  data?: Row | null
  timestamp?: string | null
  relay_id?: unknown
  /** When a relay came in or a record was asked for, by `performance.now()`: the stream may have overtaken it. */
  received_at?: number
}

/**
 * A relay comes from another till, which may know less than the server; everything else is the server's word. A repair
 * also removes copies of a record that lie under other keys. An answer only adds to a record that is here: the change
 * stream may have brought something newer by the time that the answer arrives. The truth was asked for after a change
 * came to nothing: of the stored record it leaves only what still waits.
 */
export type Road = 'server' | 'repair' | 'relay' | 'answer' | 'truth'

export interface IncomingRow {
  table: string
  /** Null while the server does not know the record. */
  id: number | null
  localId: string | null
  action: string
  fields: Row
  receivedAt?: number
}

/** They have no business on a device, whoever sends them. */
const SECRETS = ['password', 'password_hash', 'pos_cashier_pin']

/** The record that a row is about; nothing for a row to be left out. */
export function readIncoming(row: ServerRow, road: Road): IncomingRow[] {
  const { entity, entity_id, timestamp, received_at: receivedAt } = row
  const action = String(row.action ?? '').toLowerCase()
  if (!entity || !action || !entity_id) {
    console.warn('[Sync] Invalid change, skipping:', { entity, action, entity_id })
    return []
  }
  const table = resolveChangeTable(row).tableName
  const data = row.data ?? {}
  if (action !== 'delete' && !row.data) return []
  if (table === 'stock_movements' && !isMovementSynced(data)) return []

  return [
    {
      table,
      id: isServerId(entity_id) ? Number(entity_id) : null,
      localId: data.local_id ? String(data.local_id) : null,
      action,
      fields: {
        ...withoutPrivateFields(data, road === 'relay'),
        ...(road !== 'answer' && { updated_at: firstIsoTimestamp(data.updated_at, timestamp) }),
      },
      receivedAt,
    },
  ]
}

function withoutPrivateFields(data: Row, isRelay: boolean): Row {
  // Marks that begin with an underscore are notes of the device that set them; the server sends some on purpose.
  const isKept = (field: string) => !SECRETS.includes(field) && !(isRelay && field.startsWith('_'))
  return Object.fromEntries(Object.entries(data).filter(([field]) => isKept(field)))
}
