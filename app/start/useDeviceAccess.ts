import { useEffect, useState } from 'react'
import { authService } from '../auth/authService'
import { BLOCKED_NOTICE_KEY, isDeviceBlocked } from '../auth/deviceAccess'
import type { SessionState } from '../auth/session'
import { emitAppEvent, onAppEvent } from '../foundation/events'

/** Longer than a good connection takes. Behind a dead one a cashier does not wait for the request to give up. */
const PATIENCE_MS = 2_000

/**
 * False until the server was asked whether this person may use this device. When it cannot be asked he may: an
 * offline till must sell, and the server refuses a blocked device by itself. A late "no" still signs him out.
 */
export function useDeviceAccess({ user }: Pick<SessionState, 'user'>): boolean {
  const userId = user?.id ?? null
  const [allowedUser, setAllowedUser] = useState<number | null>(null)

  // However the device hears of its block: the session ends by itself.
  useEffect(() => onAppEvent('tavro-session-revoked', leaveBlockedNotice), [])

  useEffect(() => {
    if (userId === null) return
    let isCurrent = true
    const patience = setTimeout(() => setAllowedUser(userId), PATIENCE_MS)
    const check = async () => {
      const isBlocked = await isDeviceBlocked().catch(() => false)
      // The block may have ended the session before this answer came.
      if (isBlocked && (isCurrent || !authService.user)) emitAppEvent('tavro-session-revoked')
      else if (isCurrent) setAllowedUser(userId)
    }
    void check()
    return () => {
      isCurrent = false
      clearTimeout(patience)
    }
  }, [userId])

  return userId !== null && allowedUser === userId
}

function leaveBlockedNotice(): void {
  try {
    sessionStorage.setItem(BLOCKED_NOTICE_KEY, '1')
  } catch {
    // Signed out without the explanation.
  }
}
