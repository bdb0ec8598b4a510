import type { Grants, Membership } from '../records/kinds'
import { hasBranchAccess, isFullRole, isGrantedFlag, isPair, PAIRS, type Pair } from './permissions'
import { type Holder, isFree, mayDoMore } from './rights'

/*
 * The limits against raising oneself. Each gives the sentence that refuses, or null. The staff page asks them before
 * it queues anything, and the server asks them again.
 */

export type Place = Pick<Membership, 'role' | 'branch_id' | 'permissions'>
type Colleague = Place & Pick<Membership, 'user_id'>

/** Whoever makes the change. */
export type Actor = Holder & Place

export interface PlaceChanges extends Partial<Place> {
  is_active?: boolean
  deleted_at?: string | null
}

interface Business {
  /** The active ones. */
  members: readonly Colleague[]
  branchIds: readonly number[]
}

/** No branch has this id, so that only who may enter every branch may enter it. */
const ANY_LATER_BRANCH = 0

export const MORE_RIGHTS = 'This person has rights that you do not have. Please ask the shop owner.'

/** Only owners and admins decide about owners and admins, and only an owner about an owner. */
export function whyNotRank(actor: Pick<Holder, 'role'>, ...roles: (string | undefined)[]): string | null {
  if (roles.some(isFullRole) && !isFullRole(actor.role))
    return 'Only the owner or an admin can change an owner or an admin.'
  return roles.includes('owner') && actor.role !== 'owner' ? 'Only an owner can change an owner.' : null
}

/**
 * Nobody opens a branch that is closed to himself: neither with a new place for somebody, nor with a new password for
 * somebody who works there. `before` is what the person could enter already.
 */
export function whyNotBranches(
  actor: Place,
  branchIds: readonly number[],
  after: Place,
  before?: Place,
): string | null {
  const isOpened = (id: number) => hasBranchAccess(after, id) && !(before && hasBranchAccess(before, id))
  // A list may name a branch that will only be opened later, and a manager's role opens each of those.
  const later = [...(after.permissions?.branch_ids ?? []), after.branch_id ?? 0, ANY_LATER_BRANCH]
  return [...branchIds, ...later].some(id => isOpened(id) && !hasBranchAccess(actor, id))
    ? 'This concerns a branch that is not open to you. Please ask the shop owner.'
    : null
}

/** A business never loses its last owner. */
export function whyNotPlace(
  actor: Actor,
  member: Colleague,
  changes: PlaceChanges,
  { members, branchIds }: Business,
): string | null {
  const outranked = whyNotRank(actor, member.role, changes.role)
  if (outranked) return outranked
  const hasNewRole = changes.role !== undefined && changes.role !== member.role
  if (hasNewRole && member.user_id === actor.user_id && actor.role !== 'owner')
    return 'You cannot change your own role.'
  const leaves = changes.is_active === false || changes.deleted_at || hasNewRole
  const hasAnotherOwner = members.some(other => other.role === 'owner' && other.user_id !== member.user_id)
  if (member.role === 'owner' && leaves && !hasAnotherOwner)
    return 'This is the only owner. A business cannot be without one.'
  return whyNotBranches(actor, branchIds, { ...member, ...changes }, member)
}

/** Whoever sets what a person signs in with can act as him, so he must be able to do all that already. */
export function whyNotSignIn(actor: Holder, person: Holder): string | null {
  return mayDoMore(person, actor) ? MORE_RIGHTS : null
}

export function whyNotGrants(actor: Holder, member: Colleague): string | null {
  return (
    whyNotRank(actor, member.role) ??
    (member.user_id === actor.user_id ? 'You cannot change your own rights.' : null)
  )
}

/** Nobody gives or takes a right that he lacks, or lifts a restriction that binds him: such pairs keep what was stored. */
export function mergeGrants(actor: Holder, stored: Grants['items'], wanted: unknown): Grants['items'] {
  const sent: Grants['items'] = Array.isArray(wanted) ? wanted : []
  const mayDecide = (pair: Pair) => isFree(actor, pair)
  return PAIRS.flatMap(pair => {
    const item = (mayDecide(pair) ? sent : stored).find(one => one && isPair(one, pair))
    return item ? { ...pair, is_granted: isGrantedFlag(item.is_granted) } : []
  })
}
