import { useEffect, useState } from 'react'
import { isDeviceBlocked } from '../auth/deviceAccess'
import type { useAuth } from '../auth/session'
import { onAppEvent } from '../foundation/events'

/** Read once by the sign-in screen, which then explains why nobody is signed in. */
const BLOCKED_NOTICE = 'tavro_device_blocked_notice'

/**
 * False until the server was asked whether this person may use this device. When it cannot be asked he may: an
 * offline till must sell, and the server refuses a blocked device by itself.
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

  return userId !== null && allowedUser === userId
}

function leaveBlockedNotice(): void {
  try {
    sessionStorage.setItem(BLOCKED_NOTICE, '1')
  } catch {
    // Signed out without the explanation.
  }
}
