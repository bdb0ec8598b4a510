import { authService } from './authService'
import type { SessionUser } from './types'

/** Shows or hides the platform's own screens. The server knows the account by its e-mail and checks every call. */
export function isPlatformOwner(user: Pick<SessionUser, 'is_platform_owner'> | null | undefined): boolean {
  return user?.is_platform_owner === true
}

/** Asks the server too when the stored user says no. With `expectedUserId` only that person counts. */
export async function resolvePlatformOwner({
  expectedUserId,
}: {
  expectedUserId?: number
} = {}): Promise<boolean> {
  const isExpectedOwner = (user: SessionUser | null) =>
    isPlatformOwner(user) && (expectedUserId === undefined || user?.id === expectedUserId)
  if (isExpectedOwner(await authService.getUser())) return true
  if (!navigator.onLine) return false
  return authService.getCurrentUser().then(isExpectedOwner, () => false)
}
