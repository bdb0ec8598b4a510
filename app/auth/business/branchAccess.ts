/*
 * Turns one access record into texts for the screen and matches it against a search filter, using
 * nothing but the arguments.
 */
import type { BranchAccessUser } from '../types'

export const nameOfAccessUser = ({ full_name, username, email, user_id }: BranchAccessUser) =>
  full_name || username || email || `User ${user_id}`

export function describeAccessUser({
  is_external,
  other_business_name,
  role,
  email,
}: BranchAccessUser): string {
  const place = is_external ? ['Other business', other_business_name] : [role || 'staff']
  // Drops an absent business name or email, so that no separator is left dangling.
  return [...place, email].filter(Boolean).join(' · ')
}

export function matchesAccessUser(user: BranchAccessUser, filter: string): boolean {
  const { full_name, username, email, role, other_business_name } = user
  const words = [full_name, username, email, role, other_business_name].map(text => text ?? '').join(' ')
  // A blank filter trims to '', which every string includes, so everybody matches.
  return words.toLowerCase().includes(filter.trim().toLowerCase())
}

/** `isChosen`: ticked in the dialog, whether or not it is saved yet. */
export function accessBadge(user: BranchAccessUser, isChosen: boolean): string {
  // Order matters: a ticked external person is named by his business before the access mode is
  // looked at.
  const { is_external, other_business_name, access_mode } = user
  if (is_external && isChosen) return other_business_name ? `From ${other_business_name}` : 'Other business'
  if (access_mode === 'all') return 'All branches'
  if (access_mode === 'home') return 'Home branch'
  return isChosen ? 'Shared' : 'No access'
}
