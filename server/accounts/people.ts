import type { Grants, Membership, Role, User } from '../../common/records/kinds'
import { isFullRole, newStaffGrants } from '../../common/staff/permissions'
import { type Database, isTaken, type Queries } from '../database/database'
import { Refusal } from '../http/refusal'
import { findRecord, listRecords, type RecordRow, toRecord } from '../records/read'
import { type RecordWriter, writeRecords } from '../records/write'

/** A row of the table `people`. */
export interface Person {
  id: number
  username: string
  email: string
  full_name: string | null
  phone: string | null
  /** The last one whose code he has entered. */
  proved_phone: string | null
  is_active: boolean
  home_business_id: number | null
  google_uid: string | null
  /** What Google has proved to be his. His address may have been changed since. */
  google_email: string | null
  /** Whoever else has chosen what he signs in with. Null once he has entered a code for a password of his own. */
  opened_by: number | null
  /** The address under which the server made this account the platform owner's. */
  platform_owner_email: string | null
  /** Who answers for an account that a business has made, without a code by SMS. Null: he does so himself. */
  founder_id: number | null
  /** His first account with the same mobile number, which answers for all of them. Null: he has proved none. */
  first_id: number | null
}

export type NewPerson = Pick<Person, 'username' | 'email'> & Partial<Omit<Person, 'id'>>

/**
 * By e-mail address or user name. There may be two: somebody has another person's address as his user name since before
 * that was refused, or the other has proved to Google that it is his. He whose address it is comes first.
 */
export const findPeople = (queries: Queries, identifier: string): Promise<Person[]> =>
  queries.query<Person>(
    `select * from people where lower(email) = lower($1) or lower(username) = lower($1)
      order by lower(email) = lower($1) desc`,
    [identifier.trim()],
  )

export const findPerson = async (queries: Queries, identifier: string): Promise<Person | undefined> =>
  (await findPeople(queries, identifier))[0]

/** Whether nobody else signs in with it, be it as his user name or as his address. */
export const isFreeName = async (queries: Queries, name: string, ownId?: number): Promise<boolean> =>
  (await findPeople(queries, name)).every(({ id }) => id === ownId)

/** Who answers for a business, see `answererOf`. He may have made hundreds. */
export async function findFounder(queries: Queries, businessId: number): Promise<number | undefined> {
  const [founder] = await queries.query<{ id: number }>(
    `select coalesce(founder_id, first_id, people.id) as id
       from businesses join people on people.id = (data->>'created_by')::bigint where businesses.id = $1`,
    [businessId],
  )
  return founder?.id
}

export async function requireFreeNames(
  queries: Queries,
  names: Partial<Pick<Person, 'username' | 'email'>>,
  ownId?: number,
): Promise<void> {
  for (const name of ['username', 'email'] as const)
    if (names[name] && !(await isFreeName(queries, names[name], ownId))) throw isUsed(name)
}

const isUsed = (name: string) =>
  new Refusal(409, `This ${name} is already used. Please change it before saving.`)

export async function createPerson(queries: Queries, fields: NewPerson): Promise<Person> {
  const [person] = await queries
    .query<Person>(
      `insert into people (username, email, full_name, phone, home_business_id, google_uid, google_email, founder_id)
       values ($1, $2, $3, $4, $5, $6, case when $6::text is not null then lower($2) end,
               (select coalesce(founder_id, first_id, id) from people where id = $7 and platform_owner_email is null))
       returning *`,
      [
        fields.username,
        fields.email,
        fields.full_name ?? null,
        fields.phone ?? null,
        fields.home_business_id ?? null,
        fields.google_uid ?? null,
        fields.founder_id ?? null,
      ],
    )
    .catch(refuseTakenName)
  if (!person) throw new Error('The database gave no person.')
  return person
}

function refuseTakenName(error: unknown): never {
  if (isTaken(error, 'people_username')) throw isUsed('username')
  if (isTaken(error, 'people_email')) throw isUsed('email')
  throw error
}

