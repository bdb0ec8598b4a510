import type { Kind, ShopRecord } from '../../../common/records/kinds'
import { withinSize } from '../../../common/records/soundRecord'
import { isFullRole } from '../../../common/staff/permissions'
import { Refusal } from '../../http/refusal'
import { withPictureFiles } from '../../pictures/pictureFiles'
import { EFFECTS } from '../../records/effects'
import { keptForCounts } from '../../records/effects/closeFigures'
import { withDayChange } from '../../records/effects/dayChanges'
import type { Fields } from '../../records/effects/effects'
import { IN_A_DRAWER, keptInDrawer } from '../../records/effects/intoDrawers'
import { expectLateCash, listDeleted } from '../../records/effects/lateCash'
import { hasList, leavesLists } from '../../records/effects/listed'
import { awaitReferences, findByLocalIds, resolveReferences } from '../../records/localIds'
import { findRecord } from '../../records/read'
import type { Change } from './changes'
import { createRecords } from './create'
import { conflictingFields, keyOf, pick, readHistory, rememberChange, replacedSum } from './fieldEdits'
import { applied, type Outcome } from './outcome'
import { requireBranch, requireWriter, type Work } from './work'

/** An edit or a deletion. It names the fields that changed; all others stay. */
export async function updateRecord(work: Work, sent: Change): Promise<Outcome[]> {
  const { records, deviceId } = work
  const { kind } = sent
  const record = await findTarget(work, sent)
  if (!record) return EFFECTS[kind]?.isWhole?.(sent.fields) ? createRecords(work, [sent]) : [missing(sent)]
  const change = { ...sent, fields: keptInDrawer(kind, record, editedFields(sent, records.time)) }
  requireBranch(work, record, { kind })

  const history = await readHistory(records, record)
  const message =
    (await EFFECTS[kind]?.clashOf?.(record, change.fields, records)) ??
    replacedSum(history, record, change, deviceId)
  const conflictIn = (names: string[]) => ({
    stored: pick(record, names),
    wanted: pick(change.fields, names),
    storedAt: record.updated_at,
    message,
  })
  const done = applied(sent.sent, {
    ...(sent.serverId === null && { newId: record.id }),
    ...(message && { conflict: conflictIn(Object.keys(change.fields)) }),
  })
  const key = keyOf(sent)
  if (sent.madeAt && history.applied.includes(key)) return [done]
  if (record.deleted_at && change.fields.deleted_at) return [done]
  requireWriter(work, change, record)
  if (record.deleted_at && kind === 'products') return [missing(sent)]

  const kept = conflictingFields(history, record, change, deviceId)
  const wanted = Object.fromEntries(Object.entries(change.fields).filter(([name]) => !kept.includes(name)))
  const allChanges = await changesOf(work, record, { ...change, fields: wanted })
  const at = sent.madeAt ?? records.time.toISOString()
  const isCash = IN_A_DRAWER.includes(kind)
  const keepsSums = isCash || Boolean(allChanges?.first_sum)
  const isOfCount = allChanges && correctsCount(work, record, { ...allChanges, kind })
  const movedAt = isOfCount ? String(record.made_at ?? record.created_at) : at
  const no = records.lastNumber(record.business_id) + 1
  const whole = allChanges && {
    ...allChanges,
    ...(allChanges.deleted_at ? { deleted_by: work.personId, deleted_no: no } : {}),
    ...(leavesLists(kind, record, allChanges)
      ? { departures: withDayChange(records, record, record.departures, work.personId) }
      : {}),
    ...(keepsSums && keptForCounts(record, allChanges, movedAt, work.personId, no)),
  }
  const changes = whole && withinSize(kind, record, whole, sent.fields)
  // Also where nothing changes: the device's own copy is wrong, or has a time of its own, until this one comes to it.
  const [after = record] = await records.updateAll(kind as 'sales', [{ record, changes: changes ?? {} }])
  if (changes) await EFFECTS[kind]?.afterChange?.(records, record, after, at)
  if (changes && isCash) await expectLateCash(records, [after], movedAt)
  if (changes?.deleted_at) await listDeleted(records, kind, after, work.personId)
  await awaitReferences(records, [{ kind, record: after }])
  // Exchange tokens wait for their goods, which an edit may have brought.
  if (kind === 'sales' && after.local_id) work.created.push({ kind, localId: after.local_id, id: after.id })
  await rememberChange(records, record, { key, names: Object.keys(changes ?? {}), by: deviceId })
  if (changes) work.happened.push({ kind, record: after, before: record, sent: change.fields, at })

  const refused = changes ? kept : Object.keys(change.fields)
  if (refused.length === 0) return [done]
  await EFFECTS[kind]?.afterRefusal?.(records, after, pick(change.fields, refused))
  return [{ ...done, conflict: conflictIn(refused) }]
}

