import { type PointerEvent, useRef } from 'react'

const IS_DRAG_PX = 8
const LEAVES_AFTER_PX = 56
const LEAVING_MS = 280

/** Where a released card goes: aside or down, or null: back to its place. */
export function swipeDirection(x: number, y: number): 'left' | 'right' | 'down' | null {
  if (y > LEAVES_AFTER_PX && y >= Math.abs(x)) return 'down'
  if (Math.abs(x) < LEAVES_AFTER_PX || Math.abs(x) < Math.max(0, y)) return null
  return x < 0 ? 'left' : 'right'
}

/** The card follows the finger and leaves when it is pushed far enough. The click that ends a drag is none. */
export function useSwipeAway(onDismiss: () => void) {
  const drag = useRef<{ x: number; y: number; hasMoved: boolean } | null>(null)
  const hasDragged = useRef(false)

  const offset = (event: PointerEvent) => ({
    x: event.clientX - (drag.current?.x ?? 0),
    y: event.clientY - (drag.current?.y ?? 0),
  })
  function release(event: PointerEvent<HTMLElement>) {
    if (!drag.current) return
    const { x, y } = offset(event)
    const { style } = event.currentTarget
    hasDragged.current = drag.current.hasMoved
    drag.current = null
    const direction = swipeDirection(x, y)
    style.transition = `translate ${LEAVING_MS}ms, opacity ${LEAVING_MS}ms`
    if (!direction) {
      style.translate = ''
      return
    }
    style.translate = { left: '-110vw', right: '110vw', down: '0 60vh' }[direction]
    style.opacity = '0'
    setTimeout(onDismiss, LEAVING_MS)
  }

  return {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      if (event.button !== 0) return
      hasDragged.current = false
      drag.current = { x: event.clientX, y: event.clientY, hasMoved: false }
    },
    onPointerMove(event: PointerEvent<HTMLElement>) {
      if (!drag.current) return
      const { x, y } = offset(event)
      const { currentTarget, pointerId } = event
      if (!drag.current.hasMoved && Math.max(Math.abs(x), Math.abs(y)) > IS_DRAG_PX) {
        drag.current.hasMoved = true
        // Only now: a captured press would take the click from the button under it.
        currentTarget.setPointerCapture(pointerId)
      }
      if (!drag.current.hasMoved) return
      currentTarget.style.transition = 'none'
      currentTarget.style.translate = `${x}px ${y > 0 ? y : y * 0.12}px`
    },
    onPointerUp: release,
    onPointerCancel: release,
    onClickCapture(event: { stopPropagation: () => void; preventDefault: () => void }) {
      if (!hasDragged.current) return
      hasDragged.current = false
      event.stopPropagation()
      event.preventDefault()
    },
  }
}
