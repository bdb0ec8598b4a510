import type { KeyboardEvent } from 'react'
import { SHORTEST_GOODS_CODE } from '../../../../common/products/scannedCode'
import { showToast } from '../../../foundation/events'
import { createScannerKeys } from '../../../foundation/scannerKeys'
import type { ProductFormStore } from './store'
import { EMPTY_VALUES, NO_MARKS } from './values'

const TYPED = Object.keys({ ...EMPTY_VALUES, ...NO_MARKS })
const TEXT_FIELD = 'input:not([type=checkbox]), textarea'

/**
 * A scanner types into whatever has the focus. In a figure its code would be stock or money, and its Enter would save
 * the product so. What is returned must hear a key before the fields do.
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
    const isForText = target.matches(TEXT_FIELD) && !target.closest('.ui-input--number')
    if (!code || code.length < SHORTEST_GOODS_CODE || isForText) return
    event.preventDefault()
    event.stopPropagation()
    form.setState(Object.fromEntries(TYPED.map(name => [name, Reflect.get(before, name)])))
    showToast('Not scanned. Choose Barcode first, then scan again.', { type: 'error' })
  }
}
