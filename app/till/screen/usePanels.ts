import { type PointerEvent, useRef, useState } from 'react'
import { readSetting } from '../../foundation/settingsStore'
import { lsUnderscore } from '../../foundation/slot'
import { useMediaQuery } from '../../ui/page/useMediaQuery'

export const STACKED = '(max-width: 768px)'

/** The panels stand beside each other, or one above the other where there is no room for that. */
const SIDES = {
  beside: { key: lsUnderscore('left_panel_width'), variable: '--left-panel-width', least: 20, most: 80 },
  stacked: { key: lsUnderscore('top_panel_height'), variable: '--top-panel-height', least: 15, most: 75 },
}

type Side = (typeof SIDES)['beside']

const clamp = (value: number, { least, most }: Side) => Math.max(least, Math.min(most, value))

/** In percent; null leaves it to the style sheet. */
function readSize(side: Side): string | null {
  const stored = Number.parseFloat(readSetting(side.key) ?? '')
  return Number.isFinite(stored) ? `${clamp(stored, side)}%` : null
}

/** How much room the bill has beside the keys: the cashier's choice, kept for the device. */
export function usePanels() {
  const isStacked = useMediaQuery(STACKED)
  const layout = useRef<HTMLDivElement>(null)
  const size = useRef<number | null>(null)
  const [isDragging, setDragging] = useState(false)
  const [style] = useState(() =>
    Object.fromEntries(Object.values(SIDES).map(side => [side.variable, readSize(side) ?? undefined])),
  )
  const side = isStacked ? SIDES.stacked : SIDES.beside

  function move({ clientX, clientY }: PointerEvent) {
    const box = layout.current?.getBoundingClientRect()
    if (!isDragging || !box) return
    const share = isStacked ? (clientY - box.top) / box.height : (clientX - box.left) / box.width
    size.current = clamp(share * 100, side)
    // Straight into the style: nothing has to be drawn anew for it.
    layout.current?.style.setProperty(side.variable, `${size.current}%`)
  }

  function end() {
    setDragging(false)
    if (size.current === null) return
    try {
      localStorage.setItem(side.key, String(size.current))
    } catch {
      // It stays until the page is left.
    }
    size.current = null
  }

  return {
    layoutProps: { ref: layout, style },
    dividerProps: {
      'data-dragging': isDragging,
      onPointerDown(event: PointerEvent) {
        event.preventDefault()
        event.currentTarget.setPointerCapture(event.pointerId)
        setDragging(true)
      },
      onPointerMove: move,
      onPointerUp: end,
      onPointerCancel: end,
    },
  }
}
