import { SHORTEST_GOODS_CODE } from '../../../common/products/scannedCode'
import { LONGEST_SCANNER_PAUSE_MS } from '../../foundation/scannerKeys'
import { createFormerValues } from './formerValues'

/** Slow scanners take their time, and some send no Enter. No hand types eight digits at this pace. */
const SLOWEST_SCANNER_GAP_MS = 100

/** Keeps bar codes out of every field for a figure, where they would be money. `tell` says why nothing was entered. */
export function guardFigures(tell: () => void): () => void {
  const former = createFormerValues()
  let digits = 0
  let digitsBeforePause = 0
  let lastAt = Number.NEGATIVE_INFINITY
  let lastTarget: EventTarget | null = null

  function onKeyDown(event: KeyboardEvent) {
    const { key, target, timeStamp, repeat } = event
    if (key.length > 1 && key !== 'Enter') return
    const gap = timeStamp - lastAt
    // A count of notes is shorter than any code, so no pace is too slow for one there.
    const isShort =
      target instanceof HTMLInputElement && target.maxLength > 0 && target.maxLength < SHORTEST_GOODS_CODE
    const isPause = gap >= SLOWEST_SCANNER_GAP_MS && !(isShort && target === lastTarget)
    // A hand that fills in one field after the other pauses between them.
    if (repeat || gap >= LONGEST_SCANNER_PAUSE_MS || (isPause && target !== lastTarget)) {
      digits = digitsBeforePause = 0
      former.forget()
    } else if (isPause && digitsBeforePause + digits < SHORTEST_GOODS_CODE) {
      digitsBeforePause = digits
      digits = 0
    }
    lastAt = timeStamp
    lastTarget = target
    if (!(target instanceof HTMLInputElement) || !target.matches('.ui-input--number input')) return
    former.keep(target)
    if (/\d/.test(key)) digits++
    else if (key !== 'Enter') digits = digitsBeforePause = 0
    const scanned = digitsBeforePause + digits
    if (scanned < SHORTEST_GOODS_CODE) {
      // A scanner sends one at the end. Whoever counts notes sends one after each figure, and may be quick.
      if (key === 'Enter') {
        digits = digitsBeforePause = 0
        former.forget()
      }
      return
    }
    event.preventDefault()
    event.stopImmediatePropagation()
    if (scanned > SHORTEST_GOODS_CODE || key === 'Enter') return
    former.putBack()
    tell()
  }

  // Before the form hears of it.
  window.addEventListener('keydown', onKeyDown, true)
  return () => window.removeEventListener('keydown', onKeyDown, true)
}
