import { type MouseEvent, type PointerEvent, type TouchEvent, useRef } from 'react'

const HOLD_MS = 500

interface Press {
  onPress: () => void
  onHold?: () => void
  /** Already when the finger is down, whatever comes of the press. */
  onDown?: () => void
  /** Acts as soon as the finger is down: for keys that are typed fast and do no harm. */
  isInstant?: boolean
  /** A second press within this time is a slip. */
  pauseMs?: number
}

/** The handlers of a key that knows a short and perhaps a long press, by finger, mouse or keyboard. */
export function usePress({ onPress, onHold, onDown, isInstant = false, pauseMs = 0 }: Press) {
  const state = useRef({ timer: 0, isDown: false, pressedAt: Number.NEGATIVE_INFINITY })

  function press(at: number) {
    if (at - state.current.pressedAt < pauseMs) return
    state.current.pressedAt = at
    onPress()
  }

  function end() {
    clearTimeout(state.current.timer)
    state.current.isDown = false
  }

  return {
    onPointerDown({ button, timeStamp, currentTarget }: PointerEvent) {
      // Browsers hold back only the clicks of a disabled button.
      if (button !== 0 || currentTarget.matches(':disabled')) return
      if (isInstant && !onHold) return press(timeStamp)
      state.current.isDown = true
      onDown?.()
      if (!onHold) return
      state.current.timer = window.setTimeout(() => {
        state.current.isDown = false
        onHold()
      }, HOLD_MS)
    },
    onPointerUp({ timeStamp }: PointerEvent) {
      if (state.current.isDown) press(timeStamp)
      end()
    },
    /** The key has acted by now. The click that follows a tap would press whatever it has opened under the finger. */
    onTouchEnd(event: TouchEvent) {
      if (event.cancelable) event.preventDefault()
    },
    onPointerLeave: end,
    onPointerCancel: end,
    /** A click without a pointer comes from the keyboard or an aid. */
    onClick({ detail, timeStamp }: MouseEvent) {
      if (detail !== 0) return
      onDown?.()
      press(timeStamp)
    },
  }
}
