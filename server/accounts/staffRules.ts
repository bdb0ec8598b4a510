import { MORE_RIGHTS, whyNotBranches, whyNotRank, whyNotSignIn } from '../../common/staff/limits'
import { isFullRole } from '../../common/staff/permissions'
import type { Queries } from '../database/database'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { findRecord, listRecords } from '../records/read'
import type { Person } from './people'
import { findMember, type Member } from './rights'
import { isPlatformOwner, listMemberships, type Place } from './scope'

/** For the answers of `common/staff/limits`. */
export function refuseWith(sentence: string | null): void {
  if (sentence) throw new Refusal(403, sentence)
}

export function requireRankOver(member: Member, ...roles: (string | undefined)[]): void {
  refuseWith(whyNotRank(member, ...roles))
}

export async function listBranchIds(queries: Queries, businessId: number): Promise<number[]> {
  return (await listRecords(queries, 'branches', businessId)).map(({ id }) => id)
}

export async function requireBranchesOf(
  queries: Queries,
  businessId: number,
  member: Member,
  after: Place,
): Promise<void> {
  refuseWith(whyNotBranches(member, await listBranchIds(queries, businessId), after))
}

/**
 * Whoever sets a person's password, or the phone, address or name that he signs in with, can act as him wherever he
 * works. So the asker must be able to do all that already.
 */
export async function requireAllRightsOf(asker: Asker, person: Person): Promise<void> {
  const { database, businessId, personId, member, isPlatformOwner } = asker
  if (isPlatformOwner) return
  if (person.platform_owner_email) throw new Refusal(403, MORE_RIGHTS)
  const own = await listMemberships(database, { id: personId })
  // Also those that rest: they can be taken up again.
  const places = await database.query<{ business_id: number; id: number; role: string }>(
    `select business_id, id, data->>'role' as role from business_users
      where (data->>'user_id')::bigint = $1 and (deleted_at is null or business_id = $2)`,
    [person.id, businessId],
  )
  for (const { business_id, id, role } of places) {
    if (business_id === businessId) {
      const grants = (await findRecord(database, 'user_permissions', businessId, id))?.items ?? []
      refuseWith(whyNotSignIn(member, { role, grants }))
      continue
    }
    const ownRole = own.find(place => place.business_id === business_id)?.role
    if (!isFullRole(ownRole) || (role === 'owner' && ownRole !== 'owner'))
      throw new Refusal(403, 'This person also works in another business. They can change this themselves.')
  }
}

/**
 * Whoever has set those can act as him wherever he works later, too. So he comes into another business alone, unless that
 * person has a full role there.
 */
export async function requireOwnSignIn(
  ground: Pick<Ground, 'config'> & { database: Queries },
  personId: number,
  businessId: number | null,
): Promise<void> {
  const [{ opened_by: opener } = { opened_by: null }] = await ground.database.query<
    Pick<Person, 'opened_by'>
  >('select opened_by from people where id = $1', [personId])
  if (opener !== null && !(businessId && (await isManagerOf(ground, opener, businessId))))
    throw new Refusal(
      409,
      'Somebody else has set your password or mobile number, and could sign in there in your name. First sign out, press "Forgot password?" and choose a password of your own. If no code comes, ask the shop that made your account to enter your mobile number.',
    )
}

/** Owners and admins, and the platform's owner. */
export async function isManagerOf(
  { config, database }: Pick<Ground, 'config'> & { database: Queries },
  personId: number,
  businessId: number,
): Promise<boolean> {
  const [person] = await database.query<Person>('select * from people where id = $1 and is_active', [
    personId,
  ])
  const asks = person && { person, isPlatformOwner: isPlatformOwner(config, person.email) }
  return isFullRole((asks && (await findMember(database, asks, businessId)))?.role)
}

interface Asker {
  database: Queries
  businessId: number
  personId: number
  member: Member
  isPlatformOwner: boolean
}
