import { SHORTEST_GOODS_CODE } from '../../../common/products/scannedCode'
import { isPosInBackground } from '../../foundation/performance'
import { createScannerKeys } from '../../foundation/scannerKeys'
import { createFormerValues } from '../../ui/form/formerValues'
import { CODE_FIELD } from '../../ui/form/ScannedField'
import { catalogue } from '../catalogue/catalogue'
import { showScanFault } from './feedback'
import { hasDialogTheKeys } from './openLayers'
import type { Till } from './tillStore'

const TEXT_FIELD = 'input:not([type=radio], [type=checkbox]), textarea'
/** In an amount a code would be money, and in a name it would be a new customer, who may then owe the bill. */
const CLOSED_FIELD = '.ui-input--number input, [enterkeyhint=done]'
type TextField = HTMLInputElement | HTMLTextAreaElement

const isKnown = (code: string) => catalogue.byCode(code).matches.length > 0
/** A short one may be a figure that somebody types fast, unless the shop has goods with it. */
const isOfGoods = (code: string) => code.length >= SHORTEST_GOODS_CODE || isKnown(code)

/** It finds something, and what stood in it is over. */
const isSearch = (field: Element) => field.matches('[type=search]')

/**
 * Keeps a scan out of forms, where its Enter would confirm. An empty field for text takes a code that the shop does not
 * know yet, as that of a new item, and one for codes the next voucher.
 */
export function guardForms(till: Till): () => void {
  const scanner = createScannerKeys()
  const former = createFormerValues()

  function onKeyDown(event: KeyboardEvent) {
    const { key, target, timeStamp } = event
    if (isPosInBackground() || !hasDialogTheKeys(till) || (key.length > 1 && key !== 'Enter')) return
    const field = target instanceof Element && target.matches(TEXT_FIELD) ? (target as TextField) : null
    const closed = field?.matches(CLOSED_FIELD)
    if (key !== 'Enter') {
      if (!scanner.mayGoOn(timeStamp, target)) former.forget()
      if (field) former.keep(field)
      scanner.add(key, timeStamp, target)
      return
    }
    const code = scanner.end(timeStamp)
    if (!code) return
    const codes = [code, scanner.withPauses()]
    // Letters may have come from a quick hand as a whole: then all that was typed is one text.
    const scanned = /^\d+$/.test(scanner.withoutHand()) ? scanner.withoutHand() : ''
    const isReady = field && !closed && (former.before(field, scanned) === '' || field.matches(CODE_FIELD))
    const isFree = isReady && !codes.some(isKnown)
    if (isFree || (field && isSearch(field)) || !codes.some(isOfGoods)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    former.putBack(scanned)
    showScanFault('Not scanned. Finish or close this window first.')
  }

  // Before the form hears of it.
  window.addEventListener('keydown', onKeyDown, true)
  return () => window.removeEventListener('keydown', onKeyDown, true)
}
