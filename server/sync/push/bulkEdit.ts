/*
 * Applies a batch of updates to products and stock movements within one write. Each sent change
 * becomes an Edit, cut down to the fields that may be changed here. The steps share these Edit
 * objects and alter their fields in place: clashing fields are taken out, then names are filled
 * in, and what remains is merged for each record and stored. The answer is kept under the business
 * and batch id, where a repeated request finds it before anything else happens.
 */
import type { Kind, ShopRecord } from '../../../common/records/kinds'
import { hasBranchAccess } from '../../../common/staff/permissions'
import type { Member } from '../../accounts/rights'
import type { Session } from '../../accounts/sessions'
import type { Database, Queries } from '../../database/database'
import { Refusal } from '../../http/refusal'
import type { Fields } from '../../records/effects/effects'
import { keptName } from '../../records/effects/formerPrice'
import { awaitReferences, resolveReferences } from '../../records/localIds'
import { findRecords } from '../../records/read'
import { type RecordWriter, writeRecords } from '../../records/write'
import { type Change, readChange, type SentChange } from './changes'
import { conflictingFields, pick, readHistories, rememberChanges } from './fieldEdits'
import { answerOf, applied, type Outcome, type PushAnswer, tellNewest } from './outcome'
import { requireSender, requireWriter } from './work'

/**
 * A field not listed here is dropped without an error. The keys also define EditableKind, so a new
 * kind needs its entry here as well as in the check of readEdit.
 */
const EDITABLE = {
  products: [
    'category_id',
    'category_local_id',
    'supplier_id',
    'supplier_local_id',
    'brand',
    'product_name',
    'variant_name',
  ],
  stock_movements: ['supplier_id', 'supplier_local_id', 'bill_id', 'supplier_bill_local_id'],
} satisfies Partial<Record<Kind, string[]>>
type EditableKind = keyof typeof EDITABLE

/**
 * One edit of many products, with the movements that brought them in: all or nothing. The same batch again gets the
 * same answer and does not undo what was edited since. What another device has edited since it was made stays, too.
 */
export async function editProducts(
  database: Database,
  session: Session,
  { batchId, deviceId, clockAheadInMs }: Batch,
  sent: SentChange[],
): Promise<PushAnswer> {
  // Reading throws on the first change that cannot be used, before the write begins, so one bad
  // change refuses the whole batch.
  const changes = sent.map(one => readEdit(one, session, clockAheadInMs))
  // An empty batch is answered at once, without a member lookup or a write.
  const businessId = changes[0]?.place.business_id
  if (businessId === undefined) return answerOf([])
  // Membership, the write and the stored answer all go by a single business id.
  if (changes.some(change => change.place.business_id !== businessId))
    throw new Refusal(422, 'One edit can only change products of one business.')
  const member = await requireSender(database, session, businessId, deviceId)
  for (const change of changes) requireWriter({ member }, change)

  return writeRecords(database, businessId, async records => {
    const [earlier] = await records.query<{ answer: PushAnswer }>(
      'select answer from bulk_edits where business_id = $1 and batch_id = $2',
      [businessId, batchId],
    )
    if (earlier) return earlier.answer

    // Has to come before the steps that read category_id and supplier_id from the changes.
    await resolveReferences(records, businessId, changes)
    const products = await findEdited(records, member, 'products', changes)
    const movements = await findEdited(records, member, 'stock_movements', changes)
    // Must run before the names are filled in. If another device's category_id wins, it is gone
    // from the edit and no category_name is added; the other way round, the new name would be
    // stored beside the old id.
    const outcomes = await keepNewerEdits(records, businessId, products, changes, deviceId)
    await nameReferences(records, businessId, changes)
    for (const [kind, found] of [['products', products] as const, ['stock_movements', movements] as const]) {
      const edits = editsOf(changes.filter(change => change.kind === kind))
      const updates = found.map(record => {
        const edit = edits.get(record.id) ?? {}
        // Spread last below, so what keptName returns wins over the edit.
        const kept = kind === 'products' ? keptName(records, record, edit, session.person.id) : {}
        return { record, changes: { ...edit, ...kept } }
      })
      const stored = await records.updateAll(kind, updates)
      await awaitReferences(
        records,
        stored.map(record => ({ kind, record })),
      )
      // Remembers the names of the fields left in each edit, together with the device. Fields lost
      // to a newer edit were deleted before and are not recorded as changed by this one.
      await rememberChanges(
        records,
        businessId,
        [...edits].map(([id, fields]) => ({ id, key: batchId, names: Object.keys(fields), by: deviceId })),
      )
    }
    tellNewest(outcomes)
    const answer = answerOf(outcomes)
    // The sender gets the full answer now; a repeated request may get the shortened one.
    const kept = JSON.stringify(withShortConflicts(answer))
    records.rewritten += Buffer.byteLength(kept)
    // The delete runs although the insert never reads from it. So each new batch clears its own
    // business's old answers, and a batch sent again after that is no longer recognised.
    await records.query(
      `with forgotten as (delete from bulk_edits where business_id = $1 and done_at < now() - interval '30 days')
       insert into bulk_edits (business_id, batch_id, answer) values ($1, $2, $3)`,
      [businessId, batchId, kept],
    )
    return answer
  })
}

