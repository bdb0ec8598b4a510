import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { limitAddresses } from '../http/addressLimit'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { findRecord } from '../records/read'
import { isBlocked } from './devices'
import { requiredField } from './forms'
import { requireSession } from './gate'
import { isPasswordOf } from './passwords'
import { findPerson, type Person } from './people'
import { requireMember } from './rights'
import { chooseScope } from './scope'
import { LOCKED_OUT, openSession, sessionUser, signIn } from './sessions'

const password = z.string({ error: 'The password is missing.' }).max(1000, 'This password is too long.')
const loginForm = z.object({ username: requiredField('The username or email', 255), password })
const branchChoice = z.object({
  branch_id: z.number().int().positive(),
  business_id: z.number().int().positive().nullish(),
})

/** A whole shop comes from one address. Each try takes a twentieth of a second, for which all others wait. */
const LOGINS_PER_MINUTE = 200

export async function signInRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  const { database } = ground

  const mayTry = limitAddresses(app, LOGINS_PER_MINUTE)

  app.post('/api/v1/auth/login', { config: { public: true } }, async request => {
    if (!mayTry(request)) throw new Refusal(429, 'Too many sign-ins at once. Please wait a minute.')
    const form = loginForm.parse(request.body)
    const person = await findPerson(database, form.username)
    const isRight = await isPasswordOf(database, person?.id, form.password, request)
    if (!person || !isRight) throw new Refusal(401, 'Wrong username, email or password. Please try again.')
    return signInAtHome(ground, person)
  })

  app.get('/api/v1/auth/me', async request => sessionUser(requireSession(request)))

  app.post('/api/v1/auth/refresh', async request => {
    const session = requireSession(request)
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
    return signIn(ground, session.person.id, { businessId, branchId: branch_id }, session.deviceId)
  })

  /** Asks the signed-in person again before something delicate. Not 401: that would end his session. */
  app.post('/api/v1/auth/verify-password', async request => {
    const form = z.object({ password }).parse(request.body)
    const { person, id: sessionId } = requireSession(request)
    if (!(await isPasswordOf(database, person.id, form.password, { sessionId })))
      throw new Refusal(403, 'Invalid password')
    return { success: true }
  })
}

export async function signInAtHome(ground: Ground, person: Person) {
  const scope = person.is_active ? await chooseScope(ground.database, person) : null
  if (!scope) throw new Refusal(403, LOCKED_OUT)
  return signIn(ground, person.id, scope)
}
