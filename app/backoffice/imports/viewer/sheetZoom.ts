/**
 * Zooms a table with two fingers by setting its CSS zoom and then scrolling the area, so that the
 * touched place stays under the fingers. A pinch records its distance, zoom and anchor at the
 * start; later moves are computed from these and applied at most once per frame. `fitToWidth` uses
 * the same way with the centre of the area. The caller has to call `stop` to remove the listeners.
 */
const START_ZOOM = 0.6
const LEAST_ZOOM = 0.02
const MOST_ZOOM = 2.5

interface Point {
  x: number
  y: number
}

/** A place of the sheet that is to stay under the fingers. */
interface Anchor {
  /** At zoom 1. */
  content: Point
  /** Borders do not scale evenly, so that a cell holds the place better than its distance from the corner. */
  cell?: { element: Element; fraction: Point }
}

/**
 * Gives nothing when the point lies outside the body cells, as over the table head. The fraction
 * is the place within the cell: 0.5 is its middle.
 */
function cellAnchorAt(area: HTMLElement, point: Point): Anchor['cell'] {
  const frame = area.getBoundingClientRect()
  const [x, y] = [frame.left + point.x, frame.top + point.y]
  const element = document.elementFromPoint(x, y)?.closest('tbody td, tbody th')
  if (!element || !area.contains(element)) return
  const { left, top, width, height } = element.getBoundingClientRect()
  if (width > 0 && height > 0) return { element, fraction: { x: (x - left) / width, y: (y - top) / height } }
}

/** Zooms a table in the area that scrolls it. Done on the elements: a pinch must not draw thousands of cells again. */
export function startSheetZoom(area: HTMLElement, table: HTMLElement) {
  let zoom = START_ZOOM
  let pinch: { distance: number; zoom: number; anchor: Anchor } | undefined
  let applyWanted: (() => void) | undefined
  table.style.zoom = String(zoom)

  const anchorAt = (point: Point): Anchor => ({
    content: { x: (area.scrollLeft + point.x) / zoom, y: (area.scrollTop + point.y) / zoom },
    cell: cellAnchorAt(area, point),
  })

  // The default anchor is taken before `zoom` changes; afterwards it would describe the wrong
  // place.
  function zoomTo(wanted: number, point: Point, { content, cell } = anchorAt(point)) {
    zoom = Math.min(MOST_ZOOM, Math.max(LEAST_ZOOM, wanted))
    table.style.zoom = String(zoom)
    // The cell may have been replaced since the pinch began. The distance from the corner serves
    // then: content 800 under point 100 scrolls to 700 at zoom 1.
    if (!cell?.element.isConnected)
      return area.scrollTo(content.x * zoom - point.x, content.y * zoom - point.y)
    const frame = area.getBoundingClientRect()
    const { left, top, width, height } = cell.element.getBoundingClientRect()
    area.scrollBy(
      left + cell.fraction.x * width - frame.left - point.x,
      top + cell.fraction.y * height - frame.top - point.y,
    )
  }

  function fitToWidth() {
    const { width } = table.getBoundingClientRect()
    const centre = { x: area.clientWidth / 2, y: area.clientHeight / 2 }
    // A table 1200 wide at zoom 0.6 in an area of 800 gets zoom 0.4.
    if (width > 0) zoomTo((zoom * area.clientWidth) / width, centre)
  }

  /** Two fingers are ours: the page neither scrolls nor zooms by them. */
  function takeFingers(event: TouchEvent) {
    const [one, other] = event.touches
    if (!one || !other || event.touches.length > 2) return
    event.preventDefault()
    event.stopPropagation()
    const { left, top } = area.getBoundingClientRect()
    return {
      distance: Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY),
      middle: { x: (one.clientX + other.clientX) / 2 - left, y: (one.clientY + other.clientY) / 2 - top },
    }
  }

  function begin(event: TouchEvent) {
    const fingers = takeFingers(event)
    // A distance of 0 starts no pinch, as `move` divides by it.
    if (fingers?.distance) pinch = { distance: fingers.distance, zoom, anchor: anchorAt(fingers.middle) }
  }

  function move(event: TouchEvent) {
    const start = pinch
    const fingers = start && takeFingers(event)
    if (!fingers) return
    if (!applyWanted) requestAnimationFrame(flush)
    // Always from the start, so that no rounding adds up: fingers going from 100 to 150 apart turn
    // 0.6 into 0.9. A newer move replaces one that still waits for its frame.
    applyWanted = () => zoomTo((start.zoom * fingers.distance) / start.distance, fingers.middle, start.anchor)
  }

  function flush() {
    applyWanted?.()
    applyWanted = undefined
  }

  // Applies the last move at once. The frame that may still come then finds nothing to do.
  function end() {
    flush()
    pinch = undefined
  }

  const listening = new AbortController()
  // `preventDefault` works only in listeners that are not passive.
  const options = { signal: listening.signal, passive: false }
  area.addEventListener('touchstart', begin, options)
  area.addEventListener('touchmove', move, options)
  area.addEventListener('touchend', end, options)
  area.addEventListener('touchcancel', end, options)
  document.addEventListener('visibilitychange', end, options)
  return { fitToWidth, stop: () => listening.abort() }
}
