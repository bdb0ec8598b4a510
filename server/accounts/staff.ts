import type { Grants, Membership, Role } from '../../common/records/kinds'
import { mergeGrants, type PlaceChanges, whyNotGrants, whyNotPlace } from '../../common/staff/limits'
import { isFullRole, newStaffGrants } from '../../common/staff/permissions'
import { internationalPhone } from '../../common/text/phone'
import type { Database, Queries } from '../database/database'
import { Refusal } from '../http/refusal'
import { addLocalId, findByLocalIds } from '../records/localIds'
import { findRecord } from '../records/read'
import { writeRecords } from '../records/write'
import { mayGuess } from './misses'
import { hashSecret, isPasswordOf, setPassword } from './passwords'
import {
  changePerson,
  createPerson,
  findMembership,
  joinBusiness,
  listMembers,
  lockPerson,
  type Person,
  requireFreeNames,
} from './people'
import { changePlaces } from './places'
import { type Member, requireFullRole } from './rights'
import {
  listBranchIds,
  refuseWith,
  requireAllRightsOf,
  requireBranchesOf,
  requireRankOver,
} from './staffRules'

export interface StaffAccount {
  username: string
  email: string
  full_name?: string | null
  phone?: string | null
  password?: string
}

/** Who acts, and in which business. */
export interface Employer {
  database: Database
  businessId: number
  personId: number
  /** The session that asks. */
  sessionId: number
  isPlatformOwner: boolean
  member: Member
}

/** In ten minutes, also after a day offline. Nobody types as many, and the answers tell who has an account. */
const MOST_NEW_NAMES = 200

async function requireFewNames({ database, personId }: Employer): Promise<void> {
  if (!(await mayGuess(database, 'names', `person ${personId}`, MOST_NEW_NAMES)))
    throw new Refusal(429, 'Too many new names at once. Please wait ten minutes and enter this one again.')
}

/**
 * A new account of a business. It can do nothing until it has a place there. One that was left without a place, because
 * its creation broke off, is taken over.
 */
export async function createStaffAccount(
  employer: Employer,
  account: StaffAccount,
  localId: string | null,
): Promise<number> {
  const { database, businessId } = employer
  const known = await findStaffAccountId(database, businessId, localId)
  if (known) return known
  if (!account.password)
    throw new Refusal(
      422,
      'A password is not kept after a refusal. Please add the staff member again in Staff Management.',
    )
  await requireFewNames(employer)
  const hash = await hashSecret(account.password, 'signed in')
  const phone = account.phone ? internationalPhone(account.phone) : null
  const fields = { ...account, phone, home_business_id: businessId }
  return writeRecords(database, businessId, async records => {
    const abandoned = await findAbandoned(records, fields)
    await requireFreeNames(records, fields, abandoned?.id)
    const business = await findRecord(records, 'businesses', businessId, businessId)
    const { id } =
      abandoned ?? (await createPerson(records, { ...fields, founder_id: business?.created_by ?? null }))
    // After the names: with a taken one, nobody learns whose phone has an account.
    await requireFreePhone(records, phone, id)
    if (abandoned)
      await records.query('update people set full_name = $2, phone = $3 where id = $1', [
        id,
        account.full_name ?? null,
        phone,
      ])
    await setPassword(records, id, hash)
    await noteOpener(records, employer, id)
    await addLocalId(records, 'users', { business_id: businessId, id }, localId)
    return id
  })
}

const noteOpener = (queries: Queries, { personId: openerId }: Employer, personId: number) =>
  queries.query('update people set opened_by = $2 where id = $1', [personId, openerId])

/** The account that a device knows by its own id only. */
export async function findStaffAccountId(queries: Queries, businessId: number, localId: string | null) {
  const [known] = await queries.query<{ id: number }>(
    `select id from record_aliases where business_id = $1 and kind = 'users' and local_id = $2`,
    [businessId, localId],
  )
  return known?.id
}

export async function findAbandoned(queries: Queries, account: StaffAccount & { home_business_id: number }) {
  const [person] = await queries.query<Person>(
    'select * from people where home_business_id = $1 and lower(email) = lower($2) and lower(username) = lower($3)',
    [account.home_business_id, account.email, account.username],
  )
  const places =
    person &&
    (await queries.query(`select from business_users where (data->>'user_id')::bigint = $1 limit 1`, [
      person.id,
    ]))
  return places?.length === 0 ? person : undefined
}

async function requireFreePhone(queries: Queries, phone: string | null, ownId: number): Promise<void> {
  const taken =
    phone &&
    (await queries.query('select 1 from people where phone = $1 and id is distinct from $2', [phone, ownId]))
  if (taken && taken.length > 0)
    throw new Refusal(409, 'This phone is already used. Please change it before saving.')
}

