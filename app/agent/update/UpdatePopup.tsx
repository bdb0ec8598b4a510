/*
 * Opens the update dialog when the shared update state demands it and the till is free. Three
 * steps drive it: "waiting" looks for a free moment, "open" shows the dialog, and "later" pauses
 * for five minutes, checks for updates and waits again.
 */
import { lazy, Suspense, useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { isSaleInProgress } from '../../foundation/saleInProgress'
import { isInUse } from '../isInUse'
import { updateService } from './updateService'
import { type UpdateState, updateState } from './updateState'

const UpdateDialog = lazy(async () => ({ default: (await import('./UpdateDialog')).UpdateDialog }))

const LATER_MS = 300_000
const LOOK_EVERY_MS = 2_000

const isDemanded = (known: UpdateState) =>
  known.resetRequired ||
  (known.pendingUpdate && known.isDownloaded && (known.forceUpdate || known.clearOfflineOnUpdate))

/** Stands in the way when a release demands it, but only between two customers. */
export function UpdatePopup() {
  const isWanted = useStore(updateState, isDemanded)
  const [step, setStep] = useState<'waiting' | 'open' | 'later'>('waiting')

  useEffect(() => {
    if (step === 'later') {
      const timer = setTimeout(() => updateService.checkForUpdate().then(() => setStep('waiting')), LATER_MS)
      return () => clearTimeout(timer)
    }
    if (!isWanted) return setStep('waiting')
    let isCurrent = true
    async function look() {
      // Use of the window counts only before opening, as work in the dialog itself could otherwise
      // close it. A sale closes it even when open.
      const isOccupied = (await isSaleInProgress()) || (step === 'waiting' && isInUse())
      // An answer that comes after the cleanup is dropped. While an update runs the step stays, so
      // the dialog keeps showing its progress.
      if (isCurrent && !updateState.getState().isApplying) setStep(isOccupied ? 'waiting' : 'open')
    }
    const timer = setInterval(look, LOOK_EVERY_MS)
    return () => {
      isCurrent = false
      clearInterval(timer)
    }
  }, [isWanted, step])

  return (
    <Suspense>{isWanted && step === 'open' && <UpdateDialog onLater={() => setStep('later')} />}</Suspense>
  )
}
