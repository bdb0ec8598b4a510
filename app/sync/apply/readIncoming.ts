import { isMovementSynced } from '../../../common/records/fingerprints'
import { isServerId } from '../../../common/records/ids'
import { resolveChangeTable } from '../../../common/records/tableNames'
import { nowIsoUtc } from '../../../common/time/time'
import type { Row } from '../../data/merge/overlay'
import { firstIsoTimestamp, isProvisionalId } from '../../data/received/changes'

/** One changed record, as the change stream, another till, an answer or a repair brings it. */
export interface ServerRow {
  /** The kind, by its table or in the singular. */
  entity: string
  /** The server's id, or the local id of a record that the server does not know yet. */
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
/** Only the server says who may do what. */
const NEVER_RELAYED = ['users', 'business_users', 'user_permissions']

/** The record that a row is about, and the lines that a relayed sale brings along; nothing for a row to be left out. */
export function readIncoming(row: ServerRow, road: Road): IncomingRow[] {
  const { entity, entity_id, timestamp, received_at: receivedAt } = row
  const action = String(row.action ?? '').toLowerCase()
  if (!entity || !action || !entity_id) {
    console.warn('[Sync] Invalid change, skipping:', { entity, action, entity_id })
    return []
  }
  const table = resolveChangeTable(row).tableName
  const data = row.data ?? {}
  const isRelay = road === 'relay'
  if (action !== 'delete' && !row.data) return []
  if (isRelay && NEVER_RELAYED.includes(table)) return []
  if (table === 'stock_movements' && !isMovementSynced(data)) return []

  const isProvisional = isProvisionalId(entity_id, data)
  const id = [entity_id, data.server_id].map(value => (isServerId(value) ? Number(value) : null))
  const incoming: IncomingRow = {
    table,
    id: isProvisional ? null : (id[0] ?? id[1] ?? null),
    localId: textOf(data.local_id) ?? (isProvisional ? textOf(entity_id) : null),
    action,
    fields: {
      ...withoutPrivateFields(data, isRelay),
      ...(road !== 'answer' && { updated_at: firstIsoTimestamp(data.updated_at, timestamp) }),
    },
    receivedAt,
  }
  return isRelay && table === 'sales' ? withLines(incoming) : [incoming]
}

const textOf = (value: unknown) => (value ? String(value) : null)

function withoutPrivateFields(data: Row, isRelay: boolean): Row {
  // Marks that begin with an underscore are notes of the device that set them; the server sends some on purpose.
  const isKept = (field: string) =>
    !SECRETS.includes(field) && field !== '_p2p_provisional' && !(isRelay && field.startsWith('_'))
  return Object.fromEntries(Object.entries(data).filter(([field]) => isKept(field)))
}

/** A new sale of another till can be opened here before the server's lines come and take their places. */
function withLines(sale: IncomingRow): IncomingRow[] {
  const { items, cart, cart_data, ...fields } = sale.fields
  const lines: unknown = items ?? cart
  if (sale.action !== 'create' || !Array.isArray(lines)) return [{ ...sale, fields }]
  const { id, localId, receivedAt } = sale
  const { sale_number, business_id, branch_id, created_at = nowIsoUtc(), updated_at } = fields
  const shared = { sale_number, business_id, branch_id, created_at, updated_at }
  const lineRows = lines.map((line: Row, position) => ({
    table: 'sale_items',
    id: null,
    localId: textOf(line.local_id) ?? `${localId ?? id}-item-${position}`,
    action: 'create',
    fields: { ...line, ...shared, sale_id: id, local_sale_id: localId },
    receivedAt,
  }))
  return [{ ...sale, fields }, ...lineRows]
}
