import type { Session, SessionUser } from './types'

const notBuilt = (): never => {
  throw new Error('not built yet')
}

export interface BranchSwitchOptions {
  requireServer?: boolean
}

/** The one owner of the signed-in session of this window. */
export const authService = {
  token: null as string | null,
  user: null as SessionUser | null,
  branchSwitchInProgress: false,
  /** Raised with every branch switch; an answer asked for under an older number is dropped. */
  scopeRevision: 0,
  waitForInit: (): Promise<void> => notBuilt(),
  isAuthenticated: (): Promise<boolean> => notBuilt(),
  getUser: (): Promise<SessionUser | null> => notBuilt(),
  /** For every server call. Refuses while the server has not confirmed the selected branch. */
  getToken: (): Promise<string | null> => notBuilt(),
  /** Only where the branch does not matter: the token as it is in memory. */
  getAuthHeaders: (): Record<string, string> => notBuilt(),
  storeSession: (_session: Session): Promise<void> => notBuilt(),
  storeUser: (_user: SessionUser): Promise<void> => notBuilt(),
  login: (_username: string, _password: string): Promise<Session> => notBuilt(),
  getCurrentUser: (): Promise<SessionUser> => notBuilt(),
  logout: (): Promise<void> => notBuilt(),
  switchBranch: (
    _branchId: number,
    _businessId?: number | null,
    _options?: BranchSwitchOptions,
  ): Promise<Session> => notBuilt(),
  syncPendingBranchSwitch: (): Promise<boolean | undefined> => notBuilt(),
}
