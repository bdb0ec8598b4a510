import { MORE_RIGHTS, whyNotBranches, whyNotRank, whyNotSignIn } from '../../common/staff/limits'
import { isFullRole } from '../../common/staff/permissions'
import type { Queries } from '../database/database'
import { Refusal } from '../http/refusal'
import { findRecord, listRecords } from '../records/read'
import type { Person } from './people'
import type { Member } from './rights'
import { listMemberships, type Place } from './scope'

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

interface Asker {
  database: Queries
  businessId: number
  personId: number
  member: Member
  isPlatformOwner: boolean
}
