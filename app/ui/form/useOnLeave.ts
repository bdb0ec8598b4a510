import { useEffect, useRef } from 'react'

/** For fields that save when they lose the focus: Escape takes them away without that. */
export function useOnLeave(leave: () => void): void {
  const latest = useRef(leave)
  latest.current = leave
  useEffect(() => () => latest.current(), [])
}
