import { showScanFault } from './feedback'
import { hasDialogTheKeys } from './openLayers'
import { createScannerKeys } from './scannerKeys'
import type { Till } from './tillStore'

/** Codes of goods are at least so long; shorter ones may be figures that somebody types fast. */
const SHORTEST_CODE = 8
const TEXT_FIELD = 'input:not([type=radio], [type=checkbox]), textarea'

/**
 * Keeps a scan out of forms: in an amount its code would be money, and its Enter would confirm. Fields for text take
 * codes, such as that of a new item.
 */
export function guardForms(till: Till): () => void {
  const scanner = createScannerKeys()
  /** What stood in the field before the keys that came so fast. */
  let before: { field: HTMLInputElement; value: string } | null = null

  function onKeyDown(event: KeyboardEvent) {
    const { key, target, timeStamp } = event
    if (!hasDialogTheKeys(till) || (key.length > 1 && key !== 'Enter')) return
    const figure = target instanceof HTMLInputElement && target.closest('.ui-input--number') ? target : null
    if (key !== 'Enter') {
      if (!scanner.goesOn(timeStamp)) before = figure && { field: figure, value: figure.value }
      scanner.add(key, timeStamp)
      return
    }
    const code = scanner.end(timeStamp)
    const isForText = !figure && target instanceof Element && target.matches(TEXT_FIELD)
    if (!code || code.length < SHORTEST_CODE || isForText) return
    event.preventDefault()
    event.stopImmediatePropagation()
    if (figure && before?.field === figure) {
      figure.setRangeText(before.value, 0, figure.value.length, 'end')
      figure.dispatchEvent(new InputEvent('input', { bubbles: true }))
    }
    showScanFault('Not scanned. Finish or close this window first.')
  }

  // Before the form hears of it.
  window.addEventListener('keydown', onKeyDown, true)
  return () => window.removeEventListener('keydown', onKeyDown, true)
}
