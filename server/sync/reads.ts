/*
 * Answers the plain requests by which devices read lines, held bills, history, people and changes.
 * A route checks its query, takes the place from the session and reads rows that are already JSON
 * text. These go through `sendJson` to `sendText`, which streams them in pieces without parsing
 * them again. Queries are checked before the first piece leaves, so a refusal can still set its
 * own status. `askedPlace` trusts the session alone, while `followedPlace` also compares the place
 * that the device names.
 */
import { Readable } from 'node:stream'
import { setImmediate as othersTurn } from 'node:timers/promises'
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { z } from 'zod'
import { sumOf } from '../../common/money'
import { HISTORY_KINDS } from '../../common/records/positions'
import { requireSession } from '../accounts/gate'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { readPortion, readPortions } from '../records/portions'
import { changeRow } from './stream/batch'
import { findPosition, inBranch, type Place, positionText, readChanges } from './stream/changes'
import { isTold } from './stream/snapshotFrames'

/**
 * A value that is missing, unreadable or out of range becomes the fallback and is not cut to the
 * nearest bound: with count(1500, 5000), 6000 gives 1500.
 */
const count = (fallback: number, max: number) => z.coerce.number().int().min(1).max(max).catch(fallback)
const idList = z.string().transform(text => text.split(',').map(Number))
/**
 * There is no fallback here: a word among the ids, or more than 1000 of them, fails the whole
 * request.
 */
const salesQuery = z.object({ sale_ids: idList.pipe(z.array(z.number().int()).max(1000)) })
const historyQuery = z.object({
  table: z.enum(HISTORY_KINDS),
  after_id: z.coerce.number().int().min(0).catch(0),
  limit: count(1500, 5000),
  older_than_days: count(30, 10_000),
})
const heldQuery = z.object({
  include_deleted: z.stringbool().catch(false),
  deleted_within_days: count(90, 10_000),
})
/** More than a till's history shows. */
const MOST_CLOSED_BILLS = 300
const changesQuery = z.object({
  since: z.string(),
  cursor_id: z.coerce.number().int().min(0).catch(0),
  limit: count(1000, 5000),
})

/** What devices ask for beside the stream, each for the branch where the session works. */
export async function readRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  // Each query built on this must pass the business as $1 and the branch as $2, so its own
  // parameters begin at $3. A null branch reads the whole business.
  const inPlace = `business_id = $1 and ${inBranch('$2')}`

  app.get('/api/v1/sync/sale_items', async (request, reply) => {
    const { sale_ids } = salesQuery.parse(request.query)
    const { businessId, branchId } = askedPlace(request)
    // `->>` yields text, so the ids are compared as strings.
    const condition = `${inPlace} and kind = 'sale_items' and deleted_at is null and data->>'sale_id' = any($3)`
    const rows = readPortions(database, condition, [businessId, branchId, sale_ids.map(String)])
    return sendJson(reply, 'sale_items', rows)
  })

  app.get('/api/v1/sync/held_bills', async (request, reply) => {
    const { include_deleted, deleted_within_days } = heldQuery.parse(request.query)
    const { businessId, branchId } = askedPlace(request)
    // Picks the bills closed last, newest first. With a limit of 0 it finds none, so the same
    // statement also serves devices that want open bills alone.
    const isClosedLately = `id in (
      select id from records
       where ${inPlace} and kind = 'held_bills' and deleted_at > now() - make_interval(days => $3)
       order by deleted_at desc limit $4)`
    const condition = `${inPlace} and kind = 'held_bills' and (deleted_at is null or ${isClosedLately})`
    const mostClosed = include_deleted ? MOST_CLOSED_BILLS : 0
    const rows = readPortions(database, condition, [businessId, branchId, deleted_within_days, mostClosed])
    return sendJson(reply, 'held_bills', rows)
  })

  app.get('/api/v1/sync/history_page', async (request, reply) => {
    const { table, after_id, limit, older_than_days } = historyQuery.parse(request.query)
    const { businessId, branchId } = followedPlace(request)
    const rows = await readPortion(
      database,
      `${inPlace} and kind = $3 and ${isTold(table)} and id > $4 and created_at < now() - make_interval(days => $5)`,
      [businessId, branchId, table, after_id, older_than_days],
      { rows: limit },
    )
    const last = rows.at(-1)
    // `next_time` of the last row tells whether another follows; a full page alone does not. An
    // empty page hands back the number that was asked with, so the device keeps its place.
    const rest = { has_more: Boolean(last?.next_time), next_after_id: last?.id ?? after_id }
    return sendJson(reply, 'rows', [rows], () => rest)
  })

  /** Everybody who can have made a record, former staff included. */
  app.get('/api/v1/sync/offline_users', async request => ({
    users: await database.query(
      `select id, data->>'username' as username, data->>'email' as email, data->>'full_name' as full_name,
              coalesce(data->>'full_name', data->>'username') as name, updated_at
         from users where business_id = $1 order by id`,
      [askedPlace(request).businessId],
    ),
    timestamp: new Date(),
  }))

  for (const path of ['changes', 'changes_v2'])
    app.get(`/api/v1/sync/${path}`, async (request, reply) => {
      const { since, cursor_id, limit } = changesQuery.parse(request.query)
      const place = followedPlace(request)
      const start = await findPosition(database, place.businessId, since, cursor_id)
      // Without a known position the missing changes cannot be worked out, so the device has to
      // begin again.
      if (!start) throw new Refusal(409, 'This device must load its data again.')
      const { changes, end, hasMore } = await readChanges(database, place, start, limit)
      // The starting number decides between the actions: after 40, a record created at 41 is a
      // `create`, while one created at 12 and changed since is an `update`.
      const rows = changes.map(change => ({ json: changeRow(change, start.no) }))
      return sendJson(reply, 'changes', [rows], () => ({
        next_since: positionText(end.time),
        next_cursor_id: end.no,
        has_more: hasMore,
      }))
    })
}

