import { onAppEvent } from '../../foundation/events'
import type { StoredChanges, StoredKind } from './changes'
import { onStored } from './onStored'

/** A read waits until the commits have paused for `lullMs`, but no longer than `longestMs`. */
const EDIT = { lullMs: 20, longestMs: 300 }
const DOWNLOAD = { lullMs: 400, longestMs: 4_000 }
/** Until somebody signs in again, the screens that are still open read nothing: it may be another person's by now. */
let isSignedOut = false
onAppEvent('sessionEnded', () => (isSignedOut = true))
onAppEvent('sessionStarted', () => (isSignedOut = false))

/** Nobody enters so many records in one go: they are a portion of something larger. */
const PORTION = 200

function isPortion({ outbox, ...records }: StoredChanges): boolean {
  const counts = Object.values(records).map(keys => (keys === 'all' ? PORTION : keys.length))
  return counts.reduce((sum, count) => sum + count, 0) >= PORTION
}

/**
 * Calls `read` soon after commits of these kinds in any window, until the returned function is called: once for a
 * burst, and never while the call before is still at work, or ended less than `restMs` ago.
 */
export function followStored(kinds: readonly StoredKind[], read: () => unknown, restMs = 0): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let latestAt = Number.POSITIVE_INFINITY
  let isReading = false
  let isDue = false

  async function run(): Promise<void> {
    latestAt = Number.POSITIVE_INFINITY
    isDue = true
    if (isReading || isSignedOut) return
    isReading = true
    while (isDue) {
      isDue = false
      try {
        await read()
      } catch (error) {
        console.error(`Failed to read ${kinds.join(', ')} again:`, error)
      }
      if (restMs) await new Promise(resolve => setTimeout(resolve, restMs))
    }
    isReading = false
  }

  const stopWaiting = onAppEvent('sessionStarted', () => isDue && run())
  const stop = onStored(kinds, changes => {
    const { lullMs, longestMs } = isPortion(changes) ? DOWNLOAD : EDIT
    const now = performance.now()
    latestAt = Math.min(latestAt, now + longestMs)
    clearTimeout(timer)
    timer = setTimeout(run, Math.min(lullMs, latestAt - now))
  })
  return () => {
    stop()
    stopWaiting()
    clearTimeout(timer)
    isDue = false
  }
}
