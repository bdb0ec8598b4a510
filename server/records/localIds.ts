import { isServerId } from '../../common/records/ids'
import { KINDS, type Kind, localIdField, type ShopRecord } from '../../common/records/kinds'
import { oneOf, prepared, type Queries } from '../database/database'
import { findRecord, RECORD_COLUMNS, type RecordRow, tableOf, toRecord } from './read'
import type { RecordWriter } from './write'

/** The records that devices know by these local ids, deleted ones included. */
export async function findByLocalIds(
  queries: Queries,
  kind: Kind,
  businessId: number,
  localIds: string[],
): Promise<Map<string, ShopRecord>> {
  if (localIds.length === 0) return new Map()
  const rows = await queries.query<RecordRow & { known_as: string }>(
    prepared(`select ${RECORD_COLUMNS}, local_id as known_as from ${tableOf(kind)}
      where business_id = $2 and local_id ${oneOf('$3', 'text')}
     union all
     select ${RECORD_COLUMNS}, known_as from ${tableOf(kind)}
       join (select id, local_id as known_as from record_aliases
              where kind = $1 and business_id = $2 and local_id ${oneOf('$3', 'text')}) alias using (id)
      where business_id = $2`),
    [kind, businessId, localIds],
  )
  return new Map(rows.map(row => [row.known_as, toRecord<'sales'>(row)]))
}

/** From now on this local id, too, means the record. */
export async function addLocalId(
  records: RecordWriter,
  kind: Kind,
  { business_id, id }: Pick<ShopRecord, 'business_id' | 'id'>,
  localId: string | null | undefined,
): Promise<void> {
  if (!localId) return
  await records.query(
    'insert into record_aliases (business_id, kind, local_id, id) values ($1, $2, $3, $4) on conflict do nothing',
    [business_id, kind, localId, id],
  )
}

interface Reference {
  field: string
  kind: Kind
  localId: string
}

/** What a record names by a local id only. Some devices write that id, with or without "temp-", into the id's field. */
function localReferences(kind: Kind, fields: Record<string, unknown>): Reference[] {
  return Object.entries(KINDS[kind].refersTo ?? {}).flatMap(([field, referred]) => {
    const localId = fields[localIdField(field)] || fields[field]
    if (isServerId(fields[field]) || typeof localId !== 'string') return []
    return [{ field, kind: referred, localId: localId.replace(/^temp-/, '') }]
  })
}

/** Puts the server's id beside, or in place of, each local id that the server knows. */
export async function resolveReferences(
  queries: Queries,
  businessId: number,
  rows: { kind: Kind; fields: Record<string, unknown> }[],
): Promise<void> {
  const references = rows.flatMap(({ kind, fields }) =>
    localReferences(kind, fields).map(reference => ({ ...reference, fields })),
  )
  for (const kind of new Set(references.map(reference => reference.kind))) {
    const ofKind = references.filter(reference => reference.kind === kind)
    const known = await findByLocalIds(
      queries,
      kind,
      businessId,
      ofKind.map(({ localId }) => localId),
    )
    for (const { field, localId, fields } of ofKind) {
      const id = known.get(localId)?.id
      if (id) fields[field] = id
    }
  }
}

/** Remembers what these stored records still name by a local id only: sales arrive before their new customers. */
export async function awaitReferences(
  records: RecordWriter,
  rows: { kind: Kind; record: ShopRecord }[],
): Promise<void> {
  const waiting = rows.flatMap(({ kind, record }) =>
    localReferences(kind, record).map(reference => ({
      business_id: record.business_id,
      refers_to: reference.kind,
      local_id: reference.localId,
      kind,
      id: record.id,
      field: reference.field,
    })),
  )
  if (waiting.length === 0) return
  records.hasWaiting = true
  await records.query(
    `insert into waiting_references
     select * from json_populate_recordset(null::waiting_references, $1) on conflict do nothing`,
    [JSON.stringify(waiting)],
  )
}

/**
 * New records give their id to those that have waited for it. `onLinked` hears of each, for what could not be done
 * without the id.
 */
export async function linkWaiting(
  records: RecordWriter,
  created: { kind: Kind; localId: string; id: number }[],
  businessId: number,
  onLinked: (kind: Kind, before: ShopRecord, after: ShopRecord) => Promise<unknown>,
): Promise<void> {
  const linked = await records.query<{
    kind: Kind
    id: number
    field: string
    local_id: string
    new_id: number
  }>(
    `delete from waiting_references waiting
      using json_to_recordset($2) as new (kind text, "localId" text, id bigint)
      where business_id = $1 and refers_to = new.kind and local_id = new."localId"
      returning waiting.kind, waiting.id, waiting.field, waiting.local_id, new.id as new_id`,
    [businessId, JSON.stringify(created)],
  )
  for (const { kind, id, field, local_id, new_id } of linked) {
    // It may have been moved to another record, or taken off this one, while it waited.
    const before = await findRecord(records, kind as 'sales', businessId, id)
    const references = before ? localReferences(kind, before) : []
    if (!references.some(one => one.field === field && one.localId === local_id)) continue
    const after = await records.update(kind as 'sales', { business_id: businessId, id }, { [field]: new_id })
    await onLinked(kind, { ...after, [field]: null }, after)
  }
}
