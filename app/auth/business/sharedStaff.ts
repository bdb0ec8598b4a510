import { isFullRole } from '../../../common/staff/permissions'
import { bulkUpsert } from '../../storage/database/bulk'
import { makePk, type TableRow } from '../../storage/database/schema'
import { getById } from '../../storage/reads/queries'
import { toRow } from '../businessRecords'
import type { InvitedUser } from '../types'

/**
 * Shows a member whom the server has just taken in, before the sync brings the same records. The rows carry no time
 * of this device, so that the server's always replace them.
 */
export async function upsertSharedStaffLocal(member: InvitedUser & { branch_id: number }): Promise<void> {
  const { user_id, business_user_id, business_id, branch_id, role, share_only, ...person } = member
  // The sync may have been faster, and he may work in other branches already.
  const known = await getById<TableRow>('tables', makePk('business_users', business_user_id))
  const { branch_ids = [] } = (known?.permissions ?? {}) as { branch_ids?: number[] }
  const permissions = isFullRole(role)
    ? {}
    : { branch_ids: [...new Set([...branch_ids, branch_id])], branch_share_only: share_only }
  const membership = {
    id: business_user_id,
    user_id,
    business_id,
    branch_id,
    role,
    permissions,
    is_active: true,
  }
  await bulkUpsert('tables', [
    toRow('users', { ...person, id: user_id, is_active: true }),
    toRow('business_users', { ...known, ...membership }),
  ])
}
