import type { Session, SessionUser } from './types'

export interface SessionState {
  /** The device has a session. */
  isAuthenticated: boolean
  /** Null while signed in means: a token is here, but the server could not yet say whose. */
  user: SessionUser | null
  loading: boolean
}

export interface SessionHook extends SessionState {
  login(username: string, password: string): Promise<Session>
  logout(): Promise<void>
  refreshUser(): Promise<SessionUser>
}

export function useAuth(): SessionHook {
  throw new Error('not built yet')
}
