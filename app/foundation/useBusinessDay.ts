import { useSyncExternalStore } from 'react'
import { formatBusinessDateYmd } from '../../common/time/time'

const LOOK_AT_CALENDAR_MS = 15_000

/** Draws again after midnight. A timer for that one moment would be late on a device that has slept. */
export function useBusinessDay(): string {
  return useSyncExternalStore(watchCalendar, formatBusinessDateYmd)
}

function watchCalendar(look: () => void): () => void {
  const timer = setInterval(look, LOOK_AT_CALENDAR_MS)
  return () => clearInterval(timer)
}
