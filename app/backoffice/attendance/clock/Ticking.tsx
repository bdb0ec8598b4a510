/*
 * Draws two clocks that move once a second: the time passed since a given moment and the present
 * time of day. Both read the time through one hook, whose subscribers share a set of listeners and
 * a single interval. The first subscriber starts the interval and the last one to leave stops it.
 */
import { useSyncExternalStore } from 'react'
import { getApiDateTimeMs, getBusinessTimeZone } from '../../../../common/time/time'

const listeners = new Set<() => void>()
let timer: ReturnType<typeof setInterval> | undefined

/** One timer for all clocks, and only their digits are drawn again. */
function follow(tick: () => void): () => void {
  if (listeners.size === 0)
    timer = setInterval(() => {
      for (const listener of listeners) listener()
    }, 1000)
  listeners.add(tick)
  return () => {
    listeners.delete(tick)
    if (listeners.size === 0) clearInterval(timer)
  }
}

/**
 * Cut to whole seconds because React compares snapshots: raw milliseconds could differ at each
 * read and set off needless renders.
 */
const useNowMs = () => useSyncExternalStore(follow, () => Math.floor(Date.now() / 1000) * 1000)

/** 01:05:09; the hours of a forgotten card run on. */
export function Elapsed({ since }: { since: string | null | undefined }) {
  const now = useNowMs()
  // A start that yields 0 or NaN is replaced by now, and one that lies ahead is raised to 0, so
  // both show 00:00:00.
  const seconds = Math.max(0, Math.floor((now - (getApiDateTimeMs(since) || now)) / 1000))
  // 3909 seconds give 1.08, 5.15 and 9, which are cut down to 01:05:09. The hours have no
  // remainder taken, so they can pass 24.
  const parts = [seconds / 3600, (seconds / 60) % 60, seconds % 60]
  return parts.map(part => String(Math.floor(part)).padStart(2, '0')).join(':')
}

export function TimeNow() {
  const digits = { hour: '2-digit', minute: '2-digit', second: '2-digit' } as const
  return new Date(useNowMs()).toLocaleTimeString('en-US', { ...digits, timeZone: getBusinessTimeZone() })
}
