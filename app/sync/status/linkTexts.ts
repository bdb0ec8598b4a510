/*
 * Puts the state of the link into words: a short label with a tone, and a longer sentence that
 * also draws on the progress, the running check and the age of the last data. Both go over the
 * same `Link` values, so a new one needs a text in each.
 */
import { APP_SLOT } from '../../foundation/slot'
import type { Tone } from '../../ui/controls/State'
import type { Link } from './link'
import { formatRelativeSyncTime } from './syncTime'
import type { SyncStatus } from './useSyncStatus'

export const LINK_TEXTS: Record<Link, { text: string; tone?: Tone }> = {
  connected: { text: 'Live', tone: 'good' },
  stuck: { text: 'Out of date', tone: 'bad' },
  offline: { text: 'No Internet', tone: 'warn' },
  'server-down': { text: 'Server Down', tone: 'bad' },
  connecting: { text: 'Connecting' },
  polling: { text: 'Polling', tone: 'warn' },
}

type Facts = Pick<SyncStatus, 'link' | 'progress' | 'isChecking' | 'lastDataAt' | 'now'>

/** What the connection is doing, for whoever rests the pointer on it. */
export function aboutLink({ link, progress, isChecking, lastDataAt, now }: Facts): string {
  switch (link) {
    case 'stuck':
      return 'The latest changes cannot be stored on this device — tap to see what to do'
    case 'offline':
      return 'Device has no internet connection'
    case 'server-down':
      return `${APP_SLOT.toUpperCase()} API is unreachable`
    case 'connecting':
      return 'Connecting to WebSocket...'
    case 'polling': {
      // The age is empty when no data time is known, and then the text invites a tap instead.
      const age = formatRelativeSyncTime(lastDataAt, now)
      return age ? `Polling sync · ${age}` : 'Polling sync — tap to refresh'
    }
    case 'connected': {
      // Progress goes before a running check, which is mentioned only when nothing is being
      // downloaded.
      if (!progress) return isChecking ? 'Syncing updates…' : 'Connected — waiting for server updates'
      const { rows, total, percent } = progress
      // A total of 0 is left out: 950 rows of 0 give "(950)", not "(950 / 0)".
      const of = total > 0 ? ` / ${formatCompactCount(total)}` : ''
      return `Syncing… ${percent ?? 0}% (${formatCompactCount(rows)}${of})`
    }
  }
}

/** 950, 1.2k, 12k */
function formatCompactCount(count: number): string {
  if (count < 1_000) return String(count)
  // One decimal below 10,000, none above: 1,234 gives "1.2k" and 12,400 gives "12k". `Number`
  // drops an empty decimal, so 1,000 gives "1k".
  return `${count < 10_000 ? Number((count / 1_000).toFixed(1)) : Math.round(count / 1_000)}k`
}
