import { showScanFault } from './feedback'
import { hasDialogTheKeys } from './openLayers'
import { createScannerKeys } from './scannerKeys'
import type { Till } from './tillStore'

/** Codes of goods are at least so long; shorter ones may be figures that somebody types fast. */
const SHORTEST_CODE = 8
const TEXT_FIELD = 'input:not([type=radio], [type=checkbox]), textarea'
/** In an amount a code would be money, and a note that Enter sends off would go with it. */
const CLOSED_FIELD = '.ui-input--number input, textarea[enterkeyhint]'
type Field = HTMLInputElement | HTMLTextAreaElement
const isClosedField = (target: EventTarget | null): target is Field =>
  target instanceof Element && target.matches(CLOSED_FIELD)

/** Keeps a scan out of forms, where its Enter would confirm. Other fields for text take codes, as that of a new item. */
export function guardForms(till: Till): () => void {
  const scanner = createScannerKeys()
  /** What stood in the field before the keys that came so fast. */
  let before: { field: Field; value: string } | null = null

  function onKeyDown(event: KeyboardEvent) {
    const { key, target, timeStamp } = event
    if (!hasDialogTheKeys(till) || (key.length > 1 && key !== 'Enter')) return
    const closed = isClosedField(target) ? target : null
    if (key !== 'Enter') {
      if (!scanner.goesOn(timeStamp)) before = closed && { field: closed, value: closed.value }
      scanner.add(key, timeStamp)
      return
    }
    const code = scanner.end(timeStamp)
    const isForText = !closed && target instanceof Element && target.matches(TEXT_FIELD)
    if (!code || code.length < SHORTEST_CODE || isForText) return
    event.preventDefault()
    event.stopImmediatePropagation()
    if (closed && before?.field === closed) {
      closed.setRangeText(before.value, 0, closed.value.length, 'end')
      closed.dispatchEvent(new InputEvent('input', { bubbles: true }))
    }
    showScanFault('Not scanned. Finish or close this window first.')
  }

  // Before the form hears of it.
  window.addEventListener('keydown', onKeyDown, true)
  return () => window.removeEventListener('keydown', onKeyDown, true)
}
