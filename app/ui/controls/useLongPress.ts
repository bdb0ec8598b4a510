import { type KeyboardEvent, type MouseEvent, type PointerEvent, useEffect, useRef } from 'react'

interface LongPress {
  onTap?: () => void
  /** Also called by the secondary click, the menu key and Shift+F10. */
  onHold: () => void
  holdMs?: number
}

/** A resting finger trembles; one that goes farther is scrolling. */
const STILL_WITHIN_PX = 10

/** The handlers of a button that does one thing when tapped and another when held. */
export function useLongPress({ onTap, onHold, holdMs = 500 }: LongPress) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const start = useRef({ x: 0, y: 0 })
  const wasHeld = useRef(false)
  const cancel = () => clearTimeout(timer.current)
  useEffect(() => () => clearTimeout(timer.current), [])

  function hold() {
    cancel()
    // A held finger is reported twice: by our timer, and as a context menu.
    if (!wasHeld.current) onHold()
    wasHeld.current = true
  }

  return {
    onPointerDown(event: PointerEvent) {
      cancel()
      wasHeld.current = false
      start.current = { x: event.clientX, y: event.clientY }
      // The page may scroll the button away from under a mouse that rests. A finger holds what it has pressed anyway.
      if (event.pointerType === 'mouse') event.currentTarget.setPointerCapture(event.pointerId)
      if (event.button === 0) timer.current = setTimeout(hold, holdMs)
    },
    onPointerMove({ clientX, clientY }: PointerEvent) {
      if (Math.hypot(clientX - start.current.x, clientY - start.current.y) > STILL_WITHIN_PX) cancel()
    },
    onPointerUp: cancel,
    onPointerCancel: cancel,
    onPointerLeave: cancel,
    onContextMenu(event: MouseEvent) {
      event.preventDefault()
      hold()
    },
    onKeyDown(event: KeyboardEvent) {
      wasHeld.current = false
      if (event.key !== 'ContextMenu' && !(event.shiftKey && event.key === 'F10')) return
      event.preventDefault()
      hold()
    },
    onClick() {
      if (!wasHeld.current) onTap?.()
      wasHeld.current = false
    },
  }
}
