/*
 * Asks whether to install a waiting version, or to renew the offline data of the one already
 * running, and says which of the two it is. The press, its fault and its progress come from
 * useUpdate. What this component adds is whether the failure came from unsent work, and then it
 * offers the way to the outbox. Putting it off is left to the caller through onLater.
 */
import { useState } from 'react'
import { flushSync } from 'react-dom'
import { emitAppEvent } from '../../foundation/events'
import { APP_VERSION } from '../../foundation/version'
import { Button } from '../../ui/controls/Button'
import { Message } from '../../ui/form/Message'
import { Dialog } from '../../ui/layers/Dialog'
import { UpdateDownloadProgress, useUpdate } from './useUpdate'

const WITH_RESET =
  'Update Now syncs pending changes, resets offline data, then reloads for a fresh server sync. Keep the app online until syncing finishes.'
const WITHOUT_RESET =
  'The new version is already downloaded. Update Now clears stale local record caches and old app files, then refreshes the app.'

export function UpdateDialog({ onLater }: { onLater: () => void }) {
  const { resetRequired, isApplying, percent, ...offer } = useUpdate(
    'The update could not finish. Retry after syncing.',
  )
  const [hasUnsentWork, setUnsentWork] = useState(false)

  // useUpdate throws the error on after this callback, so its fault is still shown. Each failure
  // sets the flag anew: one of another kind after an UnsentWorkError takes the outbox button away
  // again.
  const update = () =>
    offer.update(error => setUnsentWork(error instanceof Error && error.name === 'UnsentWorkError'))
  function openOutbox() {
    onLater()
    // The outbox opens from the header, which the till does not have.
    flushSync(() => emitAppEvent('navigateToPage', { page: 'dashboard' }))
    // Sent after flushSync has rendered the change of page. Sent earlier, it could go out before
    // the header is there to hear it.
    emitAppEvent('openOutboxRequested')
  }
  return (
    <Dialog
      // Only its buttons close it.
      alert
      busy
      onClose={onLater}
      title={resetRequired ? 'Refresh Offline Data' : 'Update Available'}
      footer={
        <>
          {/* First, so that a scanner's Enter starts no update. */}
          <Button variant="quiet" autoFocus disabled={isApplying} onClick={onLater}>
            Later
          </Button>
          <Button busy={isApplying} onClick={update}>
            {isApplying && percent === null ? 'Syncing and updating…' : offer.buttonText}
          </Button>
        </>
      }
    >
      <p>
        {resetRequired
          ? 'The updated app needs a fresh copy of your server data.'
          : 'A new version of the application is available.'}
      </p>
      <dl className="grid grid-cols-[auto_1fr] gap-x-4 gap-y-1 tabular-nums">
        <dt className="text-muted">Current Version:</dt>
        <dd>{APP_VERSION}</dd>
        <dt className="text-muted">Latest Version:</dt>
        <dd className="font-semibold">{offer.latestVersion}</dd>
      </dl>
      <p className="text-muted text-sm">{offer.clearOfflineOnUpdate ? WITH_RESET : WITHOUT_RESET}</p>
      <Message isFault>{offer.fault}</Message>
      {hasUnsentWork && offer.fault && (
        <Button variant="quiet" onClick={openOutbox}>
          Open Outbox
        </Button>
      )}
      <UpdateDownloadProgress percent={percent} />
    </Dialog>
  )
}
