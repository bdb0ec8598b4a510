import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { z } from 'zod'
import { HISTORY_KINDS } from '../../common/records/positions'
import { requireSession } from '../accounts/gate'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { RECORD_JSON } from '../records/read'
import { changeRow } from './stream/batch'
import { findPosition, inBranch, type Place, positionText, readChanges } from './stream/changes'
import { isTold } from './stream/snapshotFrames'

const count = (fallback: number, max: number) => z.coerce.number().int().min(1).max(max).catch(fallback)
const idList = z.string().transform(text => text.split(',').map(Number))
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
  const readRows = ({ businessId, branchId }: Place, condition: string, ...params: unknown[]) =>
    database.query<{ id: number; json: string }>(
      `select id, ${RECORD_JSON} as json from records
        where business_id = $1 and ${inBranch('$2')} and ${condition}`,
      [businessId, branchId, ...params],
    )

  app.get('/api/v1/sync/sale_items', async (request, reply) => {
    const { sale_ids } = salesQuery.parse(request.query)
    const condition = `kind = 'sale_items' and deleted_at is null and data->>'sale_id' = any($3) order by id`
    return sendJson(reply, {
      sale_items: await readRows(askedPlace(request), condition, sale_ids.map(String)),
    })
  })

  app.get('/api/v1/sync/held_bills', async (request, reply) => {
    const { include_deleted, deleted_within_days } = heldQuery.parse(request.query)
    const place = askedPlace(request)
    const open = await readRows(place, `kind = 'held_bills' and deleted_at is null order by id`)
    const closed = include_deleted
      ? await database.query<{ json: string }>(
          `select ${RECORD_JSON} as json from records
            where business_id = $1 and ${inBranch('$2')} and kind = 'held_bills'
              and deleted_at > now() - make_interval(days => $3) order by deleted_at desc limit $4`,
          [place.businessId, place.branchId, deleted_within_days, MOST_CLOSED_BILLS],
        )
      : []
    return sendJson(reply, { held_bills: [...open, ...closed] })
  })

  app.get('/api/v1/sync/history_page', async (request, reply) => {
    const { table, after_id, limit, older_than_days } = historyQuery.parse(request.query)
    const rows = await readRows(
      followedPlace(request),
      `kind = $3 and ${isTold(table)} and id > $4 and created_at < now() - make_interval(days => $5) order by id limit $6`,
      table,
      after_id,
      older_than_days,
      limit + 1,
    )
    const page = rows.slice(0, limit)
    return sendJson(
      reply,
      { rows: page },
      { has_more: rows.length > limit, next_after_id: page.at(-1)?.id ?? after_id },
    )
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
      if (!start) throw new Refusal(409, 'This device must load its data again.')
      const { changes, end, hasMore } = await readChanges(database, place, start, limit)
      const rows = changes.map(change => ({ json: changeRow(change, start.no) }))
      return sendJson(
        reply,
        { changes: rows },
        {
          next_since: positionText(end.time),
          next_cursor_id: end.no,
          has_more: hasMore,
        },
      )
    })
}

/** Where the session works. */
export function askedPlace(request: FastifyRequest): Place {
  const { businessId, branchId } = requireSession(request)
  if (businessId === null) throw new Refusal(403, 'Please set up your business first.')
  return { businessId, branchId }
}

const optionalId = z.coerce.number().optional().catch(undefined)
const placeQuery = z.object({ business_id: optionalId, branch_id: optionalId })

/** The same for a device that keeps a position per branch, and so must not be given the rows of another. */
export function followedPlace(request: FastifyRequest): Place {
  const place = askedPlace(request)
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

/** The rows are JSON text already. */
export function sendJson(reply: FastifyReply, lists: Record<string, { json: string }[]>, rest: object = {}) {
  const parts = Object.entries(lists).map(
    ([name, rows]) => `"${name}":[${rows.map(row => row.json).join(',')}]`,
  )
  const tail = JSON.stringify(rest).slice(1, -1)
  return reply
    .headers({ 'content-type': 'application/json; charset=utf-8', 'cache-control': 'no-store' })
    .send(`{${[...parts, tail].filter(Boolean).join(',')}}`)
}
