import type { Kind, RecordBase } from '../../../common/kinds'
import { KINDS } from '../../../common/kinds'
import { hasBranchAccess, mayWrite } from '../../../common/permissions'
import type { Member } from '../../accounts/rights'
import type { RecordWriter } from '../../records/write'
import { Refusal } from '../../refusal'

/** What the changes of one business are applied with, while it is locked. */
export interface Work {
  records: RecordWriter
  member: Member
  personId: number
  deviceId: string | null
  /** New records, for those that were stored earlier and know them by their local id only. */
  created: { kind: Kind; localId: string; id: number }[]
}

export function requireWriter(
  { member }: Pick<Work, 'member'>,
  kind: Kind,
  action: 'add' | 'edit',
  { branch_id }: Pick<RecordBase, 'branch_id'>,
): void {
  if (!KINDS[kind].pushedAs) throw new Refusal(403, 'This can only be changed on its own page.')
  if (branch_id !== null && !hasBranchAccess(member, branch_id))
    throw new Refusal(403, 'You do not have access to this branch.')
  if (!mayWrite(member.role, member.grants, kind, action))
    throw new Refusal(403, 'You do not have the right to do this. Please ask the shop owner.')
}
