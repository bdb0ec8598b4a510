import { formatApiDateNumeric, formatApiDateTime, formatApiTimeShort } from '../../../common/time/dateDisplay'
import { formatBusinessDateYmd, toEpochMs } from '../../../common/time/time'

/** How long ago something was, within the last hour; then when, and after its day on which day. Empty for no time. */
export function formatRelativeSyncTime(time: unknown, nowMs = Date.now()): string {
  const ms = toEpochMs(time)
  if (ms <= 0) return ''
  // The server's clock may be a little ahead.
  const seconds = Math.max(0, Math.floor((nowMs - ms) / 1000))
  if (seconds < 8) return 'just now'
  if (seconds < 60) return `${seconds}s ago`
  if (seconds < 3600) return `${Math.floor(seconds / 60)}m ago`
  const isToday = formatBusinessDateYmd(ms) === formatBusinessDateYmd(nowMs)
  return isToday ? formatApiTimeShort(new Date(ms)) : formatApiDateNumeric(new Date(ms))
}

export function formatSyncClockTime(time: unknown): string | null {
  const ms = toEpochMs(time)
  return ms > 0 ? formatApiDateTime(new Date(ms), { hour12: true, second: '2-digit' }) : null
}
