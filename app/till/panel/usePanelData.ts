import { useEffect, useState } from 'react'
import { isPosInBackground, watchPosActivity } from '../../foundation/performance'
import type { StoredKind } from '../../storage/live/changes'
import { useLive } from '../../storage/live/useLive'
import type { Till } from '../screen/tillStore'

const lastSeen = new WeakMap<Till, Map<string, unknown>>()

/**
 * `useLive` for a panel that comes and goes with every customer: until the database has answered, it shows what was
 * last read under this name, and nothing flickers. Nothing is read while a bill is being made.
 */
export function usePanelData<Data>(
  till: Till,
  name: string,
  kinds: readonly StoredKind[],
  read: () => Promise<Data>,
  asked?: unknown,
) {
  const { data, error } = useLive(kinds, read, [name, asked])
  useEffect(() => {
    if (data !== undefined) lastSeen.set(till, (lastSeen.get(till) ?? new Map()).set(name, data))
  }, [till, name, data])
  const former = lastSeen.get(till)?.get(name) as Data | undefined // a name has one reader
  return { data: data ?? former, isReading: data === undefined && !error, error }
}

/** The time, anew whenever a period is full. It rests while the till is out of sight. */
export function useNow(everyMs: number): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>
    const wait = () => {
      if (!isPosInBackground()) timer = setTimeout(tick, everyMs - (Date.now() % everyMs) + 30)
    }
    const tick = () => {
      clearTimeout(timer)
      if (!isPosInBackground()) setNow(Date.now())
      wait()
    }
    wait()
    const stop = watchPosActivity(tick)
    return () => {
      clearTimeout(timer)
      stop()
    }
  }, [everyMs])
  return now
}
