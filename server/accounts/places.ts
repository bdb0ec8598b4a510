import type { Membership } from '../../common/records/kinds'
import { openBranchIds } from '../../common/staff/permissions'
import type { RecordWriter } from '../records/write'
import { recheckSockets } from './deviceSockets'
import type { Place } from './scope'

/** So long after somebody was moved, his till may bring what he has sold. */
const KNOWN_FOR_MS = 7 * 24 * 3600_000

const isRecent = ({ at }: { at: string }) => at > new Date(Date.now() - KNOWN_FOR_MS).toISOString()

/** All open ones, and those that were deleted last. Thousands of members may have left as many. */
const MOST_KNOWN = 1000

/** Where members work from now on, and what they may do there. */
export async function changePlaces(
  records: RecordWriter,
  businessId: number,
  updates: { record: Membership; changes: Partial<Membership> }[],
): Promise<void> {
  const branches = await records.query<{ id: number; is_open: boolean }>(
    `select id, deleted_at is null as is_open from branches where business_id = $1
      order by deleted_at desc nulls first limit ${MOST_KNOWN}`,
    [businessId],
  )
  const known = new Set(branches.map(({ id }) => id))
  const open = branches.flatMap(({ id, is_open }) => (is_open ? id : []))
  const at = records.time.toISOString()
  const moved = updates.map(({ record, changes }) => {
    const after = { ...record, ...changes }
    const kept = openBranchIds(after)
    const keptIds = new Set(kept)
    const former = kept ? (openBranchIds(record) ?? open) : []
    const left = new Set(former.filter(id => known.has(id) && !keptIds.has(id)))
    const left_branches = [
      ...(record.permissions.left_branches ?? []).filter(one => isRecent(one) && !left.has(one.id)),
      ...[...left].map(id => ({ id, at })),
    ].slice(-MOST_KNOWN)
    const permissions = { ...after.permissions, left_branches }
    return { record, changes: { ...changes, ...(left_branches.length > 0 && { permissions }) } }
  })
  await records.updateAll('business_users', moved)
  await recheckSockets(records, businessId)
}

/** Whether he worked in that branch until a few days ago: a till without a network doesn't know that he was moved. */
export const wasThere = ({ permissions }: Place, branchId: number): boolean =>
  (permissions.left_branches ?? []).some(left => left.id === branchId && isRecent(left))
