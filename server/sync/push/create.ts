import { randomUUID } from 'node:crypto'
import { formatQuantity, formatRupeesCompact, readCents } from '../../../common/money'
import { isServerId } from '../../../common/records/ids'
import type { Kind, ShopRecord } from '../../../common/records/kinds'
import { withinSize } from '../../../common/records/soundRecord'
import { isFullRole } from '../../../common/staff/permissions'
import { wasThere } from '../../accounts/places'
import type { Queries } from '../../database/database'
import { pauses } from '../../http/pauses'
import { Refusal } from '../../http/refusal'
import { withPictureFiles } from '../../pictures/pictureFiles'
import { EFFECTS } from '../../records/effects'
import type { Conflict, Fields } from '../../records/effects/effects'
import { putIntoDrawers } from '../../records/effects/intoDrawers'
import {
  addLocalId,
  awaitReferences,
  findByLocalIds,
  formerIdOf,
  resolveReferences,
} from '../../records/localIds'
import { findRecord } from '../../records/read'
import type { NewRow, RecordWriter } from '../../records/write'
import { type Change, timeOf } from './changes'
import { pick } from './fieldEdits'
import { applied, type Outcome } from './outcome'
import {
  inBranch,
  isSentBy,
  mayPublish,
  mayReach,
  PUBLISHES,
  refuseWipedBranch,
  requireBranch,
  requireWriter,
  type Work,
} from './work'

/**
 * Creates of one kind and business. One that was applied before gives the same answer as then and does nothing. All
 * of them together need about as many statements as one.
 */
export async function createRecords(work: Work, sent: Change[]): Promise<Outcome[]> {
  const changes = sent.map(change => inBranch(work, change))
  const [first] = changes
  if (!first) return []
  const { kind, place } = first
  const { records } = work
  const known = await findByLocalIds(records, kind, place.business_id, localIdsOf(changes))
  // Given back to a server that has not lost it.
  const former = new Set<ShopRecord>()
  for (const localId of localIdsOf(changes)) {
    const id = known.has(localId) ? undefined : formerIdOf(localId)
    const record = id && (await findRecord(records, kind as 'sales', place.business_id, id))
    if (!record || !mayReach(work.member, record, kind)) continue
    known.set(localId, record)
    former.add(record)
  }

  const fresh = changes.filter(change => !change.localId || !known.has(change.localId))
  const colleagues = await findColleagues(work, fresh)
  const rows: NewRow[] = []
  const pause = pauses()
  for (const change of fresh) {
    await pause()
    const fields = await withPictureFiles(records, place.business_id, kind, change.fields)
    rows.push(newRow(work, { ...change, fields }, colleagues))
  }
  await putIntoDrawers(records, kind, rows)
  await resolveReferences(
    records,
    place.business_id,
    rows.map(row => ({ kind, fields: row })),
  )
  const stored = new Map(changes.map(change => [change, known.get(change.localId ?? '')]))
  const missing: { change: Change; row: NewRow }[] = []
  for (const [index, change] of fresh.entries()) {
    const row = rows[index] as NewRow // one for each
    const twin = await EFFECTS[kind]?.findTwin?.(records, { ...row }, change.place)
    // The sender would get a record that is not for him.
    const isHere = twin?.branch_id === change.place.branch_id
    if (!twin || !(isHere || mayReach(work.member, twin, kind))) {
      missing.push({ change, row })
      continue
    }
    const changes = await EFFECTS[kind]?.changeTwin?.(records, twin, { ...row })
    const after = changes ? await records.update(kind as 'sales', twin, changes) : twin // of any kind
    if (changes)
      work.happened.push({ kind, record: after, before: twin, sent: change.fields, at: row.created_at ?? '' })
    stored.set(change, await standFor(records, kind, after, change.localId))
  }

  const created = await store(
    records,
    kind,
    missing.map(({ row }) => row),
  )
  for (const [index, { change }] of missing.entries()) {
    const record = created[index]
    stored.set(change, record)
    if (record) work.happened.push({ kind, record, sent: change.fields, at: record.created_at })
  }
  await awaitReferences(
    records,
    created.map(record => ({ kind, record })),
  )
  // Also where it is sent again: the server may have failed while thousands got its id.
  // What names it by its former id has never waited.
  for (const [{ localId }, record] of stored)
    if (localId && record && !former.has(record) && isForSender(work, kind, record))
      work.created.push({ kind, localId, id: record.id })
  return answersOf(work, changes, stored, new Set(created))
}

