import type { Grants } from '../../common/records/kinds'
import {
  type Action,
  hasBranchAccess,
  hasPermission,
  isFullRole,
  type Module,
  openBranchIds,
} from '../../common/staff/permissions'
import type { Queries } from '../database/database'
import { Refusal } from '../http/refusal'
import { type RecordRow, toRecord } from '../records/read'
import { PLATFORM_OWNER, type Place } from './scope'
import type { Session } from './sessions'

/** What a person may do in one business. */
export interface Member extends Place {
  /** Missing for the platform's owner, who is a member nowhere. */
  user_id?: number
  grants: Grants['items']
}

/**
 * His place in the business that a row belongs to. That is often not where his session works: after a change of
 * branch, devices still send rows of the branch before.
 *
 *     const member = await requireMember(database, session, row.business_id, row.branch_id)
 *     requireRight(member, 'staff', 'add')
 */
export async function requireMember(
  queries: Queries,
  session: Pick<Session, 'person' | 'isPlatformOwner'>,
  businessId: number,
  branchId: number | null = null,
): Promise<Member> {
  const member = await findMember(queries, session, businessId)
  if (!member) throw new Refusal(403, 'You do not have access to this business.')
  if (branchId !== null && !hasBranchAccess(member, branchId))
    throw new Refusal(403, 'You do not have access to this branch.')
  return member
}

export async function findMember(
  queries: Queries,
  { person, isPlatformOwner }: Pick<Session, 'person' | 'isPlatformOwner'>,
  businessId: number,
): Promise<Member | null> {
  return isPlatformOwner ? { ...PLATFORM_OWNER, grants: [] } : findMemberById(queries, person.id, businessId)
}

export async function findMemberById(
  queries: Queries,
  personId: number,
  businessId: number,
): Promise<Member | null> {
  const [row] = await queries.query<RecordRow & { grants: Grants['items'] | null }>(
    `select member.*, rights.data->'items' as grants
       from business_users member
       left join user_permissions rights on rights.business_id = member.business_id and rights.id = member.id
      where (member.data->>'user_id')::bigint = $1 and member.business_id = $2`,
    [personId, businessId],
  )
  const membership = row && toRecord<'business_users'>(row)
  if (!membership?.is_active || membership.deleted_at) return null
  // Whoever only helped out has no place once no branch is shared with him.
  const { branch_share_only, branch_ids = [] } = membership.permissions
  if (branch_share_only && branch_ids.length === 0 && openBranchIds(membership)) return null
  return { ...membership, grants: row?.grants ?? [] }
}

export function requireRight<M extends Module>(member: Member, module: M, action: Action<M>): void {
  if (!hasPermission(member.role, member.grants, module, action)) throw new Refusal(403, NO_RIGHT)
}

export function requireFullRole(member: Member): void {
  if (!isFullRole(member.role)) throw new Refusal(403, NO_RIGHT)
}

const NO_RIGHT = 'You do not have the right to do this. Please ask the shop owner.'
