import type { Membership } from '../../common/records/kinds'
import { hasBranchAccess } from '../../common/staff/permissions'
import type { TableRow } from '../storage/database/schema'
import { getTablesRowsByTableOrEntity } from '../storage/reads/rows'
import type { Branch, SessionUser } from './types'

const MEMBERSHIPS = ['business_users', 'business_user']

export const readMemberships = () => getTablesRowsByTableOrEntity(MEMBERSHIPS, MEMBERSHIPS)

export const isInUse = (row: TableRow) => row.is_active !== false && !row.deleted_at

type User = Pick<SessionUser, 'id' | 'role' | 'business_id' | 'branch_id' | 'is_platform_owner'>

/**
 * Tells where somebody may work as long as the server cannot be asked. A device holds every branch of its business,
 * also those that are closed to him, and perhaps some of another business that a colleague works for.
 */
export async function openBranchesOf(
  user: User,
): Promise<(branch: Pick<Branch, 'id' | 'business_id'>) => boolean> {
  if (user.is_platform_owner) return () => true
  const own = (await readMemberships()).filter(row => Number(row.user_id) === user.id)
  return ({ id, business_id }) => {
    const row = own.find(row => Number(row.business_id) === Number(business_id))
    // The server writes them whole.
    if (row) return isInUse(row) && hasBranchAccess(row as unknown as Membership, id)
    // Right after the sign-in there are no rows yet, but the session knows his place.
    const place = { role: user.role as Membership['role'], branch_id: user.branch_id, permissions: {} }
    return Number(business_id) === user.business_id && hasBranchAccess(place, id)
  }
}