/** What `createRecords` reads first for these changes. */
export async function readsOfCreates(queries: Queries, changes: Change[]): Promise<void> {
  const [first] = changes
  if (first?.action !== 'create') return
  const { kind, place } = first
  await Promise.all([
    findByLocalIds(queries, kind, place.business_id, localIdsOf(changes)),
    EFFECTS[kind]?.readsOfCreate?.(
      queries,
      place.business_id,
      changes.map(change => change.fields),
    ),
  ])
}

const localIdsOf = (changes: Change[]) => changes.flatMap(change => change.localId ?? [])

/** The new record of a device is this one, which it gets once more: its own copy may say something else. */
async function standFor(
  records: RecordWriter,
  kind: Kind,
  record: ShopRecord,
  localId: string | null | undefined,
): Promise<ShopRecord> {
  if (!localId) return record
  await addLocalId(records, kind, record, localId)
  const [sent = record] = await records.updateAll(kind as 'sales', [{ record, changes: {} }]) // of any kind
  return sent
}

async function store(records: RecordWriter, kind: Kind, rows: NewRow[]): Promise<ShopRecord[]> {
  if (rows.length === 0) return []
  return EFFECTS[kind]?.create?.(records, rows) ?? records.createAll(rows)
}

/**
 * The others in whose names these were made: a till books in the name of whoever stands there, and sends what somebody
 * else has left waiting on it, also after he has left the shop.
 */
async function findColleagues({ records, personId }: Work, changes: Change[]): Promise<Set<number>> {
  const others = changes.flatMap(({ fields: { created_by } }) =>
    isServerId(created_by) && created_by !== personId ? Number(created_by) : [],
  )
  if (others.length === 0) return new Set()
  const members = await records.query<{ user_id: number }>(
    `select (data->>'user_id')::bigint as user_id from business_users
      where business_id = $1 and (data->>'user_id')::bigint = any($2)`,
    [changes[0]?.place.business_id, others],
  )
  return new Set(members.map(({ user_id }) => user_id))
}

/** What each branch has from its first day bears its number, which is known ahead: nobody else gives it to another record. */
const OF_BRANCH = /^(?:account|payment-method)-(\d+)-/

function newRow(work: Work, change: Change, colleagues: Set<number>): NewRow {
  const { kind, place, localId, fields } = change
  refuseWipedBranch(work, change)
  requireBranch(work, place, { kind, isNew: true })
  const branchId = OF_BRANCH.exec(localId ?? '')?.[1]
  if (branchId && Number(branchId) !== place.branch_id)
    throw new Refusal(422, 'This belongs to another branch.')
  const { created_at, deleted_at, created_by, ...sent } = fields
  const data = withinSize(kind, {}, sent, sent)
  // What a bill was before an edit is known here. Owners give it back to a server that has lost it.
  const isOffice = isFullRole(work.member.role)
  if (!isOffice) delete data.original_bill_data
  if (!isOffice || data.is_undelivered) delete data.is_undelivered
  const maker = colleagues.has(Number(created_by)) ? Number(created_by) : work.personId
  requireWriter(work, { kind, action: 'create', fields: { ...data, created_by: maker } })
  if (kind === 'products' && !mayPublish(work.member))
    for (const field of PUBLISHES) if (data[field]) data[field] = false
  if (Object.keys(data).length === 0) throw new Refusal(422, 'This new record has no content.')
  return Object.assign(data, place, {
    created_by: maker,
    ...(maker !== work.personId && { sent_by: work.personId }),
    kind,
    // Not every device gives one, and what is booked for a record goes by it.
    local_id: localId ?? randomUUID(),
    created_at: timeOf(created_at, work.records.time.getTime()) ?? work.records.time.toISOString(),
  })
}

