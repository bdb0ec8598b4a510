import { type PointerEvent, type ReactNode, useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { classes } from '../../ui/classes'
import { useMediaQuery } from '../../ui/page/useMediaQuery'
import { STACKED } from './usePanels'

const LEAVING_MS = 260
const GAP = 12
const SWIPED_AT = -8
const DISMISSED_AT = -48

interface NoticeProps {
  /** In milliseconds; 0 keeps it. */
  duration: number
  tone: 'good' | 'plain' | 'bad'
  /** Over the search bar instead of the last lines of the bill, as always where the bill has little room. */
  isAbove?: boolean
  /** What the notice offers. `run` follows once the notice is gone. */
  action?: { label: string; hint?: string; run: () => void } | null
  onGone: () => void
  children: ReactNode
}

/** One line over the till. A tap or a swipe to the left takes it away before its time. */
export function Notice({ duration, tone, isAbove = false, action, onGone, children }: NoticeProps) {
  const [isLeaving, setLeaving] = useState(false)
  const isStacked = useMediaQuery(STACKED)
  const [offset, setOffset] = useState(0)
  const drag = useRef<{ startX: number; isMoved: boolean } | null>(null)
  const follow = useRef<(() => void) | null>(null)
  /** Where the focus was before the Tab key led to what is offered. */
  const formerFocus = useRef<EventTarget | null>(null)
  const gone = useRef(onGone)
  gone.current = onGone

  useEffect(() => {
    if (duration <= 0) return
    const timer = setTimeout(setLeaving, duration, true)
    return () => clearTimeout(timer)
  }, [duration])
  useEffect(() => {
    if (!isLeaving) return
    if (document.activeElement?.matches('[data-notice-action]') && formerFocus.current instanceof HTMLElement)
      formerFocus.current.focus()
    const timer = setTimeout(() => {
      gone.current()
      follow.current?.()
    }, LEAVING_MS)
    return () => clearTimeout(timer)
  }, [isLeaving])

  function dismiss(next?: () => void) {
    if (isLeaving) return
    follow.current = next ?? null
    setOffset(0)
    setLeaving(true)
  }

  function move({ clientX }: PointerEvent) {
    if (!drag.current) return
    const next = Math.min(0, clientX - drag.current.startX)
    drag.current.isMoved ||= next < SWIPED_AT
    setOffset(next)
  }

  function release({ clientX, clientY }: PointerEvent) {
    // A finger that slides onto the button still wants what it offers.
    const isOnButton = document.elementFromPoint(clientX, clientY)?.closest('[data-notice-action]')
    const isMeant = drag.current && !isOnButton && (!drag.current.isMoved || offset <= DISMISSED_AT)
    drag.current = null
    if (isMeant) dismiss()
    else setOffset(0)
  }

  return createPortal(
    <div
      role="status"
      className={classes(
        'till-notice',
        `till-notice--${tone}`,
        isAbove && tone === 'bad' && !action && 'till-notice--over-dialogs',
        isLeaving && 'till-notice--leaving',
      )}
      style={{ translate: `${offset}px`, ...placeOf(isAbove || isStacked) }}
      onPointerDown={event => {
        if (event.target instanceof Element && event.target.closest('button')) return
        drag.current = { startX: event.clientX, isMoved: false }
        event.currentTarget.setPointerCapture(event.pointerId)
      }}
      onPointerMove={move}
      onPointerUp={release}
      onPointerCancel={release}
    >
      <span className="till-notice__text">{children}</span>
      {action && (
        <button
          type="button"
          data-notice-action
          title={action.hint}
          onFocus={({ relatedTarget }) => {
            formerFocus.current = relatedTarget
          }}
          onClick={() => dismiss(action.run)}
        >
          {action.label}
        </button>
      )}
    </div>,
    document.body,
  )
}

/** Clear of the keys. At the lower edge of the cart, whose newest lines stand above. */
function placeOf(isAbove: boolean) {
  const place = document.querySelector(isAbove ? '.till-search' : '.till-cart')?.getBoundingClientRect()
  if (!place?.width) return {}
  const { left, width, top, bottom, height } = place
  if (isAbove) return { left, width, top, bottom: 'auto', minHeight: height }
  return { left: left + GAP, width: width - 2 * GAP, bottom: innerHeight - bottom + GAP }
}
