import { KINDS, type Kind } from '../../../common/records/kinds'
import { toEpochMs } from '../../../common/time/time'
import type { Queries } from '../../database/database'
import { readPortion } from '../../records/portions'

/** Where to read. Without a branch: the whole business. */
export interface Place {
  businessId: number
  branchId: number | null
}

/** Whoever stands here has seen every change up to this number. */
export interface Position {
  no: number
  time: Date
}

/** The newest state of a record that has changed. */
export interface Change {
  no: number
  time: Date
  kind: Kind
  id: number
  /** Null when every branch hears of it. */
  branch_id: number | null
  created_no: number
  is_deleted: boolean
  /** The record as JSON text. */
  json: string
}

export interface Portion {
  start: Position
  changes: Change[]
  /** Where to read on. */
  end: Position
  hasMore: boolean
}

/** SQL: the row goes to every branch, whichever it names. */
const FOR_EVERY_BRANCH = Object.entries(KINDS)
  .flatMap(([kind, { everyBranch, everyBranchWith }]) => {
    if (everyBranch) return [`kind = '${kind}'`]
    return everyBranchWith ? [`(kind = '${kind}' and data->>'${everyBranchWith}' is not null)`] : []
  })
  .join(' or ')

/** SQL: the row belongs to the branch of this parameter, or the parameter is null. */
export const inBranch = (parameter: string) =>
  `(${parameter}::bigint is null or branch_id is null or branch_id = ${parameter} or ${FOR_EVERY_BRANCH})`

const CHANGE_COLUMNS = `change_no as no, changed_at as time, kind, id, created_no, deleted_at is not null as is_deleted,
  case when ${FOR_EVERY_BRANCH} then null else branch_id end as branch_id`

/** The same for a change that has been read. */
export const isInBranch = ({ branch_id }: Change, branchId: number | null) =>
  branchId === null || branch_id === null || branch_id === branchId

/**
 * The changes after a number, in their order. Numbers follow commits, so none can turn up later below those read.
 * What was written together comes together, also past the limit.
 */
export async function readChanges(
  queries: Queries,
  place: Place,
  start: Position,
  limit: number,
): Promise<Portion> {
  const newest = await newestPosition(queries, place.businessId)
  const changes = await readPortion<Change>(
    queries,
    `business_id = $1 and change_no > $2 and ${inBranch('$3')}`,
    [place.businessId, start.no, place.branchId],
    { order: 'change_no', columns: CHANGE_COLUMNS, rows: limit },
  )
  const last = changes.at(-1)
  if (!last?.next_time)
    return { start, changes, end: last && last.no > newest.no ? last : newest, hasMore: false }

  const isFull = changes.length === limit
  const end = isFull ? changes.findLast(({ time, next_time }) => next_time && next_time > time) : last
  if (!end) return readChanges(queries, place, start, limit * 4)
  return { start, changes: changes.slice(0, changes.indexOf(end) + 1), end, hasMore: true }
}

export async function newestPosition(queries: Queries, businessId: number): Promise<Position> {
  const [counter] = await queries.query<Position>(
    'select last_no as no, last_time as time from change_counters where business_id = $1',
    [businessId],
  )
  if (!counter) throw new Error(`There is no business ${businessId}.`)
  return counter
}

export async function countChanges(queries: Queries, place: Place, after: number): Promise<number> {
  const [row] = await queries.query<{ count: number }>(
    `select count(*) from records where business_id = $1 and change_no > $2 and ${inBranch('$3')}`,
    [place.businessId, after, place.branchId],
  )
  return row?.count ?? 0
}

/**
 * The place in our changes that a device has kept. With cursor 0 it means all changes from that time on. Null when it
 * is unknown here: the database was restored from a backup, and the device has seen more than it knows.
 */
export async function findPosition(
  queries: Queries,
  businessId: number,
  since: string | null | undefined,
  cursor: number,
): Promise<Position | null> {
  const time = new Date(toEpochMs(since))
  const newest = await newestPosition(queries, businessId)
  if (!since || cursor > newest.no || time > newest.time) return null

  const [last] = await queries.query<Position>(
    `select change_no as no, changed_at as time from records
      where business_id = $1 and ${cursor ? 'change_no <= $2' : 'changed_at < $2'}
      order by change_no desc limit 1`,
    [businessId, cursor || time],
  )
  if (!cursor) return { no: last?.no ?? 0, time }
  // A restored database gives the lost numbers a second time, at a later time.
  return last && last.time > time ? null : { no: cursor, time }
}

/** Positions and times of the stream stand without their zone, which is UTC. */
export const positionText = (time: Date) => time.toISOString().slice(0, -1)
