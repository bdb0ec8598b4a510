import type { SessionState } from '../auth/session'

type RootScreen = 'loading' | 'signedOut' | 'setup' | 'home'

interface RootState extends Omit<SessionState, 'loading'> {
  /** The stored session is still being read, and not for longer than the root waits. */
  isLoading: boolean
  /** The device has been checked for the signed-in person. */
  isAccessAllowed: boolean
}

export function rootScreen({ isLoading, isAuthenticated, user, isAccessAllowed }: RootState): RootScreen {
  if (isLoading) return 'loading'
  if (!isAuthenticated) return 'signedOut'
  // A token whose person is not known yet must not lead to the set-up: a cashier would found a second business.
  if (!user?.id || !isAccessAllowed) return 'loading'
  return user.business_id && user.branch_id ? 'home' : 'setup'
}
