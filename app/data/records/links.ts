import type { Link, LocalIdField } from '../../../common/records/fields/link'
import { isServerId } from '../../../common/records/ids'
import { localIdField } from '../../../common/records/kinds'
import { serverIdOf } from '../../storage/database/records'

/** Any record, of which only the ids matter. */
export interface Identified {
  id?: unknown
  server_id?: unknown
  local_id?: string | null
}

/** For keys of lists and for selections: it stays the same when the server's id arrives. */
export function keyOf(record: Identified): string {
  return record.local_id || String(serverIdOf(record))
}

/** Both fields by which a record names another one, also one that the server does not know yet. Null unlinks. */
export function linkTo<Field extends `${string}_id`>(field: Field, record: Identified | null | undefined) {
  const link = {
    [field]: (record && serverIdOf(record)) || null,
    [localIdField(field)]: record?.local_id || null,
  }
  // Computed keys lose their names.
  return link as Required<Link<Field>>
}

/** Whether the row names this record in `field`. Either of the two may have got the server's id first. */
export function isLinked<Row extends object, Field extends keyof Row & `${string}_id`>(
  row: Row & { [Name in LocalIdField<Field>]?: unknown },
  field: Field,
  record: Identified | null | undefined,
): boolean {
  if (!record) return false
  const id = serverIdOf(record)
  if (id && isServerId(row[field])) return Number(row[field]) === id
  return Boolean(record.local_id) && Reflect.get(row, localIdField(field)) === record.local_id
}

/** Sorts many rows once by whom they name in `field`; the returned function gives those of one record. */
export function groupByLink<Row extends object, Field extends keyof Row & `${string}_id`>(
  rows: readonly (Row & { [Name in LocalIdField<Field>]?: unknown })[],
  field: Field,
): (record: Identified) => Row[] {
  const groups = new Map<string, (typeof rows)[number][]>()
  for (const row of rows) {
    for (const id of [row[field], Reflect.get(row, localIdField(field))].filter(Boolean)) {
      const group = groups.get(String(id))
      if (group) group.push(row)
      else groups.set(String(id), [row])
    }
  }
  return record => {
    const named = [serverIdOf(record), record.local_id].flatMap(id => groups.get(String(id)) ?? [])
    return [...new Set(named)].filter(row => isLinked<Row, Field>(row, field, record))
  }
}
