import type { KindFields } from '../../../common/records/fields/kindFields'
import { isServerId } from '../../../common/records/ids'
import { KINDS } from '../../../common/records/kinds'
import { Refusal } from '../../../common/refusal'
import { nowIsoUtc } from '../../../common/time/time'
import { getCurrentUserContext, type UserContext } from '../../auth/scope'
import { serverIdOf } from '../../storage/database/records'
import type { TableRow } from '../../storage/database/schema'
import { type WriteTransaction, writeTogether } from '../../storage/database/writeTogether'
import { queueRecordEdit } from '../../storage/outbox/unsyncedEdits'
import type { Identified } from './links'
import type { RecordOf } from './listRecords'
import { announceRecord, createRecord } from './saveRecord'
import { findShopRow, readShopRows } from './shopRows'

type Kind = keyof KindFields

/** A record, however old the copy; its `keyOf`; or its server id. */
export type RecordRef = Identified | string | number

/** Refuses fields that `Known` lacks, also where they come in a variable or a spread. */
type Only<Given, Known> = Given & { [Name in Exclude<keyof Given, keyof Known>]: never }

interface SendOptions {
  /** Goes to the server with the change and never lies on the record: a PIN, a password. */
  sendOnly?: Record<string, unknown>
}

/** The records of the signed-in shop within one transaction. What was written is seen by the next read. */
export interface Records {
  get<K extends Kind>(kind: K, ref: RecordRef): Promise<RecordOf<K> | null>
  list<K extends Kind>(kind: K): Promise<RecordOf<K>[]>
  create<K extends Kind, Given extends KindFields[K]>(
    kind: K,
    fields: Only<Given, KindFields[K]>,
    options?: SendOptions,
  ): Promise<RecordOf<K>>
  /** Changes the given fields and no others. Refuses when the record is gone. */
  update<K extends Kind, Given extends Partial<KindFields[K]>>(
    kind: K,
    ref: RecordRef,
    fields: Only<Given, KindFields[K]>,
    options?: SendOptions,
  ): Promise<RecordOf<K>>
  /** Does nothing when the record is gone already. */
  remove(kind: Kind, ref: RecordRef, options?: SendOptions): Promise<void>
}

/**
 * Stores all that `work` writes together with its changes for the server, or nothing: a `Refusal` thrown in it leaves
 * no trace. Inside `work` await only `records`: during any other wait the database would end the transaction.
 *
 *     await saveRecords(async records => {
 *       const supplier = await records.create('suppliers', { supplier_name })
 *       await records.update('supplier_bills', bill, linkTo('supplier_id', supplier))
 *     })
 */
export async function saveRecords<Result>(
  work: (records: Records) => Result | Promise<Result>,
): Promise<Result> {
  const context = await getCurrentUserContext()
  const announcements: (() => void)[] = []
  const result = await writeTogether(
    ['tables', 'outbox'],
    tx => work(recordsOf(tx, context, announcements)),
    {
      durability: 'strict',
      failure: 'The change could not be saved on this device',
    },
  )
  for (const announce of announcements) announce()
  return result
}

function recordsOf(tx: WriteTransaction, context: UserContext, announcements: (() => void)[]): Records {
  const get = <K extends Kind>(kind: K, ref: RecordRef) =>
    findShopRow<RecordOf<K>>(kind, idsOf(ref), context, tx)

  async function edit(kind: Kind, stored: TableRow, action: 'update' | 'delete', data: object, secrets = {}) {
    const now = nowIsoUtc()
    const deletion = action === 'delete' && { deleted_at: now }
    const edited = { ...stored, ...data, ...deletion, updated_at: now, _local_updated_at: now }
    if (deletion && !serverIdOf(stored)) tx.delete('tables', stored.pk)
    else tx.put('tables', edited)
    const entities = [entityOf(kind), kind] as const
    await queueRecordEdit(tx, stored, { entities, action, data: { ...data, ...secrets } }, now)
    announcements.push(() => announceRecord(edited, entities[0], action, data))
    return edited
  }

  return {
    get,
    list: kind => readShopRows(kind, context, tx),
    async create<K extends Kind>(kind: K, fields: object, { sendOnly }: SendOptions = {}) {
      const row = createRecord(tx, kind, entityOf(kind), fields, context, sendOnly)
      announcements.push(() => announceRecord(row, entityOf(kind), 'create', fields))
      return row as unknown as RecordOf<K> // the envelope around the fields of its kind
    },
    async update<K extends Kind>(kind: K, ref: RecordRef, fields: object, { sendOnly }: SendOptions = {}) {
      const stored = await get<Kind>(kind, ref)
      if (!stored) throw new Refusal('This was deleted in the meantime, so it cannot be changed.')
      const given = Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined))
      return (await edit(kind, stored, 'update', given, sendOnly)) as unknown as RecordOf<K> // as above
    },
    async remove(kind, ref, { sendOnly } = {}) {
      const stored = await get(kind, ref)
      if (stored) await edit(kind, stored, 'delete', {}, sendOnly)
    },
  }
}

function idsOf(ref: RecordRef): Identified {
  if (typeof ref === 'object') return ref
  return isServerId(ref) ? { id: ref } : { local_id: String(ref) }
}

function entityOf(kind: Kind): string {
  const entity = KINDS[kind].pushedAs?.[0]
  if (!entity) throw new Error(`Only the server writes ${kind}`)
  return entity
}
