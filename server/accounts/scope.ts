import type { Membership } from '../../common/records/kinds'
import { isFullRole, openBranchIds } from '../../common/staff/permissions'
import { stripControlChars } from '../../common/text/cleanText'
import type { Config } from '../config'
import type { Queries } from '../database/database'
import { type RecordRow, toRecord } from '../records/read'
import type { Person } from './people'

/** Where a session works. Without a business or a branch its person is still setting them up. */
export interface Scope {
  businessId: number | null
  branchId: number | null
}

export type Place = Pick<Membership, 'role' | 'branch_id' | 'permissions'>

/** The account that looks after the whole platform is at home in every business. */
export const PLATFORM_OWNER: Place = { role: 'owner', branch_id: null, permissions: {} }

/** Compares the address as it would be stored: whoever may give it to an account gives away the platform. */
export function isPlatformOwner(config: Config, email: string): boolean {
  return (
    config.platformOwnerEmail !== '' && stripControlChars(email).toLowerCase() === config.platformOwnerEmail
  )
}

/** His active memberships: his own business first, then those that invited him, the oldest first. */
export async function listMemberships(queries: Queries, person: Pick<Person, 'id'>): Promise<Membership[]> {
  const rows = await queries.query<RecordRow>(
    `select member.* from business_users member join people on people.id = $1
      where (data->>'user_id')::bigint = $1 and deleted_at is null and (data->>'is_active')::boolean
      order by business_id is not distinct from home_business_id desc, member.created_at, member.id`,
    [person.id],
  )
  return rows.map(row => toRecord<'business_users'>(row))
}

/** Where a person works until he chooses for himself; null when he was locked out of every business he had. */
export async function chooseScope(queries: Queries, person: Person): Promise<Scope | null> {
  for (const member of await listMemberships(queries, person)) {
    const scope = await chooseBranch(queries, member.business_id, member)
    if (scope) return scope
  }
  return person.home_business_id === null ? { businessId: null, branchId: null } : null
}

/** His home branch if he may enter it, else the main branch, else any; null when none is open to him. */
export async function chooseBranch(
  queries: Queries,
  businessId: number,
  place: Place,
): Promise<Scope | null> {
  const [branch] = await queries.query<{ id: number }>(
    `select id from branches
      where business_id = $1 and deleted_at is null and (data->>'is_active')::boolean
        and ($2::bigint[] is null or id = any($2))
      order by (id = $3) desc, (data->>'is_main_branch')::boolean desc nulls last, id limit 1`,
    [businessId, openBranchIds(place), place.branch_id],
  )
  if (branch) return { businessId, branchId: branch.id }
  // Owners and admins of a business without branches are the ones who can make the first.
  return isFullRole(place.role) ? { businessId, branchId: null } : null
}
