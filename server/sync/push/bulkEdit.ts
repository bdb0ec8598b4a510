import type { Kind } from '../../../common/records/kinds'
import { hasBranchAccess } from '../../../common/staff/permissions'
import { requireMember } from '../../accounts/rights'
import type { Session } from '../../accounts/sessions'
import type { Database, Queries } from '../../database/database'
import { Refusal } from '../../http/refusal'
import type { Fields } from '../../records/effects/effects'
import { resolveReferences } from '../../records/localIds'
import { findRecords } from '../../records/read'
import { writeRecords } from '../../records/write'
import { type Change, readChange, type SentChange } from './changes'
import { answerOf, applied, type PushAnswer } from './outcome'
import { requireWriter } from './work'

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
 * same answer and does not undo what was edited since.
 */
export async function editProducts(
  database: Database,
  session: Session,
  batchId: string,
  sent: SentChange[],
): Promise<PushAnswer> {
  const changes = sent.map(one => readEdit(one, session))
  const businessId = changes[0]?.place.business_id
  if (businessId === undefined) return answerOf([])
  if (changes.some(change => change.place.business_id !== businessId))
    throw new Refusal(422, 'One edit can only change products of one business.')
  const member = await requireMember(database, session, businessId)
  for (const change of changes) requireWriter({ member }, change)

  return writeRecords(database, businessId, async records => {
    const [earlier] = await records.query<{ answer: PushAnswer }>(
      'select answer from bulk_edits where business_id = $1 and batch_id = $2',
      [businessId, batchId],
    )
    if (earlier) return earlier.answer

    await resolveReferences(records, businessId, changes)
    await nameReferences(records, businessId, changes)
    for (const kind of ['products', 'stock_movements'] as const) {
      const edits = editsOf(changes.filter(change => change.kind === kind))
      const found = await findRecords(records, kind, businessId, [...edits.keys()])
      if (found.length < edits.size || found.some(record => record.deleted_at))
        throw new Refusal(
          422,
          'Some of these products are not here any more. Please reload the list and try again.',
        )
      if (found.some(({ branch_id }) => branch_id !== null && !hasBranchAccess(member, branch_id)))
        throw new Refusal(403, 'You do not have access to this branch.')
      await records.updateAll(
        kind,
        found.map(record => ({ record, changes: edits.get(record.id) ?? {} })),
      )
    }
    const answer = answerOf(changes.map(({ sent }) => applied(sent)))
    await records.query(
      `with forgotten as (delete from bulk_edits where done_at < now() - interval '30 days')
       insert into bulk_edits (business_id, batch_id, answer) values ($1, $2, $3)`,
      [businessId, batchId, JSON.stringify(answer)],
    )
    return answer
  })
}

type Edit = Change & { kind: EditableKind; serverId: number }

function readEdit(sent: SentChange, session: Session): Edit {
  const change = readChange(sent, session)
  const { kind, action, serverId } = change
  if ((kind !== 'products' && kind !== 'stock_movements') || action !== 'update' || serverId === null)
    throw new Refusal(422, 'This edit can only change products that are saved on the server.')
  const names: string[] = EDITABLE[kind]
  const fields = Object.fromEntries(Object.entries(change.fields).filter(([name]) => names.includes(name)))
  return { ...change, kind, serverId, fields }
}

/** Products carry the names of their category and supplier. What the device believed them to be does not count. */
async function nameReferences(queries: Queries, businessId: number, changes: Edit[]): Promise<void> {
  for (const [field, kind, name] of [
    ['category_id', 'categories', 'category_name'],
    ['supplier_id', 'suppliers', 'supplier_name'],
  ] as const) {
    const edited = changes.filter(change => change.kind === 'products' && change.fields[field] !== undefined)
    if (edited.length === 0) continue
    const rows = await queries.query<{ id: number; name: string }>(
      `select id, data->>'${name}' as name from ${kind} where business_id = $1 and id = any($2)`,
      [businessId, [...new Set(edited.map(change => Number(change.fields[field])))]],
    )
    const names = new Map(rows.map(row => [row.id, row.name]))
    for (const { fields } of edited) fields[name] = names.get(Number(fields[field])) ?? null
  }
}

/** A record may be named more than once. */
function editsOf(changes: Edit[]): Map<number, Fields> {
  const edits = new Map<number, Fields>()
  for (const { serverId, fields } of changes) edits.set(serverId, { ...edits.get(serverId), ...fields })
  return edits
}
