import { type MouseEvent, type PointerEvent, useEffect, useRef, useState } from 'react'

const HOLD_MS = 250
const SWIPE_PX = 40
/** The click that follows a release belongs to the press, not to the row. */
const CLICK_MS = 400

/**
 * Shows what a line costs while its row is held down or swiped to the left: for the cashier, not for the customer
 * who looks on. At most one row at a time.
 */
export function useCostReveal() {
  const [revealedRow, setRevealedRow] = useState<string | null>(null)
  const press = useRef({ row: '', x: 0, isDown: false, timer: 0, releasedAt: 0 })
  useEffect(() => () => clearTimeout(press.current.timer), [])

  function end() {
    clearTimeout(press.current.timer)
    press.current.isDown = false
    if (revealedRow !== null) press.current.releasedAt = Date.now()
    setRevealedRow(null)
  }

  return {
    revealedRow,
    /** For the element of a row. */
    revealProps: (row: string) => ({
      onPointerDown({ clientX }: PointerEvent) {
        clearTimeout(press.current.timer)
        const timer = window.setTimeout(setRevealedRow, HOLD_MS, row)
        press.current = { row, x: clientX, isDown: true, timer, releasedAt: 0 }
      },
      onPointerMove({ clientX }: PointerEvent) {
        const { isDown, x, timer } = press.current
        if (!isDown || x - clientX < SWIPE_PX) return
        clearTimeout(timer)
        setRevealedRow(press.current.row)
      },
      onPointerUp: end,
      onPointerCancel: end,
      onPointerLeave: end,
      onClickCapture(event: MouseEvent) {
        if (Date.now() - press.current.releasedAt < CLICK_MS) event.stopPropagation()
        press.current.releasedAt = 0
      },
    }),
  }
}
