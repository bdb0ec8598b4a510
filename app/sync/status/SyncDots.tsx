import './status.css'
import { useEffect, useState } from 'react'
import { syncV3Client } from '../stream/client'
import { useStreamProgress } from './useSyncStatus'

const LOOK_EVERY_MS = 2_000
const FINISHED_MS = 480
const DOTS = ['a', 'b', 'c', 'd', 'e']

/** Moves while data of the shop is loading, also behind a person who works already. */
export function SyncDots() {
  const isBusy = useIsLoading()
  const [isFinished, setFinished] = useState(false)
  useEffect(() => {
    if (!isBusy) return
    return () => setFinished(true)
  }, [isBusy])
  useEffect(() => {
    if (!isFinished) return
    const timer = setTimeout(() => setFinished(false), FINISHED_MS)
    return () => clearTimeout(timer)
  }, [isFinished])

  if (!isBusy && !isFinished) return null
  return (
    <div
      className="sync-dots"
      role="status"
      aria-label={isBusy ? 'Syncing' : 'Sync finished'}
      data-finished={!isBusy}
    >
      {DOTS.map(dot => (
        <i key={dot} />
      ))}
    </div>
  )
}

/** A server that cannot be reached is no work: the dots would never end. */
function useIsLoading(): boolean {
  const hasProgress = useStreamProgress() !== null
  const [isFirst, setFirst] = useState(false)
  useEffect(() => {
    const look = () => setFirst(syncV3Client.isConnected() && syncV3Client.isInitialInProgress())
    look()
    const timer = setInterval(look, LOOK_EVERY_MS)
    return () => clearInterval(timer)
  }, [])
  return hasProgress || isFirst
}