/**
 * Whoever changes a person or the list of his businesses locks him first and the businesses afterwards, in this
 * order everywhere, so that no copy of him is missed and nothing deadlocks.
 */
export async function lockPerson(tx: Queries, personId: number): Promise<Person> {
  const [person] = await tx.query<Person>('select * from people where id = $1 for no key update', [personId])
  if (!person) throw new Error(`There is no person ${personId}.`)
  return person
}

type PersonChanges = Partial<Pick<Person, 'username' | 'email' | 'full_name' | 'phone' | 'is_active'>>

/** Changes the account and its copy in each of the person's businesses. */
export async function changePerson(
  database: Database,
  personId: number,
  changes: PersonChanges,
): Promise<Person> {
  return writeRecords(
    database,
    async tx => {
      const { username, email } = await lockPerson(tx, personId)
      const names = {
        ...(changes.username !== username && { username: changes.username }),
        ...(changes.email !== email && { email: changes.email }),
      }
      await requireFreeNames(tx, names, personId)
      const rows = await tx.query<{ business_id: number }>(
        `select business_id from business_users where (data->>'user_id')::bigint = $1`,
        [personId],
      )
      return rows.map(row => row.business_id)
    },
    async records => {
      const [person] = await records
        .query<Person>(
          `update people set (username, email, full_name, phone, is_active) =
             (select username, email, full_name, phone, is_active
                from jsonb_populate_record(people, $2))
            where id = $1 returning *`,
          [personId, JSON.stringify(changes)],
        )
        .catch(refuseTakenName)
      if (!person) throw new Error(`There is no person ${personId}.`)
      for (const business_id of records.businessIds)
        await records.update('users', { business_id, id: personId }, userFields(person, business_id))
      return person
    },
  )
}

/** Any shop can invite him without being asked, so only his own learns his phone number. */
function userFields(person: Person, businessId: number) {
  const { username, email, full_name, is_active } = person
  const phone = person.home_business_id === businessId ? person.phone : null
  return { username, email, full_name, phone, is_active } satisfies Partial<User>
}

export async function findMembership(
  queries: Queries,
  businessId: number,
  personId: number,
): Promise<Membership | undefined> {
  const [row] = await queries.query<RecordRow>(
    `select * from business_users where (data->>'user_id')::bigint = $1 and business_id = $2`,
    [personId, businessId],
  )
  return row && toRecord<'business_users'>(row)
}

export interface Place {
  business_id: number
  /** Home branch; null for owners without a branch yet, and for people who only help out. */
  branch_id: number | null
  role: Role
  permissions?: Membership['permissions']
  /** The rights that a new member begins with, unless his role has all. */
  grants?: Grants['items']
}

/**
 * Makes the locked person (`lockPerson`) a member of the locked business, or gives a former member his new place.
 * New staff can work at once; people from another business get their rights one by one.
 */
export async function joinBusiness(records: RecordWriter, person: Person, place: Place): Promise<Membership> {
  const { business_id, branch_id, role, permissions = {}, grants = newStaffGrants() } = place
  const copy = { business_id, id: person.id }
  if (await findRecord(records, 'users', business_id, person.id))
    await records.update('users', copy, { ...userFields(person, business_id), deleted_at: null })
  else await records.create('users', { ...copy, ...userFields(person, business_id) })

  const fields = { role, permissions, is_active: true }
  const former = await findMembership(records, business_id, person.id)
  if (former) return records.update('business_users', former, { ...fields, branch_id, deleted_at: null })

  const { record: member } = await records.create('business_users', {
    business_id,
    branch_id,
    user_id: person.id,
    ...fields,
  })
  if (!isFullRole(role) && !permissions.branch_share_only)
    await records.create('user_permissions', {
      business_id,
      id: member.id,
      business_user_id: member.id,
      items: grants,
    })
  return member
}

/** The active members of a business. */
export async function listMembers(queries: Queries, businessId: number): Promise<Membership[]> {
  const members = await listRecords(queries, 'business_users', businessId)
  return members.filter(member => member.is_active)
}
