import { callServer } from '../foundation/api'
import { emitAppEvent, showToast } from '../foundation/events'
import { type HeldSession, type PendingBranchSwitch, SessionEndedError } from './heldSession'
import { leaveShellBranch } from './shellSession'
import type { Session, SessionUser } from './types'

const PENDING_KEY = 'pending_branch_switch'
const NOT_OPENED_YET = 'Connect to the internet once to open this branch on this device.'
const SERVER_PATIENCE_MS = 10_000

export interface BranchSwitchOptions {
  /** Refuse instead of switching on the device's own authority. */
  requireServer?: boolean
}

// The sign-in screen needs none of the offline database, so it is loaded with the first question to it.
const offlineMeta = () => import('../storage/database/meta')
const offlineRows = () => import('../storage/reads/rows')
const offlineRights = () => import('./openBranches')

/** The caller announces `userBranchChanged`: only he knows when his screen is ready for it. */
export async function switchBranch(
  session: HeldSession,
  branchId: number,
  businessId?: number | null,
  options: BranchSwitchOptions = {},
): Promise<Session> {
  if (session.branchSwitchInProgress) throw new Error('A branch switch is already in progress')
  session.branchSwitchInProgress = true
  session.scopeRevision += 1
  try {
    await session.ready
    const { token, user } = session
    if (!token) throw new Error('Not authenticated')
    if (!user) throw new Error('User not found')
    const next = await nextUser(user, Number(branchId), businessId == null ? null : Number(businessId))
    if (!navigator.onLine && options.requireServer) {
      throw new Error('Connect to the internet to switch businesses')
    }
    const switched = await (navigator.onLine ? switchOnline : switchOffline)(session, token, next)
    if (user.branch_id !== next.branch_id || user.business_id !== next.business_id) leaveShellBranch(user)
    return switched
  } finally {
    session.branchSwitchInProgress = false
  }
}

/** The user as he will be in the other branch, from what the device knows about it. */
async function nextUser(
  user: SessionUser,
  branchId: number,
  wantedBusiness: number | null,
): Promise<SessionUser> {
  const branch = await findBranch(branchId)
  const ownBusiness = branch?.business_id == null ? null : Number(branch.business_id)
  if (wantedBusiness && ownBusiness && wantedBusiness !== ownBusiness) {
    throw new Error('Branch does not belong to the selected business')
  }
  if (!branch && !user.is_platform_owner && !wantedBusiness && navigator.onLine) {
    throw new Error('Branch not found or not accessible')
  }
  return {
    ...user,
    branch_id: branchId,
    branch_name: branch ? (branch.branch_name ?? branch.name ?? null) : `Branch ${branchId}`,
    branch_code: branch?.branch_code ?? branch?.code ?? null,
    business_id: wantedBusiness ?? ownBusiness ?? user.business_id,
    ...(user.is_platform_owner && { role: 'owner', is_owner: true }),
  }
}

interface BranchRow {
  id?: number | string | null
  server_id?: number | string | null
  business_id?: number | string | null
  branch_name?: string | null
  branch_code?: string | null
  name?: string | null
  code?: string | null
}

async function findBranch(branchId: number): Promise<BranchRow | undefined> {
  try {
    const { getAllFromTablesByTableMulti } = await offlineRows()
    const rows = await getAllFromTablesByTableMulti<BranchRow>(['branches', 'branch'])
    return rows.find(row => Number(row.id || row.server_id) === branchId)
  } catch (error) {
    console.warn('The branch cannot be looked up on this device:', error)
    return undefined
  }
}

/** A "no" that asking again does not change. */
export class SwitchRefusedError extends Error {}

