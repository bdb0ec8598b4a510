import { useEffect } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import type { Kind } from '../../common/records/kinds'
import { type Action, hasPermission, isFullRole, type Module } from '../../common/staff/permissions'
import { isOffered, type WriteAction } from '../../common/staff/rights'
import { onAppEvent } from '../foundation/events'
import { followStored } from '../storage/live/followStored'
import { getTablesRowsByTableOrEntity } from '../storage/reads/rows'
import { hasUnsavedWork } from '../ui/layers/unsavedWork'
import { authService } from './authService'
import { isInUse, readMemberships } from './openBranches'
import { isPlatformOwner } from './platformOwner'

interface Rights {
  role: string | null
  /** After the first sign-in on a device his own rows are still on their way. */
  areComing?: boolean
  grants: { module: string; action: string; is_granted: boolean }[]
  /** He is owner or admin of some business, perhaps another one. */
  runsABusiness?: boolean
}

const GRANTS = ['user_permissions', 'user_permission']
const RETRY_IN_MS = 1000
const NO_RIGHTS: Rights = { role: null, grants: [] }

/** What the signed-in person may do in the present business, from this device's own rows. */
async function readRights(): Promise<Rights> {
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

/** "owner", "admin" and others, in lower case; null without a role in the present business. */
export async function getCurrentUserRole(): Promise<string | null> {
  return (await readRights()).role
}

const store = createStore<{ rights: Rights | null }>(() => ({ rights: null }))
let newestRead = 0

/** The former rights stay on the screen until the new ones are known, so that nothing disappears for a moment. */
async function refresh(): Promise<void> {
  const read = ++newestRead
  const rights = await readRights().catch(error => {
    console.error('Failed to load permissions:', error)
    return null
  })
  if (read !== newestRead) return
  if (rights) store.setState({ rights })
  // One failed read must not leave even the owner without any right.
  else setTimeout(() => read === newestRead && refresh(), RETRY_IN_MS)
}

function start(): void {
  if (newestRead) return
  void refresh()
  onAppEvent('userBranchChanged', refresh)
  // After a session that the server has ended, the next person signs in without a reload.
  onAppEvent('sessionStarted', refresh)
  followStored(['business_users', 'user_permissions'], refresh)
  onAppEvent('sessionEnded', () => {
    newestRead++
    // Without rights, the screens would drop what was typed into them.
    if (!hasUnsavedWork()) store.setState({ rights: null })
  })
}

/** The rights of the signed-in person for a screen. "No" is final only when `loading` is false. */
export function usePermissions() {
  useEffect(start, [])
  const { rights } = useStore(store)
  const { role, grants, areComing, runsABusiness = false } = rights ?? NO_RIGHTS
  return {
    loading: rights === null || areComing === true,
    userRole: role,
    isOwnerOrAdmin: isFullRole(role),
    canEnablePush: isFullRole(role) || runsABusiness,
    hasPermission: <M extends Module>(module: M, action: Action<M>): boolean =>
      role !== null && hasPermission(role, grants, module, action),
    /** For the buttons of a kind's own screen: `may('suppliers', 'update')`. The server goes by the same table. */
    may: (kind: Kind, action: WriteAction): boolean =>
      role !== null && isOffered({ role, grants }, kind, action),
  }
}
