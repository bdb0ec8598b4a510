import { sumOf } from '../../../common/money'
import type { Kind, ShopRecord } from '../../../common/records/kinds'
import { mayWrite } from '../../../common/staff/rights'
import type { Member } from '../../accounts/rights'
import type { Session } from '../../accounts/sessions'
import { isContention, isUnreachable, type Queries } from '../../database/database'
import type { Ground } from '../../http/ground'
import { pauses } from '../../http/pauses'
import { Refusal, refusalOf } from '../../http/refusal'
import { announce, keepToTell } from '../../push/announce'
import { announceDeed, noteName, noteSignIn } from '../../push/deeds'
import { movesMoney } from '../../push/moneyRecords'
import type { Happening } from '../../push/notices'
import { EFFECTS } from '../../records/effects'
import { expenseOf } from '../../records/effects/paidAtClose'
import { linkWaiting } from '../../records/localIds'
import { type RecordWriter, writeRecords } from '../../records/write'
import { type Change, readChange, type SentChange } from './changes'
import { createRecords, readsOfCreates } from './create'
import { type Outcome, refused, tellNewest } from './outcome'
import { changePeople, deedOf, isPersonal, withTarget } from './people'
import { hashPins } from './pins'
import { updateRecord } from './update'
import { findWipedBranchIds, PUBLISHES, requireSender, requireWriter, sendAgain, type Work } from './work'

/**
 * Every till of the business waits while changes are stored, so that many of them are stored in portions. PostgreSQL is
 * quick with up to 64 savepoints in a transaction.
 */
const PORTION = 40
/** What a close books is stored whole or not at all. It has some hundreds. */
const MOST_OF_A_BATCH = 2000
/** Long bills are stored one by one: nobody else is heard while thousands of lines are put into words. */
const PORTION_LINES = 1000
/** The next changes wait for another turn by then: one record with a long picture takes as long as hundreds without. */
const PORTION_MS = 250
/** A till has given up by then, and sends again what it has no answer to. */
const LONGEST_MS = 60_000
const BUSY = 'The server is busy. Your changes will be sent again.'

/**
 * Applies the changes in their order. A bad one is refused alone; all others are stored. What was stored stays stored
 * when the device does not hear the answer: the same changes again are answered as the first time.
 */
export async function applyChanges(
  ground: Ground,
  session: Session,
  sent: SentChange[],
  deviceId: string | null,
  clockAheadInMs = 0,
): Promise<Outcome[]> {
  const outcomes: Outcome[] = []
  const changes: Change[] = []
  const pause = pauses()
  for (const one of sent) {
    try {
      changes.push(readChange(one, session, clockAheadInMs))
    } catch (error) {
      outcomes.push(refused(one, error))
    }
    await pause()
  }
  const endsAt = performance.now() + LONGEST_MS
  const happened = new Map<number, Happening[]>()
  let told: Outcome[] = []
  try {
    for (const portion of portionsOf(changes)) {
      let rest = portion
      while (rest.length > 0) {
        if (performance.now() > endsAt) throw new Refusal(503, BUSY)
        const applied = await applyPortion(ground, session, rest, deviceId, happened)
        outcomes.push(...applied)
        told = tellNewest([...told, ...applied])
        rest = rest.slice(applied.length)
      }
    }
  } finally {
    // Together, or a refund and its receipt would be two refunds.
    for (const [businessId, all] of happened) announce(ground, businessId, session.person.id, all)
  }
  return outcomes
}

const linesIn = ({ fields }: Change) => (Array.isArray(fields.items) ? fields.items.length : 0)

/** Neighbours that can share a transaction. */
function portionsOf(changes: Change[]): Change[][] {
  return gather(changes, (portion, change) => {
    const [first] = portion
    const hasRoom = portion.length < PORTION && sumOf(portion, linesIn) < PORTION_LINES
    const isSamePlace = first.place.business_id === change.place.business_id
    return (
      (hasRoom || (portion.length < MOST_OF_A_BATCH && isOneBatch(first, change))) &&
      isSamePlace &&
      !isPersonal(first.kind) &&
      !isPersonal(change.kind)
    )
  })
}

