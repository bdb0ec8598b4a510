import type { KindFields } from '../../../common/records/fields/kindFields'
import { isServerId } from '../../../common/records/ids'
import { Refusal } from '../../../common/refusal'
import { nowIsoUtc } from '../../../common/time/time'
import { getCurrentUserContext, type UserContext } from '../../auth/scope'
import { serverIdOf } from '../../storage/database/records'
import type { TableRow } from '../../storage/database/schema'
import { type WriteTransaction, writeTogether } from '../../storage/database/writeTogether'
import { findWaitingDouble } from '../../storage/outbox/doubles'
import { queueRecordEdit } from '../../storage/outbox/unsyncedEdits'
import { createRecord, entitiesOf } from './createRecord'
import type { Identified } from './links'
import type { RecordOf } from './listRecords'
import { findShopRow, readShopRows } from './shopRows'

type Kind = keyof KindFields

/** A record, however old the copy; its `keyOf`; or its server id. */
export type RecordRef = Identified | string | number

/** Refuses fields that `Known` lacks, also where they come in a variable or a spread. */
export type Only<Given, Known> = Given & { [Name in Exclude<keyof Given, keyof Known>]: never }

interface SendOptions {
  /** Goes to the server with the change and never lies on the record: a PIN, a password. */
  sendOnly?: Record<string, unknown>
}

/** The records of the signed-in shop within one transaction. What was written is seen by the next read. */
export interface Records {
  get<K extends Kind>(kind: K, ref: RecordRef): Promise<RecordOf<K> | null>
  list<K extends Kind>(kind: K): Promise<RecordOf<K>[]>
  /** A bill or print job that is saved twice before it is sent is stored once: the first comes back. */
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
  work: (records: Records, tx: WriteTransaction) => Result | Promise<Result>,
): Promise<Result> {
  const context = await getCurrentUserContext()
  return writeTogether(
    ['tables', 'outbox'],
    async tx => {
      const { records, finished } = recordsOf(tx, context)
      const result = await work(records, tx)
      await finished()
      return result
    },
    { durability: 'strict', failure: 'The change could not be saved on this device' },
  )
}

function recordsOf(tx: WriteTransaction, context: UserContext) {
  let last: Promise<unknown> = Promise.resolve()
  /** One step after the other, awaited or not: none builds on a stale reading, and one that fails fails them all. */
  function inTurn<Value>(step: () => Promise<unknown>): Promise<Value> {
    last = last.then(step)
    last.catch(() => {}) // Heard at the end.
    // Rows are stored without types; those of a kind are what `Records` says.
    return last as Promise<Value>
  }
  const find = (kind: Kind, ref: RecordRef) => findShopRow(kind, idsOf(ref), context, tx)

  const records: Records = {
    get: (kind, ref) => inTurn(() => find(kind, ref)),
    list: kind => inTurn(() => readShopRows(kind, context, tx)),
    create: (kind, fields, { sendOnly } = {}) =>
      inTurn(async () => {
        const double = await findWaitingDouble(tx, entitiesOf(kind)[0], { ...context, ...fields })
        const saved = double && (await find(kind, double))
        return saved || createRecord<object>(tx, kind, fields, context, sendOnly)
      }),
    update: (kind, ref, fields, { sendOnly } = {}) =>
      inTurn(async () => {
        const stored = await find(kind, ref)
        if (!stored) throw new Refusal('This was deleted in the meantime, so it cannot be changed.')
        const given = Object.entries(fields).filter(([, value]) => value !== undefined)
        return edit(tx, kind, stored, { action: 'update', fields: Object.fromEntries(given), sendOnly })
      }),
    remove: (kind, ref, { sendOnly } = {}) =>
      inTurn(async () => {
        const stored = await find(kind, ref)
        if (stored) await edit(tx, kind, stored, { action: 'delete', fields: {}, sendOnly })
      }),
  }
  return { records, finished: () => last }
}

interface Edit extends SendOptions {
  action: 'update' | 'delete'
  fields: Record<string, unknown>
}

async function edit(tx: WriteTransaction, kind: Kind, stored: TableRow, { action, fields, sendOnly }: Edit) {
  const now = nowIsoUtc()
  const deletion = action === 'delete' && { deleted_at: now }
  const edited = { ...stored, ...fields, ...deletion, updated_at: now, _local_updated_at: now }
  // What the server knows stays as deleted, so that late news of it finds it so.
  if (deletion && !serverIdOf(stored)) tx.delete('tables', stored.pk)
  else tx.put('tables', edited)
  const data = { ...fields, ...sendOnly }
  await queueRecordEdit(tx, stored, { entities: entitiesOf(kind), action, data, relay: fields }, now)
  return edited
}

export function idsOf(ref: RecordRef): Identified {
  if (typeof ref === 'object') return ref
  return isServerId(ref) ? { id: ref } : { local_id: String(ref) }
}
