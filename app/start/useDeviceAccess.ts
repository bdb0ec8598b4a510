import { useEffect, useState } from 'react'
import { isDeviceBlocked } from '../auth/deviceAccess'
import type { useAuth } from '../auth/session'
import { onAppEvent } from '../foundation/events'
import { readSetting } from '../foundation/settingsStore'
import { lsColon } from '../foundation/slot'

/** Read once by the sign-in screen, which then explains why nobody is signed in. */
const BLOCKED_NOTICE = 'tavro_device_blocked_notice'

/** Who was last let in on this device. */
const ALLOWED_USER = lsColon('device_allowed_user')

/**
 * False until the server was asked whether this person may use this device. When it cannot be asked he may: an
 * offline till must sell, and the server refuses a blocked device by itself. Whoever worked here before does not wait
 * for the answer, which a slow line would hold up at every start.
 */
export function useDeviceAccess({ user, logout }: ReturnType<typeof useAuth>): boolean {
  const userId = user?.id ?? null
  const [allowedUser, setAllowedUser] = useState<number | null>(null)

  useEffect(() => {
    if (userId === null) return
    let isCurrent = true
    const check = async () => {
      const isBlocked = await isDeviceBlocked().catch(() => false)
      if (!isCurrent) return
      rememberAllowed(isBlocked ? null : userId)
      if (!isBlocked) return setAllowedUser(userId)
      leaveBlockedNotice()
      await logout()
    }
    void check()
    return () => {
      isCurrent = false
    }
  }, [userId, logout])

  // Blocked while somebody is at work: the session ends by itself.
  useEffect(() => onAppEvent('tavro-session-revoked', leaveBlockedNotice), [])

  return userId !== null && (allowedUser === userId || readSetting(ALLOWED_USER) === String(userId))
}

function rememberAllowed(userId: number | null): void {
  try {
    if (userId === null) localStorage.removeItem(ALLOWED_USER)
    else localStorage.setItem(ALLOWED_USER, String(userId))
  } catch {
    // The next start waits for the server again.
  }
}

function leaveBlockedNotice(): void {
  try {
    sessionStorage.setItem(BLOCKED_NOTICE, '1')
  } catch {
    // Signed out without the explanation.
  }
}
