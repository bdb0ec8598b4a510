import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import type { Queries } from '../database/database'
import type { Ground } from '../ground'
import { Refusal } from '../refusal'
import { checkCode, useCode } from './codes'
import { codeField } from './forms'
import { type Identity, identityVerifier } from './google'
import { createPerson, findPerson, type Person } from './people'
import { mobileField } from './registrationRoutes'
import { isPlatformOwner } from './scope'
import { signInAtHome } from './signInRoutes'

/** Uid, e-mail and name are sent as well, but only the signed token is believed. */
const exchange = z.object({
  id_token: z.string().max(10_000),
  phone: z.string().nullish(),
  phone_otp_code: z.string().nullish(),
})

export async function googleRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  const verify = ground.config.google && identityVerifier(ground.config.google)

  app.post('/api/v1/auth/google', { config: { public: true } }, async request => {
    if (!verify) throw new Refusal(503, 'Sign-in with Google is not set up on this server.')
    const form = exchange.parse(request.body)
    const identity = await verify(form.id_token)
    const person = (await findKnown(ground, identity)) ?? (await createVerified(ground, identity, form))
    return signInAtHome(ground, person)
  })
}

async function findKnown({ database }: Ground, identity: Identity): Promise<Person | undefined> {
  const [known] = await database.query<Person>('select * from people where google_uid = $1', [identity.uid])
  if (known) return known
  const [sameEmail] = await database.query<Person>('select * from people where lower(email) = $1', [
    identity.email,
  ])
  if (!sameEmail) return undefined
  if (!identity.isEmailVerified || sameEmail.google_uid)
    throw new Refusal(409, 'This email already has an account. Please sign in with its password.')
  await database.query('update people set google_uid = $2 where id = $1', [sameEmail.id, identity.uid])
  return sameEmail
}

async function createVerified(
  { config, database }: Ground,
  identity: Identity,
  form: z.infer<typeof exchange>,
): Promise<Person> {
  if (!form.phone || !form.phone_otp_code)
    throw new Refusal(428, 'Please verify your mobile number to create the account.')
  const phone = mobileField.parse(form.phone)
  if (isPlatformOwner(config, identity.email) && !identity.isEmailVerified)
    throw new Refusal(409, 'This email is already used. Please change it before saving.')
  await checkCode(database, 'register', phone, codeField.parse(form.phone_otp_code))
  const username = await freeUsername(database, identity.email)
  return database.transaction(async tx => {
    const { uid: google_uid, email, name: full_name } = identity
    const person = await createPerson(tx, { username, email, full_name, phone, google_uid })
    await useCode(tx, 'register', phone)
    return person
  })
}

/** The part before the @, with a number behind it where somebody has that name. */
async function freeUsername(queries: Queries, email: string): Promise<string> {
  const name = email.split('@')[0]?.slice(0, 40) || 'user'
  for (let number = 1; ; number++) {
    const username = number === 1 ? name : `${name}${number}`
    if (!(await findPerson(queries, username))) return username
  }
}
