/*
 * Answers who is online, with which printers and blocks, and blocks or unblocks a device for a
 * person. The reading routes settle on a place through askedPlace and then query it. The two
 * writing routes parse the same form, let askedAbout establish whom it concerns and in which
 * business, check rank where it is needed and look up the device id before they write. The
 * device-access route stands apart: it is public and works from the session or token that the
 * request brings.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { z } from 'zod'
import type { Role } from '../../common/records/kinds'
import { bindDevice, blockDevice, deviceIdField, isEndedByBlock, unblockDevice } from '../accounts/devices'
import { askedBy, requireSession, SESSION_ENDED, tokenOf } from '../accounts/gate'
import { findMembership } from '../accounts/people'
import { requireFullRole, requireMember } from '../accounts/rights'
import type { Scope } from '../accounts/scope'
import type { Session } from '../accounts/sessions'
import { requireRankOver } from '../accounts/staffRules'
import type { Queries } from '../database/database'
import { limitAddresses } from '../http/addressLimit'
import type { Ground } from '../http/ground'
import { TOO_MUCH_AT_ONCE } from '../http/jsonLimit'
import { Refusal } from '../http/refusal'
import { listPrinterOwners } from './printers'
import { realtimeSocket } from './realtimeSocket'
import { listOnlineVisits, listVisits, onlineDevices, withStatus } from './visits'

const branchQuery = z.object({ branch_id_param: z.coerce.number().int().positive().optional() })
/**
 * Here session_id is the id of a visit, as the lists hand it out, and findDevice looks it up. An
 * unreadable one such as "abc" becomes null instead of failing the form, because client_device_id
 * may be enough.
 */
const login = z.object({
  user_id: z.coerce.number().int().positive(),
  client_device_id: deviceIdField.nullish(),
  session_id: z.coerce.number().int().positive().nullish().catch(null),
  device: z.string().trim().max(200).nullish(),
  except_device_id: deviceIdField.nullish(),
})
type Login = z.infer<typeof login>

/** For each address: a whole shop's devices ask every minute or so. */
const ACCESS_PER_MINUTE = 1200

/** Who is online in a branch, and who may not sign in on which device. */
export async function presenceRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  const { database } = ground
  await app.register(realtimeSocket, ground)

  const mayAsk = limitAddresses(app, ACCESS_PER_MINUTE)
  // Public, because a block ends the session, and its device still has to learn why.
  app.get('/api/v1/sync/device-access', { config: { public: true } }, async request => {
    if (!mayAsk(request)) throw new Refusal(429, TOO_MUCH_AT_ONCE)
    const { client_device_id } = z.object({ client_device_id: deviceIdField.min(1) }).parse(request.query)
    // A live session learns whether this device is blocked. Without one, the token shows whether a
    // block ended the session; if not, the answer is 401.
    const session = await askedBy(ground, request)
    if (session) return { blocked: await bindDevice(database, session, client_device_id) }
    if (await isEndedByBlock(database, tokenOf(request) ?? '', client_device_id)) return { blocked: true }
    throw new Refusal(401, SESSION_ENDED)
  })

  app.get('/api/v1/sync/online-sessions', async request => {
    const sessions = onlineDevices(await listOnlineVisits(database, await askedPlace(database, request)))
    return { success: true, count: sessions.length, sessions }
  })

  app.get('/api/v1/sync/online-users', async request => ({
    success: true,
    users: await listPrinterOwners(database, await askedPlace(database, request)),
  }))

  app.get('/api/v1/sync/online-presence', async request => {
    const place = await askedPlace(database, request)
    const visits = await listVisits(database, place)
    const online = onlineDevices(visits)
    // Duplicates are counted over devices, not visits. Two open visits of one device make one
    // entry in online, so neither is marked. With a till and a phone the count is 2, and the open
    // visits of both get "dup", while ended ones do not.
    const history = withStatus(visits, online).map(visit => ({ ...visit, already_signed_in: false }))
    return { success: true, online, history, blocks: await listBlocks(database, place) }
  })

  app.post('/api/v1/sync/online-sessions/revoke', async request => {
    const form = login.parse(request.body)
    const { session, businessId, role } = await askedAbout(database, request, form)
    // A person may block a device of his own without any rank; unblocking asks for rank even then.
    if (form.user_id !== session.person.id) await requireSuperior(database, session, businessId, role)
    const device = await findDevice(database, businessId, form)
    // Compared after findDevice, because the form may name the device by its visit alone.
    if (device === form.except_device_id) throw new Refusal(400, 'This is the device that you are using.')
    await blockDevice(database, {
      businessId,
      personId: form.user_id,
      deviceId: device,
      deviceLabel: form.device ?? null,
      blockedBy: session.person.id,
    })
    return { success: true }
  })

  app.post('/api/v1/sync/online-sessions/unblock', async request => {
    const form = login.parse(request.body)
    const { session, businessId, role } = await askedAbout(database, request, form)
    await requireSuperior(database, session, businessId, role)
    await unblockDevice(database, businessId, form.user_id, await findDevice(database, businessId, form))
    return { success: true }
  })
}