async function switchOnline(session: HeldSession, token: string, next: SessionUser): Promise<Session> {
  const answer = await callServer<Partial<Session> & { access_token?: string }>(
    '/api/v1/auth/switch-branch',
    {
      token,
      body: { branch_id: next.branch_id, business_id: next.business_id },
      timeoutInMs: SERVER_PATIENCE_MS,
      fallback: 'Could not switch branch. Please try again.',
    },
  )
  if (answer.failure === 'timeout') {
    throw new Error('Branch switch timed out. Your previous branch is still selected.')
  }
  if (answer.status === 401 && session.token === token) throw new SessionEndedError()
  if (answer.failure === 'refused' && answer.status < 500) throw new SwitchRefusedError(answer.message)
  if (!answer.ok) throw new Error(answer.message)
  // Signed out, or signed in as somebody else, while the server was thinking.
  if (session.token !== token) throw new Error('Not authenticated')

  const { access_token, user } = answer.data
  const isConfirmed =
    access_token &&
    user &&
    (['id', 'business_id', 'branch_id'] as const).every(field => Number(user[field]) === Number(next[field]))
  if (!isConfirmed) throw new Error('The server did not confirm the selected business and branch')

  const confirmed = { token: access_token, user: { ...next, ...user } }
  await session.keep(confirmed)
  await forgetPendingSwitch(session)
  emitAppEvent('sessionTokenChanged', { token: access_token })
  return confirmed
}

/** The device switches at once; the token stays that of the former branch until the server confirms the new one. */
async function switchOffline(session: HeldSession, token: string, next: SessionUser): Promise<Session> {
  const pending = { branch_id: Number(next.branch_id), business_id: next.business_id, user_id: next.id }
  // The server would refuse him, and with him every bill that he has made there meanwhile.
  const { openBranchesOf, readMemberships } = await offlineRights()
  const isOpen = session.user && (await openBranchesOf(session.user))
  if (!isOpen?.({ id: pending.branch_id, business_id: pending.business_id })) {
    const isKnown = (await readMemberships()).some(row => Number(row.business_id) === pending.business_id)
    throw new SwitchRefusedError(isKnown ? 'You do not have access to this branch.' : NOT_OPENED_YET)
  }
  const { setMeta } = await offlineMeta()
  // Without this entry nobody would ever tell the server, so the switch must not happen either.
  if (!(await setMeta(PENDING_KEY, pending))) {
    throw new Error('The branch could not be switched on this device. Please try again.')
  }
  if (session.token !== token) throw new Error('Not authenticated')
  session.pendingSwitch = pending
  await session.keep({ token, user: next })
  return { token, user: next }
}

async function forgetPendingSwitch(session: HeldSession): Promise<void> {
  const wasPending = session.pendingSwitch !== null
  session.pendingSwitch = null
  if (wasPending) await (await offlineMeta()).setMeta(PENDING_KEY, null).catch(() => false)
}

/** An entry counts only while the user still shows that very switch; a later one or another person voids it. */
export async function pendingBranchSwitch(session: HeldSession): Promise<PendingBranchSwitch | null> {
  const { user } = session
  if (!user) return null
  if (session.pendingSwitch === undefined) {
    try {
      const { getMeta } = await offlineMeta()
      session.pendingSwitch = await getMeta<PendingBranchSwitch>(PENDING_KEY, null, { strict: true })
    } catch (error) {
      console.warn('Whether a branch switch is pending cannot be read yet:', error)
      return null
    }
  }
  const pending = session.pendingSwitch
  const isOfUser =
    pending?.branch_id === user.branch_id &&
    pending.business_id === user.business_id &&
    pending.user_id === user.id
  return isOfUser ? pending : null
}

/** True when the server knows the selected branch; false when it cannot be asked. A refusal throws. */
export function confirmPendingSwitch(session: HeldSession): Promise<boolean> {
  session.confirmation ??= confirm(session).finally(() => {
    session.confirmation = undefined
  })
  return session.confirmation
}

async function confirm(session: HeldSession): Promise<boolean> {
  await session.ready
  if (!session.user || !navigator.onLine) return false
  const pending = await pendingBranchSwitch(session)
  if (!pending) return true
  try {
    const { user } = await switchBranch(session, pending.branch_id, pending.business_id, {
      requireServer: true,
    })
    emitAppEvent('userBranchChanged', { branchId: user?.branch_id, user })
    return true
  } catch (error) {
    console.warn('Failed to sync pending branch switch:', error)
    if (error instanceof SwitchRefusedError) tellRefusal(session, error.message)
    throw error
  }
}

/** Nothing reaches the server before he chooses another branch. It is asked again with every call, he is told once. */
function tellRefusal(session: HeldSession, reason: string): void {
  if (session.refusedSwitch === session.pendingSwitch) return
  session.refusedSwitch = session.pendingSwitch
  showToast(`${reason} Nothing is sent until you choose another branch.`, { type: 'error', duration: 30_000 })
}
