import type { KeyboardEvent } from 'react'
import { flushSync } from 'react-dom'
import { isGoodsCode, SHORTEST_GOODS_CODE } from '../../../../common/products/scannedCode'
import { showToast } from '../../../foundation/events'
import { createScannerKeys } from '../../../foundation/scannerKeys'
import { focusEntry } from './enterOrder'
import type { ProductFormStore } from './store'
import { EMPTY_VALUES, NO_MARKS } from './values'

const TYPED = Object.keys({ ...EMPTY_VALUES, ...NO_MARKS })
const TEXT_FIELD = 'input:not([type=checkbox]), textarea'
const NAMES = [
  ['[data-entry=productName]', 'productName'],
  ['[data-entry=variety]', 'variantName'],
] as const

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
    const isForBarcode = target instanceof HTMLInputElement && target.matches('[data-entry=barcode]')
    if (key.length === 1) {
      if (!scanner.mayGoOn(timeStamp, target)) {
        before = form.getState()
        // Some scanners send no Enter.
        if (scanner.isScanning() && isForBarcode) target.select()
      }
      return scanner.add(key, timeStamp, target)
    }
    if (key !== 'Enter') return
    const code = scanner.end(timeStamp) ? scanner.withPauses() : ''
    // Wherever the caret stood: a product with two codes in a row is found by neither.
    if (code && isForBarcode) return form.setState({ barcode: code })
    if (!takeFromName(form, target, code)) {
      const isForText = target.matches(TEXT_FIELD) && !target.closest('.ui-input--number')
      if (code.length < SHORTEST_GOODS_CODE || isForText) return
      form.setState(Object.fromEntries(TYPED.map(name => [name, Reflect.get(before, name)])))
      showToast('Not scanned. Choose Barcode first, then scan again.', { type: 'error' })
    }
    event.preventDefault()
    event.stopPropagation()
  }
}

/** Digits alone name no goods, however slowly a busy device passes them on. Behind a name they may be a part number. */
function takeFromName(form: ProductFormStore, field: Element, scanned: string): boolean {
  const state = form.getState()
  const [, name] = NAMES.find(([selector]) => field.matches(selector)) ?? []
  // A product that is being edited keeps its own.
  const mayTake = state.fieldSettings.barcode && !(state.isEdit && state.barcode)
  const text = name && mayTake ? state[name].trim() : ''
  const code = [text, scanned].find(one => isGoodsCode(one) && text.endsWith(one))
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
