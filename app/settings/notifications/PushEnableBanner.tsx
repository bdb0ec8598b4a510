import { lazy, Suspense, useEffect, useState } from 'react'
import { isInUse } from '../../agent/isInUse'
import { bannerDismissedAt, wasPushBannerDismissedRecently } from '../../agent/push/pushStatus'
import { usePermissions } from '../../auth/permissions'
import { offersNotifications } from './offersNotifications'

const PushInvitation = lazy(async () => ({ default: (await import('./PushInvitation')).PushInvitation }))

const PUSH_BANNER_DELAY_MS = 10_000

/** Asks those who run the business to turn notifications on, once a week, and never in the middle of their work. */
export function PushEnableBanner() {
  const rights = usePermissions()
  return offersNotifications(rights) && <WhenDue />
}

function WhenDue() {
  const [isDue, setDue] = useState(false)
  useEffect(() => {
    if (isDue) return
    const timer = setInterval(() => {
      const isOccupied = document.hidden || isInUse() || document.querySelector('[aria-modal="true"]')
      if (!isOccupied && !wasPushBannerDismissedRecently()) setDue(true)
    }, PUSH_BANNER_DELAY_MS)
    return () => clearInterval(timer)
  }, [isDue])

  function dismiss() {
    bannerDismissedAt.write(Date.now())
    setDue(false)
  }
  return <Suspense>{isDue && <PushInvitation onDismiss={dismiss} onDone={() => setDue(false)} />}</Suspense>
}
