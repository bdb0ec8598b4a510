import { useEffect, useState } from 'react'
import { lsColon } from '../../foundation/slot'
import { classes } from '../../ui/classes'
import { Button } from '../../ui/controls/Button'
import { Message } from '../../ui/form/Message'
import { UpdateDownloadProgress, useUpdate } from './useUpdate'

/** Holds the version that was put off in this window. */
const DISMISSED = lsColon('sw-update-banner-dismissed')

/** Offers an ordinary update. On the home page (`dashboard`) it cannot be put off. */
export function UpdateBanner({ dashboard = false, className }: { dashboard?: boolean; className?: string }) {
  const { pendingUpdate, clearOfflineOnUpdate, latestVersion, isApplying, ...offer } = useUpdate()
  const [dismissed, setDismissed] = useState(() => sessionStorage.getItem(DISMISSED))
  // What was put off while it was on its way is offered again once it is here.
  useEffect(() => {
    const offerAgain = () => {
      sessionStorage.removeItem(DISMISSED)
      setDismissed(null)
    }
    addEventListener(lsColon('sw-waiting'), offerAgain)
    return () => removeEventListener(lsColon('sw-waiting'), offerAgain)
  }, [])
  // What empties the local data is explained by the popup.
  if (!pendingUpdate || clearOfflineOnUpdate) return null
  if (!dashboard && dismissed === String(latestVersion)) return null

  function putOff() {
    sessionStorage.setItem(DISMISSED, String(latestVersion))
    setDismissed(String(latestVersion))
  }
  return (
    <div
      role="status"
      aria-label="App update"
      className={classes(
        'grid gap-2 rounded-card border border-accent bg-surface px-4 py-2.5 text-ink',
        className,
      )}
    >
      <div className="flex flex-wrap items-center justify-end gap-2">
        <p className="grow">
          {latestVersion ? `Version ${latestVersion} is available.` : 'A new app version is available.'}
        </p>
        <div className="flex gap-2">
          {!dashboard && (
            <Button variant="ghost" disabled={isApplying} onClick={putOff}>
              Later
            </Button>
          )}
          <Button variant="accent-soft" busy={isApplying} onClick={() => offer.update()}>
            {offer.buttonText}
          </Button>
        </div>
      </div>
      <UpdateDownloadProgress percent={offer.percent} />
      <Message isFault>{offer.fault}</Message>
    </div>
  )
}