/** He may know the local id of a record and not be meant to see it. */
const isForSender = ({ member, personId }: Work, kind: Kind, record: ShopRecord) =>
  mayReach(member, record, kind) || isSentBy(record, personId)

async function answersOf(
  work: Work,
  changes: Change[],
  stored: Map<Change, ShopRecord | undefined>,
  created: Set<ShopRecord>,
): Promise<Outcome[]> {
  const { records, personId, member } = work
  const outcomes: Outcome[] = []
  const all = changes.map(change => {
    const record = stored.get(change)
    if (!record) throw new Error(`A new record of ${change.kind} was not stored.`)
    return { change, record }
  })
  const kind = changes[0]?.kind
  const conflicts =
    kind &&
    (await EFFECTS[kind]?.conflictsOf?.(
      records,
      all.map(({ record }) => record),
    ))
  for (const [index, { change, record }] of all.entries()) {
    if (!isForSender(work, change.kind, record)) {
      // Whoever was there lately may bring what a colleague has sent before.
      const isKnown = record.branch_id && wasThere(member, record.branch_id)
      const conflict = isKnown ? undefined : sentElsewhere(record)
      outcomes.push(applied(change.sent, { newId: record.id, conflict }))
      continue
    }
    // What he has sent once he knows, but not what has become of its product since he works elsewhere.
    const isOpen = mayReach(member, record, change.kind) || wasThere(member, record.branch_id ?? 0)
    const newFields = isOpen ? await newFieldsOf(records, change.kind, record) : undefined
    const conflict =
      conflicts?.[index] ?? (created.has(record) ? undefined : findOtherSum(change, record, personId))
    outcomes.push(applied(change.sent, { newId: record.id, newFields, conflict }))
  }
  return outcomes
}

const sentElsewhere = ({ updated_at }: ShopRecord): Conflict => ({
  ...{ stored: {}, wanted: {}, storedAt: updated_at },
  message:
    'Another branch had sent something else under the same id. That was kept: please check this, and enter again what is missing.',
})

const SUMS = ['total_amount', 'amount', 'bill_amount', 'advance_payment', 'opening_balance', 'quantity']

/** What a device sends is known by its id, but somebody else has sent another sum under it. */
function findOtherSum({ fields }: Change, record: ShopRecord, personId: number): Conflict | undefined {
  const { total_amount = record.total_amount } = Object(record.original_bill_data)
  const first: Fields = { ...record, total_amount }
  const sum = SUMS.find(name => fields[name] !== undefined)
  const isSame = !sum || readCents(fields[sum]) === readCents(first[sum])
  if (isSame || isSentBy(record, personId)) return undefined
  const format = sum === 'quantity' ? formatQuantity : formatRupeesCompact
  const [here, sent] = [first[sum], fields[sum]].map(amount => format(amount))
  return {
    stored: pick(record, [sum]),
    wanted: fields,
    storedAt: record.updated_at,
    message: `Somebody else had sent this before, with ${here} in place of ${sent}. That was kept: please check it, and enter again what is missing.`,
  }
}

/** What the device cannot know: the item code, and the stock as it really is. */
async function newFieldsOf(
  records: RecordWriter,
  kind: Kind,
  record: ShopRecord,
): Promise<object | undefined> {
  if (kind === 'products') return { item_code: record.item_code }
  if (kind !== 'stock_movements') return undefined
  const product = await findRecord(records, 'products', record.business_id, Number(record.product_id))
  return { stock_movement: record, product }
}
