/*
 * Answers one console request with the people seen lately and the outboxes by branch. The two
 * queries do not depend on each other and run side by side. `listUsers` narrows visits to devices,
 * then to one visit per person, and finally adds that person's device lines. The number of people
 * online comes along on every user row and is lifted out into the answer.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import type { OnlineUserRecord, PlatformPresence } from '../../common/console/people'
import type { Queries } from '../database/database'
import type { Ground } from '../http/ground'
import { ONLINE } from '../presence/visits'
import { listOutboxes } from './outboxes'

/**
 * `stringbool` reads the text 'false' as false; plain coercion would make any non-empty text true.
 */
const presenceQuery = z.object({
  include_offline_recent: z.stringbool().default(false),
  recent_days: z.coerce.number().int().min(1).max(365).default(45),
  max_users: z.coerce.number().int().min(1).max(5000).default(500),
})

/** Who works on the platform now, and what waits on their devices. */
export async function peopleRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  app.get('/api/v1/sync/online-users-superadmin', async (request): Promise<PlatformPresence> => {
    const [users, outbox_pending_by_branch] = await Promise.all([
      listUsers(database, presenceQuery.parse(request.query)),
      listOutboxes(database),
    ])
    // The count is taken before the limit: with 700 online and `max_users` at 500, it says 700
    // beside 500 users. Without any row it is 0.
    return {
      online_count: users[0]?.online_count ?? 0,
      users: users.map(({ online_count, ...user }) => user),
      outbox_pending_by_branch,
    }
  })
}

/** Two windows of one device count once. Each person stands where he was seen last. */
function listUsers(queries: Queries, asked: z.infer<typeof presenceQuery>) {
  // A visit without a device id stands for a device of its own, by its visit id. Where a device or
  // a person has several visits, an online one wins, then the latest; a visit of an ended session
  // is not online. `lines` takes the online devices and the listed visit itself, so an offline
  // person still gets one line. Outboxes and business data are joined from the left, because a
  // person without them must stay in the list.
  return queries.query<OnlineUserRecord & { online_count: number }>(
    `with devices as (
       select distinct on (session.person_id, coalesce(visit.device_id, visit.id::text))
              visit.*, session.person_id, (${ONLINE} and session.ended_at is null) as is_online
         from visits visit join sessions session on session.id = visit.session_id
        where visit.last_seen_at > now() - make_interval(days => $1)
        order by session.person_id, coalesce(visit.device_id, visit.id::text), is_online desc, visit.last_seen_at desc),
     latest as (select distinct on (person_id) * from devices order by person_id, is_online desc, last_seen_at desc),
     listed as (select *, count(*) filter (where is_online) over () as online_count from latest
                 where is_online or $2 order by is_online desc, last_seen_at desc limit $3),
     lines as (
       select device.person_id, count(*) as session_count,
              json_agg(json_build_object(
                'session_id', device.id::text, 'device', device.device, 'platform', device.platform, 'ip', device.ip,
                'connected_at', device.started_at, 'heartbeat_at', device.last_seen_at,
                'outbox_pending', coalesce(outbox_pending, 0), 'outbox_error', coalesce(outbox_error, 0)
              ) order by device.id) as sessions
         from devices device
         join listed on listed.person_id = device.person_id and (device.is_online or device.id = listed.id)
         left join device_outboxes outbox on (outbox.business_id, outbox.person_id, outbox.device_id)
                                           = (device.business_id, device.person_id, device.device_id)
        group by device.person_id)
     select person.id as user_id, person.full_name, person.username, is_online, last_seen_at, online_count,
            session_count, sessions, business.data->>'business_name' as business_name,
            branch.data->>'branch_name' as branch_name, member.data->>'role' as role
       from listed join lines using (person_id) join people person on person.id = person_id
       left join businesses business on business.business_id = listed.business_id
       left join branches branch on branch.business_id = listed.business_id and branch.id = listed.branch_id
       left join business_users member
         on (member.data->>'user_id')::bigint = person.id and member.business_id = listed.business_id
      order by is_online desc, last_seen_at desc`,
    [asked.recent_days, asked.include_offline_recent, asked.max_users],
  )
}
