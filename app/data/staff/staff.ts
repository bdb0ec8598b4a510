/*
 * Joins the stored memberships with their accounts and serves the result in two forms.
 * `getLocalStaff` narrows it to the people of the open branch, while `readRoster` keeps all
 * branches and adds the rights of each member and the acting user, for the checks made before a
 * change. Both go through `readMembers`, so they agree on who is active and who is shared.
 */
import type { Membership, Role, User } from '../../../common/records/kinds'
import type { Actor } from '../../../common/staff/limits'
import { hasBranchAccess, isFullRole, isGrantedFlag } from '../../../common/staff/permissions'
import { getCurrentUserRole } from '../../auth/permissions'
import { getCurrentUserContext } from '../../auth/scope'
import { serverIdOf } from '../../storage/database/records'
import { readShopRows } from '../records/shopRows'

/** An account together with its place in the business. */
export interface StaffMember
  extends Pick<User, 'username' | 'email' | 'full_name' | 'phone'>,
    Pick<Membership, 'user_id' | 'role' | 'branch_id' | 'permissions'> {
  business_user_id: number
  /** He is at home in another branch or business. */
  is_shared_user: boolean
}

/** What the limits of `common/staff/limits` ask about. */
export interface Roster {
  actor: Actor
  /** Of all branches. */
  members: (StaffMember & Pick<Actor, 'grants'>)[]
  branchIds: number[]
  /** The branch that is open on this device. */
  branchId: number | null
}

export const STAFF_ROLES: readonly { value: Role; label: string }[] = [
  { value: 'admin', label: 'Admin' },
  { value: 'manager', label: 'Manager' },
  { value: 'cashier', label: 'Cashier' },
  { value: 'staff', label: 'Staff' },
  { value: 'viewer', label: 'Viewer' },
]

export const staffName = (member: StaffMember) => member.full_name || member.username || member.email

/**
 * With no branch open, everybody passes.
 */
export const worksIn = (member: StaffMember, branchId: number | null) =>
  !branchId || hasBranchAccess(member, branchId)

/** The active members who may work in this branch: the shared ones first, then by name. */
export async function getLocalStaff(): Promise<StaffMember[]> {
  const { branch_id } = await getCurrentUserContext()
  return (await readMembers()).filter(member => worksIn(member, branch_id))
}

async function readMembers(): Promise<StaffMember[]> {
  const shop = await getCurrentUserContext()
  const [places, users] = await Promise.all([
    readShopRows('business_users', shop),
    readShopRows('users', shop),
  ])
  // A membership without a stored account yields no member. Only an explicit `false` makes either
  // row inactive; a missing flag counts as active.
  const members = places.flatMap(place => {
    const user = users.find(one => serverIdOf(one) === Number(place.user_id))
    if (!user || user.is_active === false || place.is_active === false) return []
    const { username, email, full_name, phone } = user
    const { role, branch_id } = place
    const permissions = place.permissions ?? {}
    // With branch 2 open, somebody whose home is branch 5 and whose `branch_ids` are [2] is a
    // guest. A full role is not marked as shared even then.
    const isGuest = branch_id !== shop.branch_id && permissions.branch_ids?.includes(Number(shop.branch_id))
    const is_shared_user = !isFullRole(role) && Boolean(permissions.branch_share_only || isGuest)
    const ids = { user_id: serverIdOf(user), business_user_id: serverIdOf(place) }
    return { ...ids, username, email, full_name, phone, role, branch_id, permissions, is_shared_user }
  })
  // A shared member against one who is not gives 1 - 0 or 0 - 1, which decides; on equal marks the
  // difference is 0 and the names do.
  return members.sort(
    (a, b) => Number(b.is_shared_user) - Number(a.is_shared_user) || staffName(a).localeCompare(staffName(b)),
  )
}

export async function readRoster(): Promise<Roster> {
  const shop = await getCurrentUserContext()
  const [all, rows, branches, role] = await Promise.all([
    readMembers(),
    readShopRows('user_permissions', shop),
    readShopRows('branches', shop),
    getCurrentUserRole(),
  ])
  // Rights are matched by the membership's id, not the account's.
  const members = all.map(member => ({
    ...member,
    grants: rows
      .filter(row => Number(row.business_user_id) === member.business_user_id)
      .map(({ module, action, is_granted }) => ({ module, action, is_granted: isGrantedFlag(is_granted) })),
  }))
  const own = members.find(member => member.user_id === shop.user_id)
  // A signed-in user without an active membership gets the least: a viewer with no branch and no
  // rights. This place has no `user_id`, so it equals no member's.
  const place = own ?? { role: 'viewer' as const, branch_id: null, permissions: {}, grants: [] }
  // The platform's owner is an owner everywhere, with a place or without.
  const actor = role === 'owner' ? { ...place, role: 'owner' as const } : place
  return { actor, members, branchIds: branches.map(serverIdOf), branchId: shop.branch_id }
}

/**
 * Keeps the order of the list. Blank input finds everybody, because each text contains the empty
 * one; 'shar' finds the shared members through the added words.
 */
export function searchStaff<Member extends StaffMember>(members: readonly Member[], typed: string): Member[] {
  const text = typed.trim().toLowerCase()
  return members.filter(({ full_name, email, username, role, is_shared_user }) =>
    [full_name, email, username, role, is_shared_user ? 'shared share' : ''].some(words =>
      words?.toLowerCase().includes(text),
    ),
  )
}
