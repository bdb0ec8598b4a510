/*
 * Follows a change of role from the stored rows through `updateStaffMember` to the queued change
 * and the staff list. An admin without a home branch becomes staff, and must get the open branch 2
 * in his permissions.
 */
import { beforeEach, expect, test } from 'vitest'
import { signIn } from '../../auth/testing'
import { contents, fill, row } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { getLocalStaff } from './staff'
import { updateStaffMember } from './staffWrites'

beforeEach(async () => {
  await withoutOfflineDB()
  signIn()
})

test('who only helps out stays in this branch when he is an admin no longer', async () => {
  // The membership's id is the account's plus 100, so 108 below means the place of account 8.
  const member = (id: number, role: string, branch_id: number | null) => [
    row('users', id, { username: role, email: `${role}@example.lk`, branch_id: null }),
    row('business_users', 100 + id, { user_id: id, role, branch_id, permissions: {} }),
  ]
  await fill({ tables: [...member(7, 'owner', 2), ...member(8, 'admin', null), row('branches', 2)] })
  await updateStaffMember(108, { role: 'staff' })
  const permissions = { branch_ids: [2], branch_share_only: true }
  expect((await contents()).outbox).toMatchObject([{ data: { role: 'staff', permissions } }])
  // The order matters here: shared members come before the others.
  expect(await getLocalStaff()).toMatchObject([{ role: 'staff', is_shared_user: true }, { role: 'owner' }])
})
