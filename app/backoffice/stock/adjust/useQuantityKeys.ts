import { type Ref, type RefObject, useImperativeHandle, useState } from 'react'
import { flushSync } from 'react-dom'
import { isCodeInMemory } from '../../../data/products/productCache'
import { showToast } from '../../../foundation/events'
import { SECOND_ENTER_MS } from '../../../foundation/scannerKeys'
import { findShortScan, NOT_SCANNED, stopKey, undoIfScanned } from '../../../ui/form/fieldScans'
import { useLayerKeys } from '../../../ui/layers/useLayerKeys'
import { appendKey, dropLastKey, ONE } from './quantity'
import type { Adjustment } from './useAdjustment'

/** For a keypad beside the dialog. */
export interface StockKeypad {
  appendKey(key: string): void
  backspace(): void
  resetQuantity(): void
  submit(): void
}

const TEXT_FIELDS = 'textarea, input[type="text"]'

/** Digits are the quantity wherever the focus is, outside other fields; a held or doubled Enter books nothing. */
export function useQuantityKeys(
  content: RefObject<HTMLElement | null>,
  { values, changeQuantity }: Adjustment,
  submit: () => void,
  keypad?: Ref<StockKeypad>,
): void {
  const [openedAt] = useState(() => performance.now())

  const findField = () => content.current?.querySelector<HTMLInputElement>('[name="quantity"]')

  useImperativeHandle(keypad, () => ({
    appendKey(key) {
      // What stands marked gives way, as it does to a keyboard.
      const field = findField()
      const isMarked = field?.selectionStart !== field?.selectionEnd
      changeQuantity(quantity => appendKey(isMarked && /\d/.test(key) ? ONE : quantity, key))
    },
    backspace: () => changeQuantity(dropLastKey),
    resetQuantity: () => changeQuantity(() => ONE),
    submit,
  }))

  function hear(event: KeyboardEvent) {
    const { key, target, repeat, timeStamp } = event
    const isIn = (selector: string) => target instanceof Element && target.matches(selector)
    if (key === 'Enter') {
      // The sticker of the next article has as few digits as a quantity.
      const scan = findShortScan(event)
      if (scan && isCodeInMemory(scan.code)) {
        stopKey(event)
        scan.putBack()
        showToast(NOT_SCANNED, { type: 'error' })
        return
      }
      const isLeftOver = repeat || (!values.quantity.isTyped && timeStamp - openedAt < SECOND_ENTER_MS)
      // While the product is read the focus is on "Cancel", for which no Enter after a quantity is meant.
      if (isLeftOver || (values.quantity.isTyped && !findField())) event.preventDefault()
      else if (!isIn('button, input, textarea')) submit()
    } else if (!isIn(TEXT_FIELDS) && /^([\d.,]|Backspace)$/.test(key)) {
      event.preventDefault()
      // A closed list would jump to the bill that begins with this digit.
      event.stopPropagation()
      const { quantity: former } = values
      undoIfScanned(() => {
        flushSync(() => changeQuantity(() => former))
        findField()?.select()
      })
      changeQuantity(quantity => (key === 'Backspace' ? dropLastKey(quantity) : appendKey(quantity, key)))
      // Enter then saves, and does not press the button that had the focus.
      const field = findField()
      field?.focus()
      field?.setSelectionRange(field.value.length, field.value.length)
    }
  }
  useLayerKeys(content, hear, { isFirst: true })
}
