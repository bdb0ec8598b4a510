import { useEffect, useState } from 'react'
import { onAppEvent } from '../foundation/events'
import { hasUnsentChanges } from '../storage/outbox'

/** Whether changes wait on this device. True until it is known, because it decides what may be deleted. */
export function useUnsentWork(): boolean {
  const [hasUnsent, setHasUnsent] = useState(true)
  useEffect(() => {
    let newest = 0
    const count = async () => {
      const mine = ++newest
      const answer = await hasUnsentChanges()
      if (mine === newest) setHasUnsent(answer)
    }
    void count()
    const stop = onAppEvent('outboxChange', count)
    return () => {
      newest = -1
      stop()
    }
  }, [])
  return hasUnsent
}
