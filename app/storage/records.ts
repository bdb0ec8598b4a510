import { isServerId } from '../../common/ids'
import type { TableRow } from './schema'

/** A record as screens get it: without the fields that only storage needs. */
export function stripStoreFields<Row extends object>(row: Row): Partial<Row> {
  const { pk, _local_updated_at, entity, table, ...fields } = row as Partial<TableRow> // any record may have them
  return fields as Partial<Row>
}

/** The number that the server gave a record; 0 while it does not know it. */
export function serverIdOf(row: { server_id?: unknown; id?: unknown }): number {
  return Number([row.server_id, row.id].find(isServerId) ?? 0)
}