/** The branch that the address names, if it is open to the person, else that of his session. */
async function askedPlace(queries: Queries, request: FastifyRequest): Promise<Scope> {
  const session = requireSession(request)
  const { branch_id_param: branchId = session.branchId } = branchQuery.parse(request.query)
  // Without a business there is no membership to check, and the queries on this place find
  // nothing, since a comparison with null is not true in SQL.
  if (session.businessId !== null) await requireMember(queries, session, session.businessId, branchId)
  return { businessId: session.businessId, branchId }
}

/** Owners and admins, but no admin shuts the owner out of his own shop. */
async function requireSuperior(queries: Queries, session: Session, businessId: number, role?: Role) {
  // The role passed in is that of the person concerned, not of the caller, and is undefined when
  // he has no membership.
  const member = await requireMember(queries, session, businessId)
  requireFullRole(member)
  requireRankOver(member, role)
}

async function askedAbout(queries: Queries, request: FastifyRequest, { user_id }: Login) {
  const session = requireSession(request)
  const { businessId } = session
  const membership = businessId === null ? undefined : await findMembership(queries, businessId, user_id)
  // A caller may ask about himself even if no membership is found; the role is then undefined.
  // Past this check businessId is a number.
  if (businessId === null || (!membership && user_id !== session.person.id))
    throw new Refusal(403, 'This person does not belong to your business.')
  return { session, businessId, role: membership?.role }
}

/** A block needs the id of the device: a name such as "Windows" would mean all computers of a person. */
async function findDevice(queries: Queries, businessId: number, form: Login): Promise<string> {
  // An id that starts with "label_" does not count as the id of a device, so the visit is
  // consulted instead.
  if (form.client_device_id && !form.client_device_id.startsWith('label_')) return form.client_device_id
  // Business and person are part of the condition, so the number of a visit in another shop or of
  // another person finds no row. A null session_id finds none either and ends in the refusal
  // below.
  const [visit] = await queries.query<{ device_id: string | null }>(
    `select visit.device_id from visits visit join sessions on sessions.id = visit.session_id
      where visit.id = $1 and visit.business_id = $2 and sessions.person_id = $3`,
    [form.session_id, businessId, form.user_id],
  )
  if (visit?.device_id) return visit.device_id
  throw new Refusal(400, 'This device has not told its name yet. Please try again when it is online.')
}

/**
 * The branch of the place is left out on purpose of the query: blocks are stored by business, so
 * each branch gets the same list.
 */
async function listBlocks(queries: Queries, { businessId }: Scope) {
  return queries.query(
    `select person_id as user_id, coalesce(nullif(full_name, ''), username) as user_name,
            device_id as client_device_id, device_label, null as except_client_device_id, blocked_at
       from device_blocks join people on people.id = person_id
      where business_id = $1 order by blocked_at desc`,
    [businessId],
  )
}