/** The account itself belongs to the business that made it; others decide about the person's place with them. */
export async function changeStaffAccount(
  employer: Employer,
  personId: number,
  changes: Partial<StaffAccount> & { is_active?: boolean; current_password?: string },
): Promise<void> {
  const { database, businessId, member } = employer
  const membership = await findMembership(database, businessId, personId)
  if (!membership) throw new Refusal(403, 'This person does not belong to your business.')
  if (personId !== employer.personId) requireRankOver(member, membership.role)

  const { is_active, password, current_password, ...account } = changes
  const [person] = await database.query<Person>('select * from people where id = $1', [personId])
  const isChanged = Object.values({ ...account, password }).some(value => value !== undefined)
  if (isChanged && person?.home_business_id !== businessId)
    throw new Refusal(403, 'This account belongs to another business. Its owner can change it there.')
  if (isChanged && personId !== employer.personId)
    await requireBranchesOf(database, businessId, member, membership)
  if (account.phone) account.phone = internationalPhone(account.phone)
  const hasNewName = (['username', 'email', 'phone'] as const).some(
    name => account[name] !== undefined && (account[name] || null) !== person?.[name],
  )
  const opensAccount = password !== undefined || hasNewName
  const opensOther = opensAccount && personId !== employer.personId
  if (person && opensOther) await requireAllRightsOf(employer, person)
  if (hasNewName) await requireFewNames(employer)
  if (opensAccount && (personId === employer.personId || isFullRole(membership.role)))
    await requireOwnPassword(employer, current_password)
  await requireFreePhone(database, account.phone ?? null, personId)
  await requireFreeNames(database, account, personId)
  // A new user name alone opens nothing.
  const isOpener =
    password !== undefined ||
    (['email', 'phone'] as const).some(
      name => account[name] !== undefined && (account[name] || null) !== person?.[name],
    )
  if (person && opensOther && isOpener) {
    await noteOpener(database, employer, personId)
    // Until this was noted, he could still join another business.
    await requireAllRightsOf(employer, person)
  }
  if (isChanged) await changePerson(database, personId, account)
  if (password)
    await setPassword(database, personId, await hashSecret(password, 'signed in'), employer.sessionId)
  if (is_active !== undefined) await changeMembership(employer, membership.id, { is_active })
}

/** Whoever stands at a till that an owner has left signed in could otherwise take his account, or another owner's. */
async function requireOwnPassword({ database, personId }: Employer, password = ''): Promise<void> {
  if (password && (await isPasswordOf(database, personId, password, 'signed in'))) return
  throw new Refusal(
    422,
    'Please enter your current password correctly. If you have none yet, choose one with "Forgot password?" when you sign in.',
  )
}

/** Gives an account of this business its place there. */
export async function createMembership(
  { database, businessId, member }: Employer,
  personId: number,
  place: { role: Role; branch_id: number | null; permissions?: Membership['permissions'] },
  isActive: boolean,
  localId: string | null,
): Promise<number> {
  requireRankOver(member, place.role)
  let person: Person | undefined
  return writeRecords(
    database,
    {
      id: businessId,
      before: async tx => {
        person = await lockPerson(tx, personId)
      },
    },
    async records => {
      const [known] = (
        await findByLocalIds(records, 'business_users', businessId, localId ? [localId] : [])
      ).values()
      if (known) return known.id
      // Otherwise anybody could take in strangers and then change their passwords.
      if (person?.home_business_id !== businessId)
        throw new Refusal(
          403,
          'This account belongs to another business. Please share a branch with it instead.',
        )
      // Whoever finds a business in his account without one goes on with its set-up, and must be alone there.
      if ((await listBranchIds(records, businessId)).length === 0)
        throw new Refusal(409, 'Please set up the first branch before you add staff.')
      const permissions = place.permissions ?? {}
      await requireBranchesOf(records, businessId, member, { ...place, permissions })
      const earlier = await findMembership(records, businessId, personId)
      // He would come back with the rights that he had, which the asker may lack.
      if (earlier && (earlier.deleted_at || !earlier.is_active))
        throw new Refusal(409, 'This person was deactivated. Please share a branch with them instead.')
      const membership =
        earlier ??
        (await joinBusiness(records, person, {
          business_id: businessId,
          ...place,
          // What he may not decide about is as it is for him: he knows the new password.
          grants: mergeGrants(member, member.grants, newStaffGrants()),
        }))
      if (!earlier && !isActive) await records.update('business_users', membership, { is_active: false })
      await addLocalId(records, 'business_users', membership, localId)
      return membership.id
    },
  )
}

async function findPlace(queries: Queries, businessId: number, membershipId: number): Promise<Membership> {
  const membership = await findRecord(queries, 'business_users', businessId, membershipId)
  if (!membership) throw new Refusal(403, 'This person does not belong to your business.')
  return membership
}

/** Whoever loses his place is signed out: sessions ask for it each time. */
export async function changeMembership(
  employer: Employer,
  membershipId: number,
  changes: PlaceChanges,
): Promise<void> {
  const { database, businessId, personId, member } = employer
  await writeRecords(database, businessId, async records => {
    const membership = await findPlace(records, businessId, membershipId)
    // He would come back with the rights that he had, which the asker may lack.
    const isAway = membership.deleted_at || !membership.is_active
    if (isAway && (changes.is_active || changes.deleted_at === null)) requireFullRole(member)
    const members = await listMembers(records, businessId)
    const branchIds = await listBranchIds(records, businessId)
    refuseWith(whyNotPlace({ ...member, user_id: personId }, membership, changes, { members, branchIds }))
    await changePlaces(records, businessId, [{ record: membership, changes }])
  })
}

export async function replaceGrants(employer: Employer, membershipId: number, items: unknown): Promise<void> {
  const { database, businessId, personId, member } = employer
  await writeRecords(database, businessId, async records => {
    const membership = await findPlace(records, businessId, membershipId)
    refuseWith(whyNotGrants({ ...member, user_id: personId }, membership))
    const stored = await findRecord(records, 'user_permissions', businessId, membershipId)
    const merged: Grants['items'] = mergeGrants(member, stored?.items ?? [], items)
    if (stored) await records.update('user_permissions', stored, { items: merged })
    else
      await records.create('user_permissions', {
        business_id: businessId,
        id: membershipId,
        business_user_id: membershipId,
        items: merged,
      })
  })
}
