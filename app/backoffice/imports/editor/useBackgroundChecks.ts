/*
 * Runs two background jobs for a workspace, one for shared files and one for product codes, on
 * timers and on browser and app events. A trigger that comes at a bad moment is dropped rather
 * than queued, so a later one has to do the work.
 */
import { useEffect } from 'react'
import { onAppEvent } from '../../../foundation/events'
import { onStored } from '../../../storage/live/onStored'
import { checkSharedFiles } from './files'
import { refreshProductCodes } from './progress'
import type { Workspace } from './workspace'

const CHECK_EVERY_MS = 20_000
const SETTLE_MS = 350

/** Follows what other devices do with the file, while nobody is busy with it here. */
export function useBackgroundChecks(workspace: Workspace, isOpen: boolean): void {
  useEffect(() => {
    // Each wrapped job has its own flag: it can't overlap itself, but the two jobs may run side by
    // side.
    const whenIdle = (work: (workspace: Workspace) => Promise<void>) => {
      let isRunning = false
      return async () => {
        const { busy, draft } = workspace.get()
        if (isRunning || busy || draft || document.hidden) return
        isRunning = true
        await work(workspace)
        isRunning = false
      }
    }
    const checkFiles = whenIdle(checkSharedFiles)
    const checkCodes = whenIdle(refreshProductCodes)
    let soon: number | undefined
    function checkCodesSoon() {
      clearTimeout(soon)
      // Every new call restarts the wait, so a burst of stored products leads to one check.
      soon = window.setTimeout(checkCodes, SETTLE_MS)
    }
    if (isOpen) checkCodesSoon()

    // The controller serves as the listener options through its `signal`, so one abort removes all
    // three listeners.
    const listening = new AbortController()
    const timer = setInterval(checkFiles, CHECK_EVERY_MS)
    const stops = [onStored(['products'], checkCodesSoon), onAppEvent('syncCompleted', checkCodesSoon)]
    window.addEventListener('online', checkFiles, listening)
    document.addEventListener('visibilitychange', checkFiles, listening)
    document.addEventListener('visibilitychange', checkCodesSoon, listening)
    return () => {
      clearInterval(timer)
      clearTimeout(soon)
      listening.abort()
      for (const stop of stops) stop()
    }
  }, [workspace, isOpen])
}
