import { isServerId, LONGEST_ID } from '../../common/records/ids'
import { KINDS, type Kind, localIdField, type ShopRecord } from '../../common/records/kinds'
import { oneOf, prepared, type Queries } from '../database/database'
import { findRecord, findRecords, RECORD_COLUMNS, type RecordRow, tableOf, toRecord } from './read'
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
    if (isServerId(fields[field]) || typeof localId !== 'string' || localId.length > LONGEST_ID) return []
    return [{ field, kind: referred, localId: localId.replace(/^temp-/, '') }]
  })
}

/** Tills name so what they give back to a server that may have lost it, and never had a local id. */
export const formerIdOf = (localId: string) =>
  Number(/^recover_[a-z_]+_(\d+)$/.exec(localId)?.[1]) || undefined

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
      const formerId = formerIdOf(localId)
      const record =
        known.get(localId) ?? (formerId && (await findRecord(queries, kind as 'sales', businessId, formerId))) // of any kind
      if (record) fields[field] = record.id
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

/** All tills of the business wait meanwhile. */
const MOST_LINKED = 500

/**
 * New records give their id to those that have waited for it. `onLinked` hears of each, for what could not be done
 * without the id. Where thousands have waited it gives the one to go on `from`, in another transaction.
 */
export async function linkWaiting(
  records: RecordWriter,
  created: { kind: Kind; localId: string; id: number }[],
  businessId: number,
  onLinked: (records: RecordWriter, kind: Kind, before: ShopRecord, after: ShopRecord) => Promise<unknown>,
  from = 0,
): Promise<number | undefined> {
  if (!records.hasWaiting) return undefined
  const linked = await records.query<{
    kind: Kind
    id: number
    field: string
    local_id: string
    new_id: number
  }>(
    `delete from waiting_references waiting
      using (select refers_to, local_id, id, field, new_id from waiting_references
               join json_to_recordset($2) as new (kind text, "localId" text, new_id bigint)
                 on refers_to = new.kind and local_id = new."localId"
              where business_id = $1 and id >= $3 order by id limit ${MOST_LINKED}) first
      where business_id = $1 and waiting.refers_to = first.refers_to and waiting.local_id = first.local_id
        and waiting.id = first.id and waiting.field = first.field
      returning waiting.kind, waiting.id, waiting.field, waiting.local_id, new_id`,
    [businessId, JSON.stringify(created.map(({ id: new_id, ...one }) => ({ ...one, new_id }))), from],
  )
  const keyOf = (id: number, field: string, localId: string) => `${id} ${field} ${localId}`
  const newIds = new Map(linked.map(one => [keyOf(one.id, one.field, one.local_id), one.new_id]))
  for (const kind of new Set(linked.map(one => one.kind))) {
    const ids = linked.flatMap(one => (one.kind === kind ? one.id : []))
    const found = await findRecords(records, kind as 'sales', businessId, ids)
    const updates = found.flatMap(record => {
      // It may have been moved to another record, or taken off this one, while it waited.
      const named = localReferences(kind, record).flatMap(({ field, localId }) => {
        const newId = newIds.get(keyOf(record.id, field, localId))
        return newId ? [[field, newId]] : []
      })
      return named.length > 0 ? [{ record, changes: Object.fromEntries(named) }] : []
    })
    const after = await records.updateAll(kind as 'sales', updates)
    for (const [index, { changes }] of updates.entries()) {
      const record = after[index] as ShopRecord // one for each
      const unnamed = Object.fromEntries(Object.keys(changes).map(field => [field, null]))
      await onLinked(records, kind, { ...record, ...unnamed }, record)
    }
  }
  return linked.length < MOST_LINKED ? undefined : Math.max(...linked.map(({ id }) => id))
}
