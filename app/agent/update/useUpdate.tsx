/*
 * Joins updateState, the progress of the download and the press that installs into one hook for
 * the screens that offer an update. The state is shared, so a press on one screen shows as running
 * on the others too, while the fault comes from each screen's own useTask.
 */
import { useSyncExternalStore } from 'react'
import { useStore } from 'zustand'
import { lsColon } from '../../foundation/slot'
import { useTask } from '../../ui/form/useTask'
import { getUpdateDownloadProgress } from '../progress'
import { updateService } from './updateService'
import { updateState } from './updateState'

/**
 * Stands outside the hook to stay the same function; a new one on each render would make React
 * subscribe anew.
 */
function followProgress(changed: () => void): () => void {
  addEventListener(lsColon('precache-progress'), changed)
  return () => removeEventListener(lsColon('precache-progress'), changed)
}

/** What is known of the next version, and the press on "Update Now". `percent` is that of its download, while it runs. */
export function useUpdate(fallback = 'Could not update the app. Try again.') {
  const known = useStore(updateState)
  const { fault, run } = useTask()
  const reported = useSyncExternalStore(
    followProgress,
    () => getUpdateDownloadProgress(known.latestVersion ?? '')?.percent ?? null,
  )
  // An agent that has slept since its download reports 0.
  const percent = !known.isApplying || !known.pendingUpdate ? null : known.isDownloaded ? 100 : reported
  return {
    ...known,
    fault,
    percent,
    buttonText: known.isApplying ? `Updating…${percent === null ? '' : ` ${percent}%`}` : 'Update Now',
    update: (onFailure?: (error: unknown) => void) =>
      run(
        () =>
          updateService.reloadApp().catch(error => {
            // Told first and then thrown on, so that run still sees the failure.
            onFailure?.(error)
            throw error
          }),
        fallback,
      ),
  }
}

/**
 * Null hides the bar, while 0 shows an empty one.
 */
export function UpdateDownloadProgress({ percent }: { percent: number | null }) {
  return (
    percent !== null && (
      <progress className="h-2 w-full accent-accent" value={percent} max={100} aria-label="Update download" />
    )
  )
}
