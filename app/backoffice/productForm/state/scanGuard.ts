import type { KeyboardEvent } from 'react'
import { flushSync } from 'react-dom'
import { isGoodsCode, isScannedCode } from '../../../../common/products/scannedCode'
import { showToast } from '../../../foundation/events'
import { CODE_FIELD, findScan, stopKey } from '../../../ui/form/fieldScans'
import { focusEntry } from './enterOrder'
import type { ProductFormStore } from './store'

const NAMES = [
  ['[data-entry=productName]', 'productName'],
  ['[data-entry=variety]', 'variantName'],
] as const

/**
 * A scanner types into whatever has the focus. In a figure its code would be stock or money, in a category a new one, and
 * its Enter would save the product so; in a name, where each product begins, it is the barcode. What is returned must
 * hear a key before the fields do.
 */
export function createScanGuard(form: ProductFormStore): (event: KeyboardEvent) => void {
  return event => {
    const { key, target, nativeEvent } = event
    if (key !== 'Enter' || !(target instanceof Element && event.currentTarget.contains(target))) return
    const scan = findScan(nativeEvent)
    // Wherever the caret stood: a product with two codes in a row is found by neither.
    if (scan && target.matches(CODE_FIELD)) return form.setState({ barcode: scan.burst })
    if (!takeFromName(form, target, scan?.code ?? '')) {
      if (!scan || !isScannedCode(scan.code) || target.matches('textarea')) return
      scan.putBack()
      showToast('Not scanned. Choose Barcode first, then scan again.', { type: 'error' })
    }
    event.stopPropagation()
    stopKey(nativeEvent)
  }
}

/** Digits alone name no goods, however slowly a busy device passes them on. Behind a name they may be a part number. */
function takeFromName(form: ProductFormStore, field: Element, scanned: string): boolean {
  const state = form.getState()
  const [, name] = NAMES.find(([selector]) => field.matches(selector)) ?? []
  // A product that is being edited keeps its own.
  const mayTake = state.fieldSettings.barcode && !(state.isEdit && state.barcode)
  const text = name && mayTake ? state[name].trim() : ''
  const code = [isGoodsCode(text) && text, isScannedCode(scanned) && scanned].find(
    one => one && text.endsWith(one),
  )
  if (!name || !code) return false
  const rest = text.slice(0, -code.length)
  const known =
    name === 'productName' && !rest && state.known?.products.find(one => one.barcode?.trim() === code)
  // What is typed next replaces the text that stands there by then.
  flushSync(() =>
    form.setState({
      [name]: rest,
      ...(known && { productName: known.product_name ?? '', variantName: known.variant_name ?? '' }),
      enableBarcode: true,
      barcode: code,
    }),
  )
  focusEntry(form, known ? 'quantity' : name === 'productName' ? 'productName' : 'variety')
  return true
}
