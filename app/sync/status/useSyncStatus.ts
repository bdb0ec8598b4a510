/*
 * Gathers everything the status shows into one object. The stored facts are read from the local
 * database on a timer and whenever something relevant changes; the link, the progress and the
 * running check come from live sources. A failed read keeps the last facts on the screen.
 * `readSyncFacts` does the reading without React, so it can be used outside a component too.
 */
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import type { SessionUser } from '../../auth/types'
import { onAppEvent, type SyncProgressDetail } from '../../foundation/events'
import { PENDING_SALES } from '../../storage/database/schema'
import { followStored } from '../../storage/live/followStored'
import { getOutboxCounts } from '../../storage/outbox/outbox'
import { integrityStore } from '../integrity/integrityCheck'
import { getStreamProgress } from '../stream/progress'
import { readLastPullAt, readV3State } from '../stream/streamState'
import { type Link, useLink } from './link'

const READ_EVERY_MS = 5_000

/** What this device has stored about its way to the server. */
export interface SyncFacts {
  /** Changes that wait to be sent. */
  pending: number
  /** Changes that were refused: they need a person. */
  failed: number
  /**
   * The time of the last pull or, if there was none yet, the end of the first download.
   */
  lastDataAt: string | null
  /**
   * Null as long as the first download has not finished.
   */
  firstDownloadAt: string | null
}

export interface SyncStatus extends SyncFacts {
  link: Link
  /** A download that the person has to wait for. */
  progress: SyncProgressDetail | null
  isChecking: boolean
  /**
   * The clock at the last read of the facts. Ages are reckoned against it, so they move on about
   * every 5 seconds without a timer of their own.
   */
  now: number
}

const NOTHING: SyncFacts = { pending: 0, failed: 0, lastDataAt: null, firstDownloadAt: null }

export function useSyncStatus(user: SessionUser): SyncStatus {
  const { facts, now } = useFacts(user)
  return {
    ...facts,
    now,
    link: useLink(),
    progress: useStreamProgress(),
    isChecking: useStore(integrityStore, ({ isRunning }) => isRunning),
  }
}

export function useStreamProgress(): SyncProgressDetail | null {
  // The function is handed over uncalled: React calls it for the first value, so a download
  // already under way shows at once. Later values come by the event.
  const [progress, setProgress] = useState(getStreamProgress)
  useEffect(() => onAppEvent('syncV3Progress', setProgress), [])
  return progress.active ? progress : null
}

function useFacts({ id, business_id, branch_id }: SessionUser): { facts: SyncFacts; now: number } {
  const [state, setState] = useState(() => ({ facts: NOTHING, now: Date.now() }))
  useEffect(() => {
    let hasEnded = false
    let isReading = false
    let isAskedAgain = false
    const read = async () => {
      // Reads never overlap. A call during a read just leaves a mark, and the running read starts
      // one more when it ends, because it may have missed the latest change. Ten calls in the
      // meantime still make one extra read.
      isAskedAgain = isReading
      if (isReading) return
      isReading = true
      const facts = await readSyncFacts({ id, business_id, branch_id }).catch(error => {
        console.warn('[WebSocketStatus] Failed to load sync times:', error)
        return null
      })
      isReading = false
      // The user has changed or the component is gone; a late answer must not overwrite the facts
      // of the next one.
      if (hasEnded) return
      // After a failed read the facts stay, but `now` moves on, so the ages shown keep growing.
      setState(shown => ({ facts: facts ?? shown.facts, now: Date.now() }))
      if (isAskedAgain) void read()
    }
    void read()
    const timer = setInterval(read, READ_EVERY_MS)
    // Changes in these tables and a finished sync are shown without waiting for the timer.
    const stops = [followStored(['outbox', PENDING_SALES], read), onAppEvent('syncCompleted', read)]
    return () => {
      hasEnded = true
      clearInterval(timer)
      for (const stop of stops) stop()
    }
  }, [id, business_id, branch_id])
  return state
}

export async function readSyncFacts(
  user: Pick<SessionUser, 'id' | 'business_id' | 'branch_id'>,
): Promise<SyncFacts> {
  const [{ pending, error }, { finishedAt }, lastPullAt] = await Promise.all([
    getOutboxCounts(),
    readV3State(user),
    readLastPullAt(user),
  ])
  return { pending, failed: error, lastDataAt: lastPullAt ?? finishedAt, firstDownloadAt: finishedAt }
}
