/*
 * Puts a warning on the page while outbox rows wait or have failed, or when the summary could not
 * be loaded, and draws nothing otherwise. Its button leaves the change of tab to the caller.
 */
import { counted } from '../../../../common/text/counted'
import { classes } from '../../../ui/classes'
import { Button } from '../../../ui/controls/Button'
import { dotted } from '../format'
import { useOutboxSummary } from '../outboxSummary'

export function OutboxAttentionBanner({ onOpenOutboxTab }: { onOpenOutboxTab: () => void }) {
  const { totalPending, totalError, rows, error } = useOutboxSummary()
  // Failed rows count as waiting too, so 0 pending and 2 failed still bring up the banner.
  const isWaiting = totalPending + totalError > 0
  if (!error && !isWaiting) return null
  const counts = dotted(
    `${totalPending} pending`,
    totalError > 0 && `${totalError} failed`,
    counted(rows.length, 'branch', 'branches'),
  )
  return (
    <div
      role="alert"
      className={classes(
        'flex flex-wrap items-center gap-3 rounded-control px-4 py-3 text-sm',
        isWaiting ? 'bg-warn-soft' : 'bg-bad-soft',
      )}
    >
      <p className="min-w-48 flex-1">
        <strong className="block font-semibold">
          {error ? 'Outbox summary' : 'Offline outbox needs attention'}
        </strong>
        {error
          ? `Could not load: ${error}`
          : `${counts} — live heartbeats (~30s) plus last-known errors when offline. Open the Outbox tab for details.`}
      </p>
      <Button variant="quiet" onClick={onOpenOutboxTab}>
        Outbox tab
      </Button>
    </div>
  )
}
