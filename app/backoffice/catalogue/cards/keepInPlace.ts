import type { MouseEvent } from 'react'
import { flushSync } from 'react-dom'
import { scrollAreaOf } from '../../../ui/lists/useGrowingWindow'

let pressed: Element | null = null

/** Sees every click on the cards first. The second half of a double tap gets no farther: it would undo the first. */
export function notePress(event: MouseEvent): void {
  if (!(event.target instanceof Element)) return
  const control = event.target.closest('button, [data-card]')
  if (event.detail > 1 && control === pressed) event.stopPropagation()
  pressed = control
}

/** Opening one card closes another, perhaps a tall one above it. What was pressed stays under the finger. */
export function keepInPlace(change: () => void): void {
  const before = pressed?.getBoundingClientRect().top ?? 0
  flushSync(change)
  if (!(pressed instanceof HTMLElement && pressed.isConnected)) return
  const top = pressed.getBoundingClientRect().top - before
  if (Math.abs(top) < 0.5) return
  const area = scrollAreaOf(pressed.closest<HTMLElement>('[data-card]') ?? pressed) ?? window
  area.scrollBy({ top, behavior: 'instant' })
}
