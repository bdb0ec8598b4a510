import { type Action, hasPermission, isFullRole, type Module } from '../../common/staff/permissions'
import { getTablesRowsByTableOrEntity } from '../storage/reads/rows'
import { authService } from './authService'
import { isInUse, readMemberships } from './openBranches'
import { isPlatformOwner } from './platformOwner'

export interface Rights {
  role: string | null
  /** After the first sign-in on a device his own rows are still on their way. */
  areComing?: boolean
  grants: { module: string; action: string; is_granted: boolean }[]
  /** He is owner or admin of some business, perhaps another one. */
  runsABusiness?: boolean
}

const GRANTS = ['user_permissions', 'user_permission']
export const NO_RIGHTS: Rights = { role: null, grants: [] }

/** What the signed-in person may do in the present business, from this device's own rows. */
export async function readRights(): Promise<Rights> {
  const user = await authService.getUser()
  if (!user?.business_id) return NO_RIGHTS
  if (isPlatformOwner(user)) return { role: 'owner', grants: [] }

  const memberships = await readMemberships()
  const ownRows = memberships.filter(
    row => Number(row.user_id) === user.id && Number(row.business_id) === Number(user.business_id),
  )
  const own = ownRows.find(isInUse)
  // Right after the sign-in there are no rows yet, but the session knows the role.
  const role = (String(own?.role ?? '').trim() || user.role || '').trim().toLowerCase() || null
  const runsABusiness = memberships.some(
    row => isInUse(row) && Number(row.user_id) === user.id && isFullRole(String(row.role)),
  )
  const areComing = ownRows.length === 0 && !isFullRole(role)
  if (!own || isFullRole(role)) return { role, areComing, grants: [], runsABusiness }

  const id = Number(own.id ?? own.server_id)
  const rows = await getTablesRowsByTableOrEntity(GRANTS, GRANTS)
  const grants = rows
    .filter(row => Number(row.business_user_id) === id && !row.deleted_at)
    .map(row => ({
      module: String(row.module ?? row.module_name),
      action: String(row.action ?? row.action_name),
      // The check below takes whatever a database may have made of yes and no.
      is_granted: row.is_granted as boolean,
    }))
  // The last row of a pair counts, and the check takes the first.
  return { role, grants: grants.reverse(), runsABusiness }
}

/** For work that is done without a screen. */
export async function isPermitted<M extends Module>(module: M, action: Action<M>): Promise<boolean> {
  const { role, grants } = await readRights()
  return role !== null && hasPermission(role, grants, module, action)
}
