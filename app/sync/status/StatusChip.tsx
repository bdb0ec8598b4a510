import type { ComponentProps } from 'react'
import { APP_SLOT } from '../../foundation/slot'
import { Dot, type Tone } from '../../ui/controls/State'
import type { Link } from './link'
import { formatRelativeSyncTime, formatSyncClockTime } from './syncTime'
import type { SyncStatus } from './useSyncStatus'

const LINKS: Record<Link, { text: string; tone?: Tone; about: string }> = {
  connected: { text: 'Live', tone: 'good', about: 'Connected — waiting for server updates' },
  offline: { text: 'No Internet', tone: 'warn', about: 'Device has no internet connection' },
  'server-down': {
    text: 'Server Down',
    tone: 'bad',
    about: `${APP_SLOT.toUpperCase()} API is unreachable`,
  },
  connecting: { text: 'Connecting', about: 'Connecting to WebSocket...' },
  polling: { text: 'Polling', tone: 'warn', about: 'Polling sync — tap to refresh' },
}

/** How this device stands with the server, in one glance. */
export function StatusChip({
  status,
  ...press
}: { status: SyncStatus } & Omit<ComponentProps<'button'>, 'className' | 'type'>) {
  const { link, pending, failed } = status
  const { text, tone, about } = LINKS[link]
  const work = workOf(status)
  const count = pending + failed
  return (
    <button
      type="button"
      className="sync-chip"
      data-busy={work !== null}
      title="Tap for Outbox and sync times · Long-press for Integrity"
      {...press}
    >
      <Dot tone={tone} />
      <span className="sync-chip__link" title={about}>
        {text}
      </span>
      <Time status={status} work={work} />
      {count > 0 && (
        <span
          className="sync-chip__count"
          data-failed={failed > 0}
          title={`Outbox: ${pending} pending, ${failed} failed — tap Live to open`}
        >
          <span aria-hidden="true">{count > 99 ? '99+' : count}</span>
          <span className="sr-only">{`Outbox: ${pending} pending, ${failed} failed`}</span>
        </span>
      )}
    </button>
  )
}

function Time({ status, work }: { status: SyncStatus; work: Work | null }) {
  const { lastDataAt, now } = status
  const text = work?.text ?? formatRelativeSyncTime(lastDataAt, now)
  if (!text) return null
  return (
    <span className="sync-chip__time" title={work?.about ?? formatSyncClockTime(lastDataAt) ?? undefined}>
      {text}
    </span>
  )
}

interface Work {
  text: string
  about: string
}

function workOf({ progress, isChecking }: SyncStatus): Work | null {
  if (progress) {
    const { rows, total, phase } = progress
    const about = `${rows.toLocaleString('en')} / ${total.toLocaleString('en')} rows (${phase ?? 'sync'})`
    return { text: `syncing · ${progress.percent ?? 0}%`, about }
  }
  return isChecking ? { text: 'integrity…', about: 'Offline DB integrity check running' } : null
}