function gather(
  changes: Change[],
  belongs: (group: [Change, ...Change[]], change: Change) => boolean,
): Change[][] {
  const groups: [Change, ...Change[]][] = []
  for (const change of changes) {
    const last = groups.at(-1)
    if (last && belongs(last, change)) last.push(change)
    else groups.push([change])
  }
  return groups
}

/** One outcome for each change, from the first on as far as its time went. Adds what `happened` in its business. */
async function applyPortion(
  ground: Ground,
  session: Session,
  portion: Change[],
  deviceId: string | null,
  happened: Map<number, Happening[]>,
): Promise<Outcome[]> {
  const [first] = portion
  if (!first) return []
  const { config, database } = ground
  const businessId = first.place.business_id
  const personId = session.person.id
  try {
    const member = await memberFor(database, session, portion, deviceId)
    if (isPersonal(first.kind)) {
      requireWriter({ member }, first)
      const { id: sessionId, isPlatformOwner } = session
      const employer = { database, businessId, personId, sessionId, isPlatformOwner, member }
      const change = await withTarget(employer, first)
      const isAccount = change.kind === 'users' && change.serverId !== null
      const tellNewName = isAccount && (await noteName(ground, personId, Number(change.serverId)))
      const tellSignIn =
        isAccount &&
        (await noteSignIn(
          ground,
          businessId,
          session,
          Number(change.serverId),
          Boolean(Object(change.sent.data).password),
        ))
      const outcome = await changePeople(config, employer, change, deviceId)
      if (tellNewName) tellNewName()
      if (tellSignIn) tellSignIn()
      announceDeed(ground, businessId, personId, 'Staff account', deedOf(employer, change), 'staff')
      return [outcome]
    }
    const groups = groupsOf(await hashPins(portion, member))
    return await again(async () => {
      const work = { member, personId, deviceId, created: [], happened: [] }
      const link = (records: RecordWriter, from?: number) =>
        linkWaiting(records, work.created, businessId, afterLink, from)
      let next: number | undefined
      const outcomes = await writeRecords(
        database,
        businessId,
        async records => {
          const wipedBranchIds = await findWipedBranchIds(records, businessId)
          const applied = await applyGroups({ ...work, records, wipedBranchIds }, groups)
          next = await link(records)
          addConsequences({ ...work, records })
          return applied
        },
        queries =>
          Promise.all([findWipedBranchIds(queries, businessId), readsOfCreates(queries, groups[0] ?? [])]),
      )
      const keep = (all: Happening[]) =>
        happened.set(businessId, [...(happened.get(businessId) ?? []), ...keepToTell(all)])
      keep(work.happened)
      while (next) {
        const linked: Happening[] = []
        next = await writeRecords(database, businessId, async records => {
          const rest = await link(records, next)
          addConsequences({ records, happened: linked })
          return rest
        })
        keep(linked)
      }
      return outcomes
    })
  } catch (error) {
    if (isPassing(error)) throw new Refusal(503, BUSY)
    // Too much for today: what was sold is not refused for that, and comes again tomorrow.
    if (!isPersonal(first.kind) && refusalOf(error)?.status === 429) throw error
    return portion.map(change => refused(change.sent, error))
  }
}

/** The session of this request tells his place in its business; what he was granted is read only where it counts. */
async function memberFor(
  queries: Queries,
  session: Session,
  portion: Change[],
  deviceId: string | null,
): Promise<Member> {
  const businessId = portion[0]?.place.business_id ?? 0
  const ungranted = session.place && session.businessId === businessId && { ...session.place, grants: [] }
  const needsNoGrant = (member: Member, change: Change) =>
    !isPersonal(change.kind) &&
    mayWrite(member, change) &&
    !(change.kind === 'products' && PUBLISHES.some(field => change.fields[field]))
  if (ungranted && portion.every(change => needsNoGrant(ungranted, change))) return ungranted
  return requireSender(queries, session, businessId, deviceId)
}

