/*
 * Turns pointer drags, pinches, arrow keys and a zoom value into the box of a photo that is kept.
 * The state holds just zoom and centre, and the box is worked out from them at each render, which
 * also keeps it inside the photo. During a gesture, refs remember the fingers and the photo point
 * they took hold of; each move then places that point under the fingers again.
 */
import { type KeyboardEvent, type PointerEvent, useRef, useState } from 'react'
import {
  CROP_CENTER_ANCHOR,
  cropBoxAnchorPoint,
  MAX_PHOTO_ZOOM,
  type Point,
  placeCropBox,
  pointerCentroid,
  type Ratios,
  within,
} from './crop'

const MOST_FINGERS = 3
const KEY_STEP = 0.06
const ARROWS: Readonly<Record<string, Point>> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
}
const WIDEST = { zoom: 1, center: CROP_CENTER_ANCHOR }

/** The box that fingers, mouse and arrow keys move over a photo. `handlers` belong on the frame. */
export function useCrop(ratios: Ratios) {
  const [{ zoom, center }, setView] = useState(WIDEST)
  const box = placeCropBox(ratios, zoom, center)
  const fingers = useRef(new Map<number, Point>())
  // The state when the present set of fingers began: its zoom, its spread and the photo point
  // under its middle.
  const gesture = useRef({ zoom, radius: 0, held: center })

  /** Where the fingers are, in fractions of the frame. */
  function readFingers(frame: Element) {
    const { left, top, width, height } = frame.getBoundingClientRect()
    const { x, y, radius } = pointerCentroid([...fingers.current.values()])
    return { anchor: { x: (x - left) / width, y: (y - top) / height }, radius }
  }

  /** With every finger that comes or goes: their middle jumps then, and the photo must not. */
  function beginAnew(frame: Element) {
    if (fingers.current.size === 0) return
    const { anchor, radius } = readFingers(frame)
    gesture.current = { zoom, radius, held: cropBoxAnchorPoint(box, anchor) }
  }

  const handlers = {
    onPointerDown({ button, pointerId, clientX, clientY, currentTarget }: PointerEvent) {
      // Other mouse buttons and a fourth finger are ignored.
      if (button !== 0 || fingers.current.size >= MOST_FINGERS) return
      // Moves keep arriving when the finger leaves the frame, and the loss of this capture is what
      // ends its part in the gesture.
      currentTarget.setPointerCapture(pointerId)
      fingers.current.set(pointerId, { x: clientX, y: clientY })
      beginAnew(currentTarget)
    },
    onPointerMove({ pointerId, clientX, clientY, currentTarget }: PointerEvent) {
      if (!fingers.current.has(pointerId)) return
      fingers.current.set(pointerId, { x: clientX, y: clientY })
      const { anchor, radius } = readFingers(currentTarget)
      const start = gesture.current
      // Measured from the start of the gesture, so rounding does not add up: from zoom 1.5, a
      // spread of 100 growing to 150 gives 2.25. One finger has no spread and leaves the zoom
      // alone.
      const zoom = within(start.radius ? (start.zoom * radius) / start.radius : start.zoom, 1, MAX_PHOTO_ZOOM)
      // Stores the centre of the box after it was held at the edge, not the centre the fingers
      // asked for.
      setView({ zoom, center: cropBoxAnchorPoint(placeCropBox(ratios, zoom, start.held, anchor)) })
    },
    onLostPointerCapture({ pointerId, currentTarget }: PointerEvent) {
      if (fingers.current.delete(pointerId)) beginAnew(currentTarget)
    },
    onKeyDown(event: KeyboardEvent) {
      const arrow = ARROWS[event.key]
      if (!arrow) return
      event.preventDefault()
      // A step is 6% of the box, not of the photo, so the keys move more finely when zoomed in.
      setView({
        zoom,
        center: cropBoxAnchorPoint(box, { x: 0.5 + arrow.x * KEY_STEP, y: 0.5 + arrow.y * KEY_STEP }),
      })
    },
  }

  return {
    box,
    zoom,
    handlers,
    setZoom: (next: number) => setView({ zoom: next, center: cropBoxAnchorPoint(box) }),
    reset() {
      // Fingers still down are forgotten, so their moves cannot shift the fresh view until they
      // are pressed again.
      fingers.current.clear()
      setView(WIDEST)
    },
  }
}
