/*
 * Lets an owner or admin approve something by login and password. The server judges the password
 * and names the user; his role then comes from the `business_users` records. Each failed step
 * throws a `Refusal`, so whoever gets a result has the approval.
 */
import { Refusal } from '../../../common/refusal'
import { isFullRole } from '../../../common/staff/permissions'
import { authService } from '../../auth/authService'
import { callServer, getAPIConfig } from '../../foundation/api'
import { listRecords } from '../records/listRecords'

/** An owner or admin stands beside the till and says so with his password. The device's own sign-in stays as it is. */
export async function verifySupervisorPassword(login: string, password: string): Promise<{ ok: true }> {
  // Only the login is trimmed, since blanks may belong to a password.
  const username = login.trim()
  if (!username || !password) throw new Refusal('Enter supervisor email/username and password')
  const body = new FormData()
  body.set('username', username)
  body.set('password', password)
  const answer = await callServer<{ user?: { id?: number } }>(getAPIConfig().endpoints.auth.login, {
    body,
    token: null,
    fallback: 'Invalid credentials',
  })
  if (!answer.ok) throw new Refusal(answer.message)
  const id = answer.data?.user?.id
  if (!id) throw new Refusal('Invalid response from server')
  const here = await authService.getUser()
  if (!here?.business_id) throw new Refusal('No business context for this device')
  const members = await listRecords('business_users')
  // A member without `is_active` counts as active; only an explicit false shuts him out. `Number`
  // lets a `user_id` stored as '7' match 7.
  const isSupervisor = members.some(
    ({ user_id, role, is_active }) =>
      Number(user_id) === id && is_active !== false && isFullRole(String(role).toLowerCase()),
  )
  if (!isSupervisor) throw new Refusal('Only an owner or admin password can approve this action')
  return { ok: true }
}
