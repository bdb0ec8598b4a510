import { KINDS, type Kind, type RecordBase, type ShopRecord } from '../../../common/records/kinds'
import { hasBranchAccess, hasPermission, openBranchIds } from '../../../common/staff/permissions'
import { mayWrite, type Write } from '../../../common/staff/rights'
import { isBlocked } from '../../accounts/devices'
import { wasThere } from '../../accounts/places'
import { type Member, requireMember } from '../../accounts/rights'
import type { Session } from '../../accounts/sessions'
import { prepared, type Queries } from '../../database/database'
import { Refusal } from '../../http/refusal'
import type { Happening } from '../../push/notices'
import { IN_A_DRAWER } from '../../records/effects/intoDrawers'
import { findRecord } from '../../records/read'
import type { RecordWriter } from '../../records/write'
import { ALSO_WITHOUT_BRANCH, type Change } from './changes'

/** What the changes of one business are applied with, while it is locked. */
export interface Work {
  records: RecordWriter
  member: Member
  personId: number
  deviceId: string | null
  wipedBranchIds: number[]
  /** New records, for those that were stored earlier and know them by their local id only. */
  created: { kind: Kind; localId: string; id: number }[]
  /** What was really written, for the owners to hear of after the commit. */
  happened: Happening[]
}

/** What he may do in the business that his changes belong to, which may be another one than that of his session. */
export async function requireSender(
  queries: Queries,
  session: Session,
  businessId: number,
  deviceId: string | null,
): Promise<Member> {
  // A block ends the sessions in its own business only.
  const isElsewhere = deviceId !== null && session.businessId !== businessId
  if (isElsewhere && (await isBlocked(queries, businessId, session.person.id, deviceId)))
    throw new Refusal(403, 'This device is blocked there. Please ask the shop owner to unblock it.')
  return requireMember(queries, session, businessId)
}

/** Every till works with these, whichever branch made them. A cashier's own keys go with him. */
const SHARED: readonly Kind[] = ['customers', 'categories', 'pos_v3_custom_buttons']

/** What is corrected at a till. All else that it brings is new. */
const CORRECTED: readonly Kind[] = [
  ...(['sales', 'sale_items', 'refunds', 'refund_items', 'exchange_tokens', 'held_bills'] as const),
  ...(['cash_registers', 'customer_payments', 'expenses', 'stock_movements', 'timecards'] as const),
]

type Placed = Pick<RecordBase, 'branch_id'>

/** With its `kind`, a stored record is meant. */
export function mayReach(member: Member, { branch_id }: Placed, kind?: Kind): boolean {
  return branch_id === null || (kind && SHARED.includes(kind)) || hasBranchAccess(member, branch_id)
}

export function requireBranch(
  { member }: Pick<Work, 'member'>,
  place: Placed,
  { kind, isNew = false }: { kind?: Kind; isNew?: boolean } = {},
): void {
  const isFromTill = isNew || (kind && CORRECTED.includes(kind))
  if (isFromTill && place.branch_id && wasThere(member, place.branch_id)) return
  if (!mayReach(member, place, isNew ? undefined : kind))
    throw new Refusal(403, 'You do not have access to this branch.')
}

/** Whoever has learnt an id before its record came here can have sent another one under it. */
export const isSentBy = ({ sent_by, created_by }: ShopRecord, personId: number) =>
  Number(sent_by ?? created_by) === personId

/** With these a product stands before shoppers. */
export const PUBLISHES = ['shopfront_published', 'meta_catalog_published']

export const mayPublish = ({ role, grants }: Member) => hasPermission(role, grants, 'products', 'edit')

export async function findWipedBranchIds(queries: Queries, businessId: number): Promise<number[]> {
  const rows = await queries.query<{ id: number }>(
    prepared(
      `select id from branches where business_id = $1 and deleted_at is not null and data ? 'is_wiped'`,
    ),
    [businessId],
  )
  return rows.map(({ id }) => id)
}

/** A customer's debt is the same everywhere, but what he pays lies in the drawer of one branch. */
const isMadeInBranch = (kind: Kind) => !KINDS[kind].everyBranch || kind === 'customer_payments'

/** What names no branch was made in that of its sender: no drawer would expect its money else. */
export function inBranch({ member }: Pick<Work, 'member'>, change: Change): Change {
  const { kind, place } = change
  if (place.branch_id !== null || !isMadeInBranch(kind) || ALSO_WITHOUT_BRANCH.includes(kind)) return change
  const open = openBranchIds(member)
  // Whoever helps out from another shop has no branch of his own here, but one or some that are open to him.
  const branch_id = member.branch_id || (open?.length === 1 ? open[0] : null) || null
  if (!branch_id && (open || IN_A_DRAWER.includes(kind)))
    throw new Refusal(422, 'This names no branch, so no drawer would have its money. Please enter it again.')
  return { ...change, place: { ...place, branch_id } }
}

/** Stored, it would count in sums and debts, where nobody could open or delete it. Refused, it stays on its device. */
export function refuseWipedBranch({ wipedBranchIds }: Work, { kind, place }: Change): void {
  if (isMadeInBranch(kind) && wipedBranchIds.some(id => id === place.branch_id))
    throw new Refusal(
      409,
      'This was made in a branch that has been deleted with all its data. Please tell the shop owner.',
    )
}

export function requireWriter({ member }: Pick<Work, 'member'>, write: Write, stored?: ShopRecord): void {
  if (!KINDS[write.kind].pushedAs) throw new Refusal(403, 'This can only be changed on its own page.')
  if (!mayWrite(member, write, stored))
    throw new Refusal(403, 'You do not have the right to do this. Please ask the shop owner.')
}

/** Other devices may have taken what was refused here from a relay: the true record goes to all of them. */
export async function sendAgain(records: RecordWriter, { kind, place, serverId }: Change): Promise<void> {
  if (serverId === null) return
  const record = await findRecord(records, kind, place.business_id, serverId)
  if (record) await records.updateAll(kind, [{ record, changes: {} }])
}