/**
 * Owners say what was paid in the first place, and so what a count should have found, and admins of what others have
 * entered. Else it is a movement of that moment: nobody covers what he took before the count.
 */
function correctsCount({ member, personId }: Work, { created_by }: ShopRecord, changes: Fields): boolean {
  const { kind, deleted_at, first_sum } = changes
  if (kind === 'sales' || !(deleted_at || first_sum)) return false
  return member.role === 'owner' || (isFullRole(member.role) && Number(created_by) !== personId)
}

/** What is to be stored; null when what is stored stands against it. */
async function changesOf(
  work: Work,
  record: ShopRecord,
  { kind, ...change }: Change,
): Promise<Fields | null> {
  if (record.deleted_at && change.fields.deleted_at !== null) return null
  const fields = await withPictureFiles(work.records, record.business_id, kind, change.fields)
  await resolveReferences(work.records, record.business_id, [{ kind, fields }])
  const apply = EFFECTS[kind]?.change
  return apply ? apply(work.records, record, fields, work.personId) : fields
}

async function findTarget(work: Work, change: Change): Promise<ShopRecord | undefined> {
  const { records } = work
  const { kind, place, serverId, localId, fields } = change
  // Every kind that devices change is one of the shop's, whose records all have this form.
  if (serverId !== null) return findRecord(records, kind as 'sales', place.business_id, serverId)
  const known = localId && (await findByLocalIds(records, kind, place.business_id, [localId])).get(localId)
  return known || EFFECTS[kind]?.find?.(records, { ...fields, local_id: localId }, place)
}

/** A deletion is an edit of `deleted_at`. Some devices send whole records, in which an empty one means nothing. */
function editedFields({ kind, action, fields }: Change, now: Date): Fields {
  const { created_at, made_at, delete_made_at, created_by, deleted_at, is_undelivered, ...others } = fields
  // What it held is told as it was: nobody empties it at the same stroke.
  if (action === 'delete' || deleted_at)
    return { ...(hasList(kind) ? {} : others), deleted_at: now.toISOString() }
  return deleted_at === null && kind === 'bank_account_profiles' ? { ...others, deleted_at } : others
}

/** Devices put these back by themselves, because the record may still be on its way. */
const MAY_STILL_COME: readonly Kind[] = ['sales', 'exchange_tokens', 'pos_v3_printers']

/** Devices read these texts, so none of them may change. */
function missing(change: Change): Outcome {
  const { kind, action, serverId } = change
  if (action === 'delete') return applied(change.sent)
  if (kind === 'sale_items') throw new Refusal(409, 'Waiting for original sale item server ID')
  if (kind === 'products' && serverId === null)
    throw new Refusal(422, 'invalid_entity_id: a product is changed by its server id')
  if (kind === 'products') throw new Refusal(404, 'Product not found')
  if (MAY_STILL_COME.includes(kind)) throw new Refusal(409, 'not found / not allowed')
  throw new Refusal(
    409,
    'This record is not on the server. Please open it again and save your change once more.',
  )
}
