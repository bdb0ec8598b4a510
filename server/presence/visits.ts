import { operatingSystemOf } from '../../common/text/operatingSystem'
import type { DeviceSocket } from '../accounts/deviceSockets'
import type { Scope } from '../accounts/scope'
import type { Queries } from '../database/database'

/** A device that was silent for longer is gone, whether or not its socket could say goodbye. */
export const ONLINE = `visit.ended_at is null and visit.last_seen_at > now() - interval '3 minutes'`

export interface Origin {
  userAgent: string
  ip: string
}

/** Goes on with the visit that a lost connection or a restart has just interrupted, else begins a new one. */
export async function startVisit(
  queries: Queries,
  socket: DeviceSocket,
  { userAgent, ip }: Origin,
): Promise<number> {
  const { session, place, deviceId } = socket
  // The last one of each session stays for longer: it tells the console who was here in the last weeks.
  await queries.query(
    `delete from visits visit where business_id = $1 and last_seen_at < now() - interval '7 days'
        and (last_seen_at < now() - interval '45 days'
             or exists (select from visits later where later.session_id = visit.session_id and later.id > visit.id))`,
    [place.businessId],
  )
  const [visit] = await queries.query<{ id: number }>(
    `with resumed as (
       update visits set last_seen_at = now(), ended_at = null, business_id = $2, branch_id = $3, ip = $7
        where id = (select max(id) from visits
                     where session_id = $1 and last_seen_at > now() - interval '3 minutes')
       returning id),
     started as (
       insert into visits (session_id, business_id, branch_id, device_id, device, platform, ip)
       select $1, $2, $3, $4, $5, $6, $7 where not exists (select from resumed)
       returning id)
     select id from resumed union all select id from started`,
    [
      session.id,
      place.businessId,
      place.branchId,
      deviceId,
      operatingSystemOf(userAgent),
      browserOf(userAgent),
      ip,
    ],
  )
  if (!visit) throw new Error('The visit was neither resumed nor started.')
  return visit.id
}

function browserOf(userAgent: string): string {
  const names = { Edg: 'Edge', OPR: 'Opera', SamsungBrowser: 'Samsung Internet', Firefox: 'Firefox' }
  // Most browsers also call themselves Chrome or Safari, so those two come last.
  const found = Object.entries({ ...names, Chrome: 'Chrome', Safari: 'Safari' }).find(([mark]) =>
    userAgent.includes(`${mark}/`),
  )
  return found?.[1] ?? 'Browser'
}

export async function continueVisit(queries: Queries, id: number, socket: DeviceSocket): Promise<void> {
  const { place, deviceId } = socket
  await queries.query(
    `update visits set last_seen_at = now(), ended_at = null, business_id = $2, branch_id = $3, device_id = $4
      where id = $1`,
    [id, place.businessId, place.branchId, deviceId],
  )
}

export async function endVisit(queries: Queries, id: number): Promise<void> {
  await queries.query('update visits set last_seen_at = now(), ended_at = now() where id = $1', [id])
}

export async function isOnline(queries: Queries, businessId: number, personId: number): Promise<boolean> {
  const found = await queries.query(
    `select 1 from visits visit join sessions on sessions.id = visit.session_id
      where visit.business_id = $1 and sessions.person_id = $2 and ${ONLINE} limit 1`,
    [businessId, personId],
  )
  return found.length > 0
}

/** Known sooner than of a person: a device that works tells so twice a minute, and once while its page is hidden. */
export async function isDeviceAway(queries: Queries, businessId: number, deviceId: string): Promise<boolean> {
  const found = await queries.query(
    `select from visits
      where business_id = $1 and device_id = $2 and ended_at is null and last_seen_at > now() - interval '90 seconds'
      limit 1`,
    [businessId, deviceId],
  )
  return found.length === 0
}

/** One visit as devices read it. */
export interface Visit {
  session_id: string
  user_id: number
  user_name: string
  username: string
  full_name: string | null
  role: string | null
  device: string
  platform: string
  client_device_id: string | null
  connected_at: Date
  heartbeat_at: Date
  last_seen_at: Date
  /** Null while online. */
  disconnected_at: Date | null
  revoked: boolean
}

/** The visits of one branch in the last seven days, the newest first. */
export function listVisits(queries: Queries, place: Scope): Promise<Visit[]> {
  return readVisits(queries, place, '7 days')
}

/** Those of people who are there now: every device asks for them four times a minute. */
export async function listOnlineVisits(queries: Queries, place: Scope): Promise<Visit[]> {
  return (await readVisits(queries, place, '3 minutes')).filter(visit => !visit.disconnected_at)
}

/** Of a hundred devices in a week. Anybody may connect as often as he likes, and everybody waits while this is written out. */
const MOST_VISITS = 5000

async function readVisits(
  queries: Queries,
  { businessId, branchId }: Scope,
  seenWithin: string,
): Promise<Visit[]> {
  return queries.query<Visit>(
    `select visit.id::text as session_id, person.id as user_id, person.username, person.full_name,
            coalesce(nullif(person.full_name, ''), person.username) as user_name, member.data->>'role' as role,
            visit.device, visit.platform, visit.device_id as client_device_id, visit.started_at as connected_at,
            visit.last_seen_at as heartbeat_at, visit.last_seen_at,
            case when ${ONLINE} and session.ended_at is null then null else visit.last_seen_at end as disconnected_at,
            block.device_id is not null as revoked
       from visits visit
       join sessions session on session.id = visit.session_id
       join people person on person.id = session.person_id
       left join business_users member
         on (member.data->>'user_id')::bigint = person.id and member.business_id = visit.business_id
       left join device_blocks block
         on block.business_id = visit.business_id and block.person_id = person.id
        and block.device_id = visit.device_id
      where visit.business_id = $1 and visit.branch_id is not distinct from $2
        and visit.last_seen_at > now() - $3::interval
      order by visit.started_at desc, visit.id desc limit $4`,
    [businessId, branchId, seenWithin, MOST_VISITS],
  )
}

export interface OnlineDevice extends Visit {
  /** The same person is online on another device too. */
  duplicate: boolean
  status_label: string
}

/** Two windows of one device count once. */
export function onlineDevices(visits: Visit[]): OnlineDevice[] {
  const devices = new Map<string, Visit>()
  for (const visit of visits)
    if (!visit.disconnected_at)
      devices.set(`${visit.user_id} ${visit.client_device_id ?? visit.session_id}`, visit)
  return withStatus([...devices.values()])
}

/** `online`: all who are there now, by whom a person on two devices is known. */
export function withStatus(visits: Visit[], online = visits): OnlineDevice[] {
  const devices = new Map<number, number>()
  for (const { user_id } of online) devices.set(user_id, (devices.get(user_id) ?? 0) + 1)
  return visits.map(visit => {
    const duplicate = !visit.disconnected_at && (devices.get(visit.user_id) ?? 0) > 1
    return { ...visit, duplicate, status_label: duplicate ? 'dup' : 'user online' }
  })
}
