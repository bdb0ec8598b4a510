import { lazy, Suspense, useEffect, useState } from 'react'
import { isInUse } from '../../agent/isInUse'
import { bannerDismissedAt, wasPushBannerDismissedRecently } from '../../agent/push/pushStatus'
import { usePermissions } from '../../auth/permissions'
import { TYPED_FIELD } from '../../ui/form/fieldScans'
import { isLayerOpen } from '../../ui/layers/layers'
import { offersNotifications } from './offersNotifications'

const load = async () => ({ default: (await import('./PushInvitation')).PushInvitation })
const PushInvitation = lazy(load)

const PUSH_BANNER_DELAY_MS = 10_000

/** Also in an empty field: the next one of a half-filled form, say. */
const isInField = () => document.activeElement?.matches(TYPED_FIELD) === true
const isOccupied = () => document.hidden || isInUse() || isLayerOpen() || isInField()

/** Asks those who run the business to turn notifications on, once a week, and never in the middle of their work. */
export function PushEnableBanner() {
  const rights = usePermissions()
  return offersNotifications(rights) && <WhenDue />
}

function WhenDue() {
  const [step, setStep] = useState<'waiting' | 'due' | 'over'>('waiting')
  useEffect(() => {
    if (step !== 'waiting') return
    const timer = setInterval(async () => {
      if (isOccupied() || wasPushBannerDismissedRecently()) return
      await load()
      // Somebody may have begun to work while it was loaded.
      if (!isOccupied()) setStep('due')
    }, PUSH_BANNER_DELAY_MS)
    return () => clearInterval(timer)
  }, [step])

  function dismiss() {
    bannerDismissedAt.write(Date.now())
    setStep('over')
  }
  return (
    <Suspense>
      {step === 'due' && <PushInvitation onDismiss={dismiss} onDone={() => setStep('over')} />}
    </Suspense>
  )
}
