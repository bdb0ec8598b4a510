import { deviceSetting } from '../../foundation/deviceSetting'
import { lsUnderscore } from '../../foundation/slot'

const QUIET_MS = 10_000
const RIGHT_AFTER_MS = 120_000

const attemptedAt = deviceSetting(lsUnderscore('update_attempted_at'), stored => Number(stored) || 0)

export const noteUpdateAttempt = () => attemptedAt.write(Date.now())

/** For how long a window that starts now offers no update: nobody wants the next one the moment the last is in. */
export function takeQuietPeriodMs(): number {
  const isRightAfter = Math.abs(Date.now() - attemptedAt.read()) < RIGHT_AFTER_MS
  const quietMs = isRightAfter ? QUIET_MS : 0
  setTimeout(attemptedAt.remove, quietMs)
  return quietMs
}
