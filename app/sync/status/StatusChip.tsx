/*
 * Draws one button out of `SyncStatus`: a dot and word for the link, then the running work or the
 * time of the last data, then the count of the outbox. It holds no state and handles no press; the
 * handlers come in as button props. They are spread after the chip's own attributes, so a `title`
 * given by the caller replaces the one here.
 */
import type { ComponentProps } from 'react'
import { Dot } from '../../ui/controls/State'
import { aboutLink, LINK_TEXTS } from './linkTexts'
import { formatRelativeSyncTime, formatSyncClockTime } from './syncTime'
import type { SyncStatus } from './useSyncStatus'

/** How this device stands with the server, in one glance. */
export function StatusChip({
  status,
  ...press
}: { status: SyncStatus } & Omit<ComponentProps<'button'>, 'className' | 'type'>) {
  const { link, pending, failed } = status
  const { text, tone } = LINK_TEXTS[link]
  const work = workOf(status)
  // With 98 pending and 3 failed the badge reads "99+", and its title gives both numbers. A single
  // failure is enough to mark it as failed.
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
      <span className="sync-chip__link" title={aboutLink(status)}>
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
  // Running work takes the place of the time, in the text and in the title. With neither of them
  // nothing is drawn.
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

/**
 * A download goes before an integrity check when both run. With 1200 of 4800 rows, 25 percent and
 * no phase, the text is "syncing · 25%" and the title "1,200 / 4,800 rows (sync)". An unknown
 * percentage shows as 0.
 */
function workOf({ progress, isChecking }: SyncStatus): Work | null {
  if (progress) {
    const { rows, total, phase } = progress
    const about = `${rows.toLocaleString('en')} / ${total.toLocaleString('en')} rows (${phase ?? 'sync'})`
    return { text: `syncing · ${progress.percent ?? 0}%`, about }
  }
  return isChecking ? { text: 'integrity…', about: 'Offline DB integrity check running' } : null
}
