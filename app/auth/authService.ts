import { callServer, extractApiErrorMessage, getAPIConfig, setTokenSource } from '../foundation/api'
import { findPosDeviceId } from '../foundation/device'
import { emitAppEvent, showToast } from '../foundation/events'
import {
  type BranchSwitchOptions,
  confirmPendingSwitch,
  pendingBranchSwitch,
  SwitchRefusedError,
  switchBranch,
} from './branchSwitch'
import { HeldSession, SessionEndedError } from './heldSession'
import { isStoredElsewhere, isStoredSession, readLastPlace, saveSession } from './sessionCopies'
import { needsRefresh } from './sessionRules'
import { endShellSession } from './shellSession'
import type { Session, SessionUser } from './types'

type Place = Pick<SessionUser, 'business_id' | 'branch_id'>

/** Somebody who serves a customer looks at the screen later. */
const MOVED_TOAST = { type: 'warning', duration: 60_000 } as const

const { login: LOGIN, me: ME } = getAPIConfig().endpoints.auth

export class AuthService {
  private readonly held = new HeldSession()

  constructor() {
    void this.refreshToken()
  }

  /** At once and without waiting: null until the start-up has restored the session. */
  get user(): SessionUser | null {
    return this.held.user
  }

  get scopeRevision(): number {
    return this.held.scopeRevision
  }

  get branchSwitchInProgress(): boolean {
    return this.held.branchSwitchInProgress
  }

  async isAuthenticated(): Promise<boolean> {
    await this.held.ready
    return this.held.token !== null
  }

  async getUser(): Promise<SessionUser | null> {
    await this.held.ready
    return this.held.user
  }

  /** For every call to the server. Fails while the server has not confirmed the selected branch. */
  async getToken(): Promise<string | null> {
    const { held } = this
    await held.ready
    if (held.confirmation) await held.confirmation
    if (held.branchSwitchInProgress) throw new Error('Branch switch in progress. Please retry.')
    if (
      navigator.onLine &&
      (await pendingBranchSwitch(held)) &&
      !(await this.whileItLasts(confirmPendingSwitch(held)))
    ) {
      throw new Error('The selected branch has not been confirmed')
    }
    return held.token
  }

  async login(username: string, password: string, place?: Place): Promise<Session> {
    await this.held.ready
    const body = new FormData()
    body.set('username', username)
    body.set('password', password)
    for (const [field, value] of Object.entries({ ...deviceAndPlace(), ...place }))
      body.set(field, String(value))
    const answer = await callServer<{ access_token?: string; user?: SessionUser }>(LOGIN, {
      body,
      token: null,
    })
    if (answer.failure === 'refused') {
      throw new Error(extractApiErrorMessage(answer.data, loginFallback(answer.status)))
    }
    if (!answer.ok) throw new Error(answer.message)
    const { access_token, user } = answer.data ?? {}
    if (!access_token) throw new Error('Invalid response from server')
    return this.signIn({ token: access_token, user: user ?? this.held.user })
  }

  /** The end of every way of signing in. */
  async signIn(session: Session): Promise<Session> {
    await this.held.ready
    await this.held.keep(session)
    emitAppEvent('sessionStarted')
    return session
  }

  /** Keeps what has become known about the signed-in person, such as the business just created. */
  async storeUser(user: SessionUser): Promise<void> {
    await this.held.update({ user })
  }

  /** The user as the server knows him now; the stored one while a branch switch makes the server's answer stale. */
  async getCurrentUser(): Promise<SessionUser> {
    const { held } = this
    await held.ready
    const { token } = held
    if (!token) throw new Error('Not authenticated')
    if (held.user && (held.branchSwitchInProgress || (await pendingBranchSwitch(held)))) return held.user

    const { scopeRevision } = held
    const answer = await callServer<SessionUser>(ME, { token })
    if (!held.isCurrent(token, scopeRevision)) {
      if (held.user) return held.user
      throw new Error('Not authenticated')
    }
    if (answer.status === 401) return this.whileItLasts(Promise.reject(new SessionEndedError()))
    if (answer.failure === 'refused') throw new Error(`Failed to fetch user: ${answer.status}`)
    if (!answer.ok) throw new Error(answer.message)
    await held.update({ user: answer.data })
    // Signed out while the news was being stored.
    if (!held.user) throw new Error('Not authenticated')
    return answer.data
  }