/** New records of one kind are stored together, and a batch of the ledger whole or not at all. */
function groupsOf(changes: Change[]): Change[][] {
  return gather(changes, (group, change) => {
    const [first] = group
    if (isOneBatch(first, change)) return true
    const areNew = first.action === 'create' && change.action === 'create' && first.kind === change.kind
    const isTwice = group.some(other => other.localId === change.localId)
    return areNew && !isTwice && !EFFECTS[first.kind]?.findTwin && first.batch === change.batch
  })
}

const isOneBatch = (first: Change, change: Change) => first.batch !== null && first.batch === change.batch

async function applyGroups(work: Work, groups: Change[][]): Promise<Outcome[]> {
  const outcomes: Outcome[] = []
  const endsAt = performance.now() + PORTION_MS
  for (const group of groups) {
    if (outcomes.length > 0 && performance.now() > endsAt) break
    outcomes.push(...(await applyGroup(work, group)))
  }
  return outcomes
}

const afterLink = async (records: RecordWriter, kind: Kind, before: ShopRecord, after: ShopRecord) =>
  EFFECTS[kind]?.afterChange?.(records, before, after)

async function applyGroup(work: Work, group: Change[]): Promise<Outcome[]> {
  const { records, created, happened } = work
  const [first, second] = group
  const [createdBefore, happenedBefore] = [created.length, happened.length]
  records.send('savepoint one_group')
  try {
    const outcomes: Outcome[] = []
    if (group.every(change => change.action === 'create' && change.kind === first?.kind))
      outcomes.push(...(await createRecords(work, group)))
    else for (const change of group) outcomes.push(...(await updateOrCreate(work, change)))
    addConsequences(work, happenedBefore)
    return outcomes
  } catch (error) {
    if (isPassing(error)) throw error
    await records.undo('one_group')
    records.takeChanged()
    created.length = createdBefore
    happened.length = happenedBefore
    if (first) await sendAgain(records, first)
    if (!first || !second || isOneBatch(first, second))
      return group.map(change => refused(change.sent, error))
  }
  // One of them was bad. Each by itself shows which.
  const outcomes: Outcome[] = []
  for (const change of group) outcomes.push(...(await applyGroup(work, [change])))
  return outcomes
}

/**
 * What changes have made of the money in other records is told as if somebody had changed those himself. What a close has
 * booked of an expense goes with that one.
 */
function addConsequences({ records, happened }: Pick<Work, 'records' | 'happened'>, from = happened.length) {
  const own = new Map(happened.slice(from).map(one => [one.record.id, one]))
  const names = new Set([...own.values()].map(({ record }) => String(record.local_id ?? record.id)))
  const at = records.time.toISOString()
  for (const { kind, before, after } of records.takeChanged().values()) {
    if (!before) {
      happened.push({ kind, record: after, sent: after, at })
      continue
    }
    const direct = own.get(after.id)
    const isOfExpense = kind === 'transactions' && names.has(String(expenseOf(after)))
    if (isOfExpense || !movesMoney(kind, before, after)) continue
    if (direct) direct.record = after
    else happened.push({ kind, record: after, before, sent: {}, at })
  }
}

const updateOrCreate = (work: Work, change: Change) =>
  change.action === 'create' ? createRecords(work, [change]) : updateRecord(work, change)

const isPassing = (error: unknown) => isUnreachable(error) || isContention(error)

/** Transactions that stood in each other's way pass at the next try. */
async function again<Result>(work: () => Promise<Result>, tries = 3): Promise<Result> {
  try {
    return await work()
  } catch (error) {
    if (tries > 1 && isContention(error)) return again(work, tries - 1)
    throw error
  }
}
