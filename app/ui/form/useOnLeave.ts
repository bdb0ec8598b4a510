import { useEffect, useRef } from 'react'
import { useUnsavedWork } from '../layers/unsavedWork'

/** For fields that save when they lose the focus: Escape takes them away without that, and a reload loses what is `typed`. */
export function useOnLeave(leave: () => void, typed: unknown): void {
  useUnsavedWork(typed, { outlivesPage: true })
  const latest = useRef(leave)
  latest.current = leave
  useEffect(() => () => latest.current(), [])
}
