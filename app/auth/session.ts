import { useEffect } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { Refusal } from '../../common/refusal'
import { onAppEvent } from '../foundation/events'
import { hasUnsavedWork } from '../ui/layers/unsavedWork'
import { type AuthService, authService } from './authService'
import { BLOCKED, isDeviceBlocked } from './deviceAccess'
import { SessionEndedError } from './heldSession'
import { findStoredSession, isTakenOver, onSignInElsewhere, onSignOutElsewhere } from './sessionCopies'
import type { SessionUser } from './types'

const RETRY_MS = 5_000

export interface SessionState {
  /** The device has a session. */
  isAuthenticated: boolean
  /** Null while signed in means: there is a token, but the server could not be asked yet whose it is. */
  user: SessionUser | null
  loading: boolean
  /** The session has ended, but its screens still hold what somebody has typed. */
  isHeld?: boolean
}

/** What the screens see of the session. It shows the stored session at once and asks the server behind it. */
export function createSession(service: AuthService) {
  const store = createStore<SessionState>(() => ({ isAuthenticated: false, user: null, loading: true }))
  function show(user: SessionUser | null): void {
    const shown = store.getState().user
    // The server mostly confirms what is known; a new object would start every service of the session again.
    const isNews = JSON.stringify(user) !== JSON.stringify(shown)
    store.setState({ isAuthenticated: true, user: isNews ? user : shown, loading: false, isHeld: false })
  }
  function showSignedOut(): void {
    if (store.getState().user && hasUnsavedWork()) store.setState({ isHeld: true })
    else store.setState({ isAuthenticated: false, user: null, loading: false })
  }
  const stops: (() => void)[] = []

  /** Over typed work it is enough that the same person has signed in again in another window, with Google say. */
  async function followSignIn(): Promise<void> {
    const { user, isHeld } = store.getState()
    const session = isHeld && user && findStoredSession(user)
    if (session) show((await service.signIn(session)).user)
  }

  /** Only the server's own word ends a session. A till without network keeps selling. */
  async function checkWithServer(): Promise<void> {
    try {
      show(await service.getCurrentUser())
    } catch (error) {
      if (error instanceof SessionEndedError || !(await service.isAuthenticated())) return showSignedOut()
      console.warn('Auth verification failed (non-critical):', error)
      const user = await service.getUser()
      show(user)
      if (user) return
      const retry = setTimeout(checkWithServer, RETRY_MS)
      stops.push(() => clearTimeout(retry))
    }
  }

  async function restore(): Promise<void> {
    if (!(await service.isAuthenticated())) return showSignedOut()
    show(await service.getUser())
    await checkWithServer()
  }

  function start(): void {
    if (stops.length) return
    const comeForward = () => void service.comeForward()
    addEventListener('focus', comeForward)
    stops.push(
      () => removeEventListener('focus', comeForward),
      onAppEvent('sessionEnded', showSignedOut),
      onSignOutElsewhere(() => void service.followSignOut()),
      onSignInElsewhere(() => {
        if (service.user && isTakenOver(service.user)) void service.followSignOut()
        else void followSignIn()
      }),
      onAppEvent('tavro-session-revoked', () => void service.logout()),
      onAppEvent('userBranchChanged', () => {
        if (service.user) show(service.user)
      }),
    )
    void restore()
  }

  return {
    store,
    start,
    stop: () => {
      for (const stop of stops.splice(0)) stop()
    },
    /** Goes on where the person was, also if another window of this device has worked in a second branch since. */
    signInAgain: async (
      { username, business_id, branch_id }: SessionUser,
      password: string,
    ): Promise<void> => {
      const { user } = await service.login(username, password, { business_id, branch_id })
      if (await isDeviceBlocked().catch(() => false)) {
        await service.logout()
        throw new Refusal(BLOCKED)
      }
      show(user)
    },
    logout: () => service.logout(),
    refreshUser: async (): Promise<SessionUser> => {
      const user = await service.getCurrentUser()
      show(user)
      return user
    },
  }
}

const session = createSession(authService)
const { signInAgain, logout, refreshUser } = session

/** All screens share one state, restored when the first of them appears. */
export function useAuth() {
  useEffect(session.start, [])
  return { ...useStore(session.store), signInAgain, logout, refreshUser }
}
