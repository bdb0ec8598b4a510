import { isEmployeeQrCode } from '../../../../common/staff/cardCodes'

const SCAN_REPEAT_COOLDOWN_MS = 2200

/**
 * Which of the camera's reads count: the second equal one in a row, and none for a while after a card. That card
 * itself must have been out of sight for as long, or holding it still would clock its holder in and out again.
 */
export function createCardTracker(): (read: string, now: number) => string | null {
  let candidate = ''
  let quietUntil = 0
  let last = { code: '', seenAt: 0 }
  return (read, now) => {
    const code = read.trim()
    if (code !== last.code && now - last.seenAt >= SCAN_REPEAT_COOLDOWN_MS) last = { code: '', seenAt: 0 }
    if (code && code === last.code) last.seenAt = now
    if (!code || code === last.code || now < quietUntil) return null
    const isConfirmed = code === candidate
    candidate = isConfirmed ? '' : code
    if (!isConfirmed || !code.startsWith('&')) return null
    if (isEmployeeQrCode(code)) {
      quietUntil = now + SCAN_REPEAT_COOLDOWN_MS
      last = { code, seenAt: now }
    }
    return code
  }
}