/** As it is kept for a month: a short edit can clash with long names a hundred times. */
const LONGEST_ANSWER = 10_000

function withShortConflicts(answer: PushAnswer): PushAnswer {
  // Measured in characters of the JSON text. Above the limit the conflicts stay listed, but
  // without the values of either side.
  if (JSON.stringify(answer).length <= LONGEST_ANSWER) return answer
  const conflicts = answer.conflicts.map(conflict => ({ ...conflict, server_data: {}, local_data: {} }))
  return { ...answer, conflicts }
}

interface Batch {
  batchId: string
  deviceId: string | null
  clockAheadInMs: number
}

async function findEdited(queries: Queries, member: Member, kind: EditableKind, changes: Edit[]) {
  const edited = changes.filter(change => change.kind === kind)
  // Each record counts once: changes to 7, 7 and 9 give two ids. Otherwise the comparison of
  // lengths below would refuse a batch that names a record twice.
  const ids = [...new Set(edited.map(change => change.serverId))]
  const businessId = edited[0]?.place.business_id
  // Without changes of this kind nothing is queried, and the empty list passes both checks.
  const found = businessId ? await findRecords(queries, kind, businessId, ids) : []
  // A single missing or deleted record refuses the whole batch.
  if (found.length < ids.length || found.some(record => record.deleted_at))
    throw new Refusal(
      422,
      'Some of these products are not here any more. Please reload the list and try again.',
    )
  // Goes by the branch stored with the record, not by the one the device sent. A record without a
  // branch passes.
  if (found.some(({ branch_id }) => branch_id !== null && !hasBranchAccess(member, branch_id)))
    throw new Refusal(403, 'You do not have access to this branch.')
  return found
}

/** Takes out of each change what another device has edited since, and says so in its outcome. */
async function keepNewerEdits(
  records: RecordWriter,
  businessId: number,
  products: ShopRecord[],
  changes: Edit[],
  deviceId: string | null,
): Promise<Outcome[]> {
  const byId = new Map(products.map(record => [record.id, record]))
  const histories = await readHistories(records, businessId, [...byId.keys()])
  // Gives one outcome for each change, in the order sent.
  return changes.map(change => {
    const [record, history] = [byId.get(change.serverId), histories.get(change.serverId)]
    const kept = record && history ? conflictingFields(history, record, change, deviceId) : []
    if (!record || kept.length === 0) return applied(change.sent)
    // Both sides are picked before the loop below deletes these fields from the change.
    const [stored, wanted] = [pick(record, kept), pick(change.fields, kept)]
    for (const name of kept) delete change.fields[name]
    // Still counts as applied, since the other fields go through. The conflict tells what stayed,
    // what was wanted and when the record was last updated.
    return applied(change.sent, { conflict: { stored, wanted, storedAt: record.updated_at } })
  })
}

type Edit = Change & { kind: EditableKind; serverId: number }

function readEdit(sent: SentChange, session: Session, clockAheadInMs: number): Edit {
  const change = readChange(sent, session, clockAheadInMs)
  const { kind, action, serverId } = change
  // A record known just by its local id is refused too, as there is no stored row to compare with.
  if ((kind !== 'products' && kind !== 'stock_movements') || action !== 'update' || serverId === null)
    throw new Refusal(422, 'This edit can only change products that are saved on the server.')
  const names: string[] = EDITABLE[kind]
  // An edit with brand and created_at keeps just brand. It may end up with no fields at all and is
  // not refused for that.
  const fields = Object.fromEntries(Object.entries(change.fields).filter(([name]) => names.includes(name)))
  return { ...change, kind, serverId, fields }
}

/** Products carry the names of their category and supplier. What the device believed them to be does not count. */
async function nameReferences(queries: Queries, businessId: number, changes: Edit[]): Promise<void> {
  for (const [field, kind, name] of [
    ['category_id', 'categories', 'category_name'],
    ['supplier_id', 'suppliers', 'supplier_name'],
  ] as const) {
    // Undefined means that the edit leaves the reference alone. Null means that it was cleared,
    // and that has to clear the name too.
    const edited = changes.filter(change => change.kind === 'products' && change.fields[field] !== undefined)
    if (edited.length === 0) continue
    // Column key and table name come from the constant list above; the ids are passed as
    // parameters.
    const rows = await queries.query<{ id: number; name: string }>(
      `select id, data->>'${name}' as name from ${kind} where business_id = $1 and id = any($2)`,
      [businessId, [...new Set(edited.map(change => Number(change.fields[field])))]],
    )
    const names = new Map(rows.map(row => [row.id, row.name]))
    // A cleared reference becomes Number(null) = 0, which matches no row, so its name is set to
    // null. The same happens with an id that this business does not have.
    for (const { fields } of edited) fields[name] = names.get(Number(fields[field])) ?? null
  }
}

/** A record may be named more than once. */
function editsOf(changes: Edit[]): Map<number, Fields> {
  const edits = new Map<number, Fields>()
  // Later changes win field by field: brand A, then brand B with category_id 3, gives brand B and
  // category_id 3.
  for (const { serverId, fields } of changes) edits.set(serverId, { ...edits.get(serverId), ...fields })
  return edits
}