  /** Ends the session on this device. The shop's data, its unsent changes and the settings stay. */
  async logout(): Promise<void> {
    await this.held.ready
    endShellSession()
    // Whoever works for the session stops here: sockets, timers, printers, caches.
    await this.held.end(() => emitAppEvent('sessionEnded'))
  }

  /** Another window of this device has signed out. */
  async followSignOut(): Promise<void> {
    const { held } = this
    await held.ready
    if (held.token && !isStoredSession(held.token)) held.forget(() => emitAppEvent('sessionEnded'))
  }

  /** Somebody works in this window again: its branch is where the device goes on after a restart or a new sign-in. */
  async comeForward(): Promise<void> {
    const { held } = this
    await held.ready
    const { token, user } = held
    if (token && user && isStoredElsewhere(user)) await saveSession({ token, user })
  }

  switchBranch(
    branchId: number,
    businessId?: number | null,
    options?: BranchSwitchOptions,
  ): Promise<Session> {
    return this.whileItLasts(switchBranch(this.held, branchId, businessId, options))
  }

  /**
   * The server has this person in another branch than this device. It is told where he works. Where he may no longer be,
   * he goes on in the branch that it names: it would refuse whatever he sells here.
   */
  async settleBranch(branchId: number, businessId: number | null): Promise<void> {
    const former = this.held.user?.branch_name ?? 'This branch'
    try {
      await this.switchBranch(branchId, businessId)
    } catch (error) {
      const moved = error instanceof SwitchRefusedError && (await this.getCurrentUser())
      if (!moved || moved.branch_id === branchId) throw error
      emitAppEvent('userBranchChanged', { branchId: moved.branch_id, user: moved })
      const next = moved.branch_name ?? 'another branch'
      showToast(`${former} is no longer open to you. You go on in ${next}.`, MOVED_TOAST)
    }
  }

  /** Where the server says that the session has ended, it ends here too. One that another window has begun since goes on. */
  private async whileItLasts<T>(work: Promise<T>): Promise<T> {
    try {
      return await work
    } catch (error) {
      if (error instanceof SessionEndedError) {
        await this.followSignOut()
        if (this.held.token) await this.logout()
      }
      throw error
    }
  }

  /** Once with every start. A device may lie offline for months, so an old token is renewed as soon as it can be. */
  private async refreshToken(): Promise<void> {
    const { held } = this
    await held.ready
    const { token, scopeRevision } = held
    if (!token || !navigator.onLine || !needsRefresh(token, Date.now())) return
    if (await pendingBranchSwitch(held)) return
    const answer = await callServer<{ access_token?: string }>('/api/v1/auth/refresh', {
      method: 'POST',
      token,
    })
    if (!answer.ok || !answer.data?.access_token || !held.isCurrent(token, scopeRevision)) return
    await held.update({ token: answer.data.access_token })
  }
}

/** For a sign-in: a till goes on in its own branch, unless it is blocked there for this person. */
export function deviceAndPlace(): Record<string, unknown> {
  const device = findPosDeviceId()
  return { ...readLastPlace(), ...(device && { client_device_id: device }) }
}

function loginFallback(status: number): string {
  if (status === 401) return 'Login failed. Check your username/email and password.'
  return status >= 500 ? 'Server error during login. Please try again in a moment.' : 'Login failed'
}

/** The one owner of the signed-in session of this window. */
export const authService = new AuthService()
setTokenSource(() => authService.getToken())
