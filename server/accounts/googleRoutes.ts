import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { isFullRole, openBranchIds } from '../../common/staff/permissions'
import { internationalPhone } from '../../common/text/phone'
import type { Database, Queries } from '../database/database'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { writeRecords } from '../records/write'
import { checkCode, useCode } from './codes'
import { codeField } from './forms'
import { type Identity, identityVerifier } from './google'
import { removePassword } from './passwords'
import { changePerson, createPerson, findMembership, findPerson, lockPerson, type Person } from './people'
import { mobileField } from './registrationRoutes'
import { listMemberships } from './scope'
import { formerPlace, signInAgain } from './signInRoutes'

/** Uid, e-mail and name are sent as well, but only the signed token is believed. */
const exchange = formerPlace.extend({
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
    const [known] = await ground.database.query<Person>(
      'update people set google_email = case when $3 then $2 else google_email end where google_uid = $1 returning *',
      [identity.uid, identity.email, identity.isEmailVerified],
    )
    const person = known ?? (await connectAccount(ground.database, identity, form, request.ip))
    return signInAgain(ground, person, form)
  })
}

/** At the first sign-in with Google: gives the account of this address, or makes one. */
async function connectAccount(
  database: Database,
  identity: Identity,
  form: z.infer<typeof exchange>,
  ip: string,
): Promise<Person> {
  const { uid: google_uid, email, name: full_name } = identity
  if (!identity.isEmailVerified)
    throw new Refusal(409, 'Google has not confirmed this email yet. Please confirm it there and try again.')
  const [account] = await database.query<Person>('select * from people where lower(email) = $1', [email])
  if (account?.google_uid && account.google_email === email) throw new Refusal(409, HAS_ACCOUNT)

  if (!form.phone || !form.phone_otp_code)
    throw new Refusal(428, 'Please verify your mobile number to create the account.')
  const phone = mobileField.parse(form.phone)
  const code = await checkCode(database, 'register', phone, codeField.parse(form.phone_otp_code), ip)
  if (account) return linkAccount(database, account, google_uid, phone, code)

  const username = await freeUsername(database, email)
  return database.transaction(async tx => {
    const person = await createPerson(tx, { username, email, full_name, phone, google_uid })
    await useCode(tx, code, person.id)
    return person
  })
}

const HAS_ACCOUNT = 'This email already has an account. Please sign in with its password.'

/**
 * Nobody has to show at registration that an address is his own. Whoever has the account's mobile number too goes on with
 * it as it is. Anybody else may have found an account that a stranger made for his address: he gets it alone, without the
 * password, the sessions and the number that let the stranger in. A business may have made it for him, and known his number
 * as well, and anybody can change his own number without a code; so only one counts that was proved.
 * Without it nobody gets an account that is in use: its mailbox may be open at a till, or its address mistyped.
 */
async function linkAccount(
  database: Database,
  account: Person,
  googleUid: string,
  phone: string,
  code: string,
): Promise<Person> {
  const ownNumber = account.proved_phone ?? (account.founder_id === null ? account.phone : null)
  const isMaker = internationalPhone(ownNumber ?? '') === phone
  if (!isMaker && (await isInUse(database, account))) throw new Refusal(409, HAS_ACCOUNT)
  // Comes first: if the server stops before the rest, the next sign-in does all of it again.
  if (!isMaker) await changePerson(database, account.id, { phone })
  const hasLeft = !isMaker && account.founder_id !== null
  if (hasLeft) await leaveMaker(database, account)
  await database.transaction(async tx => {
    await useCode(tx, code, account.id)
    if (!isMaker) await removePassword(tx, account.id)
    await tx.query(
      `update people set google_uid = $2, google_email = lower(email), opened_by = case when $3 then opened_by end
        where id = $1`,
      [account.id, googleUid, isMaker],
    )
  })
  return { ...account, ...(hasLeft && { home_business_id: null, founder_id: null }) }
}

/** Whether somebody is signed in to it, and works in a shop. */
async function isInUse(queries: Queries, account: Person): Promise<boolean> {
  const sessions = await queries.query(
    'select from sessions where person_id = $1 and ended_at is null and expires_at > now() limit 1',
    [account.id],
  )
  const places = await listMemberships(queries, account)
  const branches = await queries.query('select from branches where business_id = any($1) limit 1', [
    places.map(({ business_id }) => business_id),
  ])
  return sessions.length > 0 && branches.length > 0
}

/** The account is his own from now on, and his work there an invitation, by which he comes back to the place that he had. */
async function leaveMaker(database: Database, { id, home_business_id }: Person): Promise<void> {
  if (home_business_id === null) return
  await writeRecords(database, { id: home_business_id, before: tx => lockPerson(tx, id) }, async records => {
    const member = await findMembership(records, home_business_id, id)
    if (member?.is_active && !member.deleted_at) {
      await records.update('business_users', member, { is_active: false })
      await records.query(
        `insert into invitations (business_id, branch_id, person_id, role, invited_by)
           select business_id, branches.id, $2, $3, owner.id
             from branches, (select (data->>'user_id')::bigint as id from business_users
                              where business_id = $1 and data->>'role' = 'owner' and deleted_at is null
                                and (data->>'is_active')::boolean
                              order by id limit 1) owner
            where business_id = $1 and deleted_at is null and ($4::bigint[] is null or branches.id = any($4))
            order by branches.id limit 1 on conflict do nothing`,
        [home_business_id, id, isFullRole(member.role) ? 'admin' : 'staff', openBranchIds(member)],
      )
    }
    await records.query('update people set home_business_id = null, founder_id = null where id = $1', [id])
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
