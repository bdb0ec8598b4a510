import { type PointerEvent, useEffect, useRef } from 'react'
import { openLayer } from '../layers/layers'

export interface Drag {
  /** Pixels since the drag began. */
  dx: number
  dy: number
  /** How far two fingers have spread since then; 1 for a single pointer. */
  scale: number
  isPinch: boolean
}

interface DragHandlers {
  /** Note here what is dragged. Also when a second finger comes or goes: the drag begins anew. */
  onStart?: () => void
  onMove: (drag: Drag) => void
  /** Once, when the pointer is released or lost, the window is left, or on Escape. A press that has not moved is a click. */
  onEnd?: (end: { hasMoved: boolean }) => void
  /** After `onEnd`, when it was Escape. */
  onEscape?: () => void
}

type Point = { x: number; y: number }

/** No finger presses without moving a little. */
const SLACK = 3

/** Gives the properties of an element that mouse, pen and fingers drag. Controls inside it stay controls. */
export function useDrag({ onStart, onMove, onEnd, onEscape }: DragHandlers) {
  const drag = useRef<{ now: Map<number, Point>; start: Point[]; hasMoved: boolean; leave: () => void }>(null)
  const ending = useRef(onEnd)
  useEffect(() => {
    ending.current = onEnd
  })
  useEffect(() => () => drag.current?.leave(), [])

  function end() {
    if (!drag.current) return
    const { hasMoved, leave } = drag.current
    drag.current = null
    leave()
    ending.current?.({ hasMoved })
  }

  function abandon() {
    end()
    onEscape?.()
  }

  /** A window that is left hears no release, and the element would stick to the pointer. */
  function watchWaysOut() {
    const closeLayer = openLayer({ onEscape: abandon })
    window.addEventListener('blur', end)
    document.addEventListener('visibilitychange', end)
    return () => {
      closeLayer()
      window.removeEventListener('blur', end)
      document.removeEventListener('visibilitychange', end)
    }
  }

  function begin() {
    if (drag.current) drag.current.start = [...drag.current.now.values()]
    onStart?.()
  }

  function onPointerDown(event: PointerEvent<HTMLElement>) {
    const control =
      event.target instanceof Element && event.target.closest('button, a, input, select, textarea')
    if (event.button !== 0 || (control && control !== event.currentTarget)) return
    // A handle is dragged, not the box that it sits on.
    event.stopPropagation()
    event.currentTarget.setPointerCapture(event.pointerId)
    drag.current ??= { now: new Map(), start: [], hasMoved: false, leave: watchWaysOut() }
    drag.current.now.set(event.pointerId, { x: event.clientX, y: event.clientY })
    begin()
  }

  function onPointerMove({ pointerId, clientX: x, clientY: y }: PointerEvent) {
    if (!drag.current?.now.has(pointerId)) return
    const { now, start } = drag.current
    now.set(pointerId, { x, y })
    const [from, to] = [measure(start), measure([...now.values()])]
    const [dx, dy, isPinch] = [to.x - from.x, to.y - from.y, now.size > 1]
    drag.current.hasMoved ||= isPinch || Math.hypot(dx, dy) > SLACK
    if (drag.current.hasMoved) onMove({ dx, dy, scale: to.spread / from.spread, isPinch })
  }

  function onLostPointerCapture({ pointerId }: PointerEvent) {
    if (!drag.current?.now.delete(pointerId)) return
    if (drag.current.now.size > 0) begin()
    else end()
  }

  // Without `touchAction` a finger would scroll the page instead.
  return { onPointerDown, onPointerMove, onLostPointerCapture, style: { touchAction: 'none' } as const }
}

/** The middle of the first two pointers, and their distance. */
function measure([one = { x: 0, y: 0 }, other = one]: Point[]) {
  const spread = Math.hypot(one.x - other.x, one.y - other.y) || 1
  return { x: (one.x + other.x) / 2, y: (one.y + other.y) / 2, spread }
}
