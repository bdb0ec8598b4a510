import type { KeyboardEvent } from 'react'
import { flushSync } from 'react-dom'
import { SHORTEST_GOODS_CODE } from '../../../../common/products/scannedCode'
import { showToast } from '../../../foundation/events'
import { createScannerKeys } from '../../../foundation/scannerKeys'
import { focusEntry } from './enterOrder'
import type { ProductFormStore } from './store'
import { EMPTY_VALUES, NO_MARKS } from './values'

const TYPED = Object.keys({ ...EMPTY_VALUES, ...NO_MARKS })
const TEXT_FIELD = 'input:not([type=checkbox]), textarea'
const NAMES = '[data-entry=productName], [data-entry=variety]'

/**
 * A scanner types into whatever has the focus. In a figure its code would be stock or money, and its Enter would save
 * the product so; in a name, where each product begins, it is the barcode. What is returned must hear a key before the
 * fields do.
 */
export function createScanGuard(form: ProductFormStore): (event: KeyboardEvent) => void {
  const scanner = createScannerKeys()
  let before = form.getState()

  return event => {
    const { key, target, timeStamp } = event
    if (!(target instanceof Element && event.currentTarget.contains(target))) return
    if (key.length === 1) {
      if (!scanner.mayGoOn(timeStamp, target)) before = form.getState()
      return scanner.add(key, timeStamp, target)
    }
    const code = key === 'Enter' && scanner.end(timeStamp) && scanner.withPauses()
    if (!code || code.length < SHORTEST_GOODS_CODE) return
    // A quick hand, too, types names, but none of digits alone.
    const isForName = target.matches(NAMES) && /^\d+$/.test(code) && form.getState().fieldSettings.barcode
    if (!isForName && target.matches(TEXT_FIELD) && !target.closest('.ui-input--number')) return
    event.preventDefault()
    event.stopPropagation()
    form.setState(Object.fromEntries(TYPED.map(name => [name, Reflect.get(before, name)])))
    if (isForName && !(before.enableBarcode && before.barcode)) return takeBarcode(form, code, target)
    showToast('Not scanned. Choose Barcode first, then scan again.', { type: 'error' })
  }
}

function takeBarcode(form: ProductFormStore, barcode: string, field: Element): void {
  const isItemName = field.matches('[data-entry=productName]')
  const known = isItemName && form.getState().known?.products.find(one => one.barcode?.trim() === barcode)
  const names = known && { productName: known.product_name ?? '', variantName: known.variant_name ?? '' }
  // What is typed next replaces the text that stands there by then.
  flushSync(() => form.setState({ enableBarcode: true, barcode, ...names }))
  focusEntry(form, known ? 'quantity' : isItemName ? 'productName' : 'variety')
}
