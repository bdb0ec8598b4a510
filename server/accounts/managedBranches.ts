/*
 * Finds the branches that a person may manage. The memberships with a full role choose the
 * businesses for the query, and are asked again about each branch that comes back.
 */
import { hasBranchAccess, isFullRole } from '../../common/staff/permissions'
import type { Queries } from '../database/database'
import { listMemberships } from './scope'
import type { Session } from './sessions'

interface ManagedBranch {
  business_id: number
  branch_id: number
  business_name: string
  branch_name: string
  timezone: string
}

/** The active branches of which a person is owner or admin now; all of them for the platform's owner. */
export async function listManagedBranches(
  queries: Queries,
  { person, isPlatformOwner }: Pick<Session, 'person' | 'isPlatformOwner'>,
): Promise<ManagedBranch[]> {
  const places = (await listMemberships(queries, person)).filter(({ role }) => isFullRole(role))
  // With no full role the list is empty, and `any` of an empty list matches nothing: only $1 can
  // then let rows through.
  const branches = await queries.query<ManagedBranch>(
    `select business_id, branch.id as branch_id, business.data->>'business_name' as business_name,
            branch.data->>'branch_name' as branch_name, coalesce(business.data->>'timezone', '') as timezone
       from branches branch join businesses business using (business_id)
      where ($1 or business_id = any($2)) and branch.deleted_at is null and business.deleted_at is null
        and (branch.data->>'is_active')::boolean
      order by business_id, branch.id`,
    [isPlatformOwner, places.map(place => place.business_id)],
  )
  // One place in business 4 brings every active branch of business 4 out of the query. Whether
  // that place reaches this very branch is decided here.
  return branches.filter(
    ({ business_id, branch_id }) =>
      isPlatformOwner ||
      places.some(place => place.business_id === business_id && hasBranchAccess(place, branch_id)),
  )
}
