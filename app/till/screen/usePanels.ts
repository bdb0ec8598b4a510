import { type PointerEvent, useRef, useState } from 'react'
import { readNumber } from '../../../common/text/numbers'
import { deviceSetting } from '../../foundation/deviceSetting'
import { lsUnderscore } from '../../foundation/slot'
import { useMediaQuery } from '../../ui/page/useMediaQuery'

export const STACKED = '(max-width: 768px)'

/** The panels stand beside each other, or one above the other where there is no room for that. */
const SIDES = {
  beside: { size: sizeSetting('left_panel_width'), variable: '--left-panel-width', least: 20, most: 80 },
  stacked: { size: sizeSetting('top_panel_height'), variable: '--top-panel-height', least: 15, most: 75 },
}

type Side = (typeof SIDES)['beside']

/** In percent; null leaves it to the style sheet. */
function sizeSetting(name: string) {
  return deviceSetting(lsUnderscore(name), readNumber)
}

const clamp = (value: number, { least, most }: Side) => Math.max(least, Math.min(most, value))

function sizeOf(side: Side): string | undefined {
  const stored = side.size.read()
  return stored === null ? undefined : `${clamp(stored, side)}%`
}

/** How much room the bill has beside the keys: the cashier's choice, kept for the device. */
export function usePanels() {
  const isStacked = useMediaQuery(STACKED)
  const layout = useRef<HTMLDivElement>(null)
  const size = useRef<number | null>(null)
  const [isDragging, setDragging] = useState(false)
  const [style] = useState(() =>
    Object.fromEntries(Object.values(SIDES).map(side => [side.variable, sizeOf(side)])),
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
    if (size.current !== null) side.size.write(size.current)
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
