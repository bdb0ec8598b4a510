/*
 * Turns times in milliseconds into the short texts of the panel, with a fixed answer for a missing
 * time.
 */
import { formatApiDateNumeric, formatApiTimeShort } from '../../../common/time/dateDisplay'
import { formatBusinessDateYmd } from '../../../common/time/time'

export const formatTimeAndDay = (ms: number) =>
  ms > 0 ? `${formatApiTimeShort(new Date(ms))} · ${formatApiDateNumeric(new Date(ms))}` : ''

export function formatTodayTimeOrDate(ms: number): string {
  // Negated so that NaN is caught along with zero and negative times.
  if (!(ms > 0)) return ''
  const time = new Date(ms)
  return formatBusinessDateYmd(time) === formatBusinessDateYmd()
    ? formatApiTimeShort(time)
    : formatApiDateNumeric(time)
}

export function formatTimeAgo(ms: number, nowMs: number): string {
  if (!ms) return 'never'
  const seconds = Math.floor((nowMs - ms) / 1000)
  // A time ahead of nowMs lands here too. Further down, 90 seconds give “1m ago”.
  if (seconds < 5) return 'just now'
  if (seconds < 60) return `${seconds}s ago`
  if (seconds < 3600) return `${Math.floor(seconds / 60)}m ago`
  return seconds < 86_400 ? `${Math.floor(seconds / 3600)}h ago` : `${Math.floor(seconds / 86_400)}d ago`
}
