import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { hasBranchAccess } from '../../common/staff/permissions'
import { limitAddresses } from '../http/addressLimit'
import { limitADay } from '../http/dayLimit'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { takeTextForms } from '../http/textForms'
import { findRecord } from '../records/read'
import { isBlocked } from './devices'
import { requiredField } from './forms'
import { requireSession } from './gate'
import { isPasswordOf } from './passwords'
import { findPeople, type Person } from './people'
import { findMember, requireMember } from './rights'
import { chooseScope, isPlatformOwner, type Scope } from './scope'
import { LOCKED_OUT, openSession, sessionUser, signIn } from './sessions'

const password = z.string({ error: 'The password is missing.' }).max(1000, 'This password is too long.')
const id = z.coerce.number().int().positive().optional().catch(undefined)
/** Where the device worked last. What cannot be read of it counts as not said. */
export const formerPlace = z.object({
  business_id: id,
  branch_id: id,
  client_device_id: z.string().max(200).optional().catch(undefined),
})
const loginForm = formerPlace.extend({ username: requiredField('The username or email', 255), password })
const branchChoice = z.object({
  branch_id: z.number().int().positive(),
  business_id: z.number().int().positive().nullish(),
})

/** A whole shop comes from one address. Each try takes a twentieth of a second, for which all others wait. */
const LOGINS_PER_MINUTE = 200
/** Each is kept for a year. */
const NEW_SESSIONS_A_DAY = 100_000

export async function signInRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  const { database } = ground
  // Devices send their sign-in as one.
  takeTextForms(app)

  const mayTry = limitAddresses(app, LOGINS_PER_MINUTE)
  const countSessions = limitADay(app, NEW_SESSIONS_A_DAY, 'sign-ins')

  app.post('/api/v1/auth/login', { config: { public: true } }, async request => {
    if (!mayTry(request)) throw new Refusal(429, 'Too many sign-ins at once. Please wait a minute.')
    const form = loginForm.parse(request.body)
    const people = await findPeople(database, form.username)
    // A name that nobody has takes as long.
    for (const person of people.length > 0 ? people : [undefined])
      if ((await isPasswordOf(database, person?.id, form.password, request)) && person)
        return signInAgain(ground, person, form)
    throw new Refusal(401, 'Wrong username, email or password. Please try again.')
  })

  app.get('/api/v1/auth/me', async request => sessionUser(requireSession(request)))

  app.post('/api/v1/auth/refresh', async request => {
    const session = requireSession(request)
    countSessions(session, 1)
    return { access_token: await openSession(database, session.person.id, session, session.deviceId) }
  })

  app.post('/api/v1/auth/switch-branch', async request => {
    const session = requireSession(request)
    const { branch_id, business_id } = branchChoice.parse(request.body)
    const businessId = business_id ?? session.businessId
    if (businessId === null) throw new Refusal(400, 'Please choose a business first.')
    await requireMember(database, session, businessId, branch_id)
    const branch = await findRecord(database, 'branches', businessId, branch_id)
    if (!branch || branch.deleted_at)
      throw new Refusal(404, 'This branch is closed. Please choose another one.')
    if (session.deviceId && (await isBlocked(database, businessId, session.person.id, session.deviceId)))
      throw new Refusal(403, 'This device is blocked there. Please ask the shop owner to unblock it.')
    countSessions(session, 1)
    return signIn(ground, session.person.id, { businessId, branchId: branch_id }, session.deviceId)
  })

  /** Asks the signed-in person again before something delicate. Not 401: that would end his session. */
  app.post('/api/v1/auth/verify-password', async request => {
    const form = z.object({ password }).parse(request.body)
    const { person } = requireSession(request)
    if (!(await isPasswordOf(database, person.id, form.password, 'signed in')))
      throw new Refusal(403, 'Invalid password')
    return { success: true }
  })
}

/** A till goes on in its branch, whoever signs in, if that is open to him. Otherwise he starts in his own. */
export async function signInAgain(ground: Ground, person: Person, former: z.infer<typeof formerPlace>) {
  const scope = person.is_active
    ? ((await findFormerScope(ground, person, former)) ?? (await chooseScope(ground.database, person)))
    : null
  if (!scope) throw new Refusal(403, LOCKED_OUT)
  return signIn(ground, person.id, scope)
}

async function findFormerScope(
  { config, database }: Ground,
  person: Person,
  { business_id, branch_id, client_device_id }: z.infer<typeof formerPlace>,
): Promise<Scope | null> {
  if (!business_id || !branch_id) return null
  const member = await findMember(
    database,
    { person, isPlatformOwner: isPlatformOwner(config, person.email) },
    business_id,
  )
  if (!member || !hasBranchAccess(member, branch_id)) return null
  const branch = await findRecord(database, 'branches', business_id, branch_id)
  if (!branch?.is_active || branch.deleted_at) return null
  // His session would end there at once, and with it every other way into his own shop.
  if (client_device_id && (await isBlocked(database, business_id, person.id, client_device_id))) return null
  return { businessId: business_id, branchId: branch_id }
}
