import { authService } from '../../auth/authService'
import { readMemberships } from '../../auth/openBranches'
import { syncV3Client } from '../../sync/stream/client'

const LOOK_EVERY_MS = 200
/** Longer than it takes to notice that no WebSocket gets through. Without a server the till sells all the same. */
const LONGEST_MS = 40_000

/**
 * A new device does not know yet who has a PIN, nor which drawers are open: both come right before the membership of
 * whoever has signed in.
 */
export async function untilCashiersAreHere(): Promise<void> {
  const end = performance.now() + LONGEST_MS
  while (syncV3Client.isInitialInProgress() && performance.now() < end && !(await isMemberHere()))
    await new Promise(resolve => setTimeout(resolve, LOOK_EVERY_MS))
}

async function isMemberHere(): Promise<boolean> {
  const user = await authService.getUser()
  if (!user?.business_id || user.is_platform_owner) return true
  const isOwn = (row: { user_id?: unknown; business_id?: unknown }) =>
    Number(row.user_id) === user.id && Number(row.business_id) === Number(user.business_id)
  return (await readMemberships()).some(isOwn)
}
