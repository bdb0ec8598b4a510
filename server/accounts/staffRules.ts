import type { Grants, Membership } from '../../common/records/kinds'
import { hasBranchAccess, hasPermission, isFullRole, PERMISSIONS } from '../../common/staff/permissions'
import { mayDoMore } from '../../common/staff/rights'
import type { Queries } from '../database/database'
import { Refusal } from '../http/refusal'
import { findRecord, listRecords } from '../records/read'
import { listMembers, type Person } from './people'
import type { Member } from './rights'
import { listMemberships, type Place } from './scope'

/** Only owners and admins decide about owners and admins, and only an owner about an owner. */
export function requireRankOver(member: Member, ...roles: (string | undefined)[]): void {
  if (roles.some(isFullRole) && !isFullRole(member.role))
    throw new Refusal(403, 'Only the owner or an admin can change an owner or an admin.')
  if (roles.includes('owner') && member.role !== 'owner')
    throw new Refusal(403, 'Only an owner can change an owner.')
}

/**
 * Nobody opens a branch that is closed to himself: neither with a new place for somebody, nor with a new password for
 * somebody who works there. `before` is what the person could enter already.
 */
export async function requireBranchesOf(
  queries: Queries,
  businessId: number,
  member: Member,
  after: Place,
  before?: Place,
): Promise<void> {
  const branches = await listRecords(queries, 'branches', businessId)
  const isOpened = (id: number) => hasBranchAccess(after, id) && !(before && hasBranchAccess(before, id))
  if (branches.some(({ id }) => isOpened(id) && !hasBranchAccess(member, id)))
    throw new Refusal(403, 'This concerns a branch that is not open to you. Please ask the shop owner.')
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
      if (mayDoMore({ role, grants }, member)) throw new Refusal(403, MORE_RIGHTS)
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

const MORE_RIGHTS = 'This person has rights that you do not have. Please ask the shop owner.'

/** A business never loses its last owner. */
export async function requireAnotherOwner(queries: Queries, owner: Membership): Promise<void> {
  const members = await listMembers(queries, owner.business_id)
  if (!members.some(member => member.role === 'owner' && member.id !== owner.id))
    throw new Refusal(409, 'This is the only owner. Please make another person the owner first.')
}

const isKnown = (module: string, action: string) =>
  Object.entries(PERMISSIONS).some(
    ([name, actions]) => name === module && (actions as readonly string[]).includes(action),
  )

/** Nobody gives or takes a right that he does not have himself: such pairs keep what was stored. */
export function mergeGrants(member: Member, stored: Grants['items'], wanted: unknown): Grants['items'] {
  const mayDecide = ({ module, action }: Grants['items'][number]) =>
    // Any pair of the catalogue may be asked about; the types only know matching ones.
    hasPermission(member.role, member.grants, module as 'products', action as 'view')
  const sent = (Array.isArray(wanted) ? wanted : [])
    .filter(item => isKnown(String(item?.module), String(item?.action)))
    .map(({ module, action, is_granted }) => ({
      module,
      action,
      is_granted: [true, 1, '1'].includes(is_granted),
    }))
  return [...sent.filter(mayDecide), ...stored.filter(item => !mayDecide(item))]
}