/** Where the session works. */
export function askedPlace(request: FastifyRequest): Place {
  const { businessId, branchId } = requireSession(request)
  // A session without a branch passes, and its null branch means the whole business.
  if (businessId === null) throw new Refusal(403, 'Please set up your business first.')
  return { businessId, branchId }
}

const optionalId = z.coerce.number().optional().catch(undefined)
const placeQuery = z.object({ business_id: optionalId, branch_id: optionalId })

/** The same for a device that keeps a position per branch, and so must not be given the rows of another. */
export function followedPlace(request: FastifyRequest): Place {
  const place = askedPlace(request)
  // An id that is missing or unreadable counts as not named and takes the session's value. A
  // device that names branch 3 while the session works in 4 gets the 412.
  const { business_id = place.businessId, branch_id = place.branchId } = placeQuery.parse(request.query)
  if (business_id !== place.businessId || branch_id !== place.branchId)
    throw new Refusal(412, 'You work in another branch now. Please choose your branch again.')
  return place
}

export function askedBranch(request: FastifyRequest) {
  const { businessId, branchId } = askedPlace(request)
  if (branchId === null) throw new Refusal(403, 'Please choose a branch first.')
  return { businessId, branchId }
}

type Rows = { json: string }[]
/** Between the pieces of an answer other requests get their turn, also where the device takes them at once. */
const PIECE_LETTERS = 64_000

/** Sends rows that are JSON text already. */
export function sendJson(
  reply: FastifyReply,
  name: string,
  portions: Iterable<Rows> | AsyncIterable<Rows>,
  restFor: (count: number) => object = () => ({}),
) {
  return sendText(reply, `{"${name}":[`, portions, count => {
    // The rest is joined on without its opening brace: `{"has_more":false}` ends the answer as
    // `],"has_more":false}`, and an empty object as `]}` without a comma.
    const rest = JSON.stringify(restFor(count)).slice(1)
    return `]${rest === '}' ? '' : ','}${rest}`
  })
}

/** The same as a bare list. */
export const sendList = (reply: FastifyReply, portions: AsyncIterable<Rows>) =>
  sendText(reply, '[', portions, () => ']')

function sendText(
  reply: FastifyReply,
  start: string,
  portions: Iterable<Rows> | AsyncIterable<Rows>,
  endFor: (count: number) => string,
) {
  const { socket, ip } = reply.request
  // Each portion is reported to `holdAnswer` when its rows arrive and let go when the next one
  // comes. The `finally` lets go of the last one, also when reading fails or the stream is ended
  // early.
  async function* text() {
    let piece = start
    let count = 0
    let letGo = () => {}
    try {
      for await (const rows of portions) {
        letGo()
        letGo = reply.server.holdAnswer(
          socket,
          ip,
          sumOf(rows, ({ json }) => json.length),
        )
        for (const { json } of rows) {
          // The comma depends on the count and not on the piece, which is empty again after each
          // `yield`; otherwise rows on either side of a cut would run together.
          piece += count > 0 ? `,${json}` : json
          count += 1
          if (piece.length < PIECE_LETTERS) continue
          yield piece
          piece = ''
          await othersTurn()
        }
      }
      // The end is made after the last row, so `endFor` gets the full count. Without any rows this
      // sends start and end as one piece.
      yield piece + endFor(count)
    } finally {
      letGo()
    }
  }
  return reply
    .headers({ 'content-type': 'application/json; charset=utf-8', 'cache-control': 'no-store' })
    .send(Readable.from(text(), { objectMode: false }))
}
