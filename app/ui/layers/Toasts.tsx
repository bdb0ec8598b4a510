/*
 * Turns each `appToast` event into an entry with its own time to leave, and draws the entries as
 * buttons in a live region under the body. One effect listens for events, the other keeps a single
 * timer for the entry that leaves first. A press takes an entry out before its time.
 */
import { useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { onAppEvent, type ToastOptions } from '../../foundation/events'
import { Icon } from '../controls/Icon'
import { done, info, warning } from '../controls/icons'

interface Toast {
  id: number
  message: string
  topic: string
  type: NonNullable<ToastOptions['type']>
  leaveAt: number
}

const ICONS = { success: done, info, warning, error: warning }
/**
 * A fourth topic pushes out the oldest toast, even if its time is not up.
 */
const MOST_SHOWN = 3
/** Long enough to read: a faulty step is read twice. */
const DEFAULT_MS = { success: 3000, info: 4000, warning: 6000, error: 8000 }

/** Shows what `showToast` says. One per window, near the root. */
export function Toasts() {
  const [toasts, setToasts] = useState<Toast[]>([])
  const lastId = useRef(0)

  useEffect(
    () =>
      onAppEvent('appToast', ({ message, duration, type = 'info', topic = message }) => {
        const toast = {
          id: ++lastId.current,
          message,
          topic,
          type,
          leaveAt: Date.now() + (duration ?? DEFAULT_MS[type]),
        }
        // The same words again renew the toast instead of stacking up.
        setToasts(shown => [...shown.filter(other => other.topic !== topic), toast].slice(-MOST_SHOWN))
      }),
    [],
  )

  useEffect(() => {
    if (toasts.length === 0) return
    const next = Math.min(...toasts.map(toast => toast.leaveAt))
    // Filtering gives a new array, so the effect runs again and sets the timer for the next: with
    // toasts due after 3000 and 6000 ms it fires at about 3010, then at about 6010.
    const timer = setTimeout(
      () => setToasts(shown => shown.filter(toast => toast.leaveAt > Date.now())),
      Math.max(0, next - Date.now()) + 10,
    )
    return () => clearTimeout(timer)
  }, [toasts])

  const dismiss = (id: number) => setToasts(shown => shown.filter(toast => toast.id !== id))

  return createPortal(
    <div className="ui-toasts" role="status" aria-live="polite">
      {toasts.map(({ id, message, type }) => (
        <button
          key={id}
          type="button"
          className={`ui-toast ui-toast--${type}`}
          title="Dismiss"
          onClick={() => dismiss(id)}
        >
          <Icon of={ICONS[type]} size={20} />
          {message}
        </button>
      ))}
    </div>,
    document.body,
  )
}
