import { SHORTEST_GOODS_CODE } from '../../../common/products/scannedCode'
import { createFormerValues } from './formerValues'

/** Slow scanners take their time, and some send no Enter. No hand types eight digits at this pace. */
const SLOWEST_SCANNER_GAP_MS = 100

/** Keeps bar codes out of every field for a figure, where they would be money. `tell` says why nothing was entered. */
export function guardFigures(tell: () => void): () => void {
  const former = createFormerValues()
  let digits = 0
  let lastAt = Number.NEGATIVE_INFINITY

  function onKeyDown(event: KeyboardEvent) {
    const { key, target, timeStamp, repeat } = event
    if (key.length > 1 && key !== 'Enter') return
    if (repeat || timeStamp - lastAt >= SLOWEST_SCANNER_GAP_MS) {
      digits = 0
      former.forget()
    }
    lastAt = timeStamp
    if (!(target instanceof HTMLInputElement) || !target.matches('.ui-input--number input')) return
    former.keep(target)
    if (/\d/.test(key)) digits++
    else if (key !== 'Enter') digits = 0
    if (digits < SHORTEST_GOODS_CODE) return
    event.preventDefault()
    event.stopImmediatePropagation()
    if (digits > SHORTEST_GOODS_CODE || key === 'Enter') return
    former.putBack()
    tell()
  }

  // Before the form hears of it.
  window.addEventListener('keydown', onKeyDown, true)
  return () => window.removeEventListener('keydown', onKeyDown, true)
}
