import { type MouseEvent, useEffect, useRef } from 'react'

const LONG_PRESS_MS = 650

/** The handlers of a button that does one thing when tapped and another when held. */
export function useLongPress({ onTap, onHold }: { onTap: () => void; onHold: () => void }) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const wasHeld = useRef(false)
  const cancel = () => clearTimeout(timer.current)
  useEffect(() => () => clearTimeout(timer.current), [])
  return {
    onPointerDown() {
      cancel()
      wasHeld.current = false
      timer.current = setTimeout(() => {
        wasHeld.current = true
        onHold()
      }, LONG_PRESS_MS)
    },
    onPointerUp: cancel,
    onPointerCancel: cancel,
    onPointerLeave: cancel,
    // A held finger would open it.
    onContextMenu: (event: MouseEvent) => event.preventDefault(),
    onClick() {
      if (!wasHeld.current) onTap()
      wasHeld.current = false
    },
  }
}
