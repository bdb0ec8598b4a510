import type { KeyboardEvent } from 'react'
import { isGoodsCode } from '../../../common/products/scannedCode'
import { showToast } from '../../foundation/events'
import { createScannerKeys } from '../../foundation/scannerKeys'
import { createFormerValues, writeInto } from './formerValues'
import { CODE_FIELD } from './ScannedField'

/** Numbers and days tell a code from what they take by themselves. */
const TEXT_FIELD = 'input:not([type=radio], [type=checkbox], [type=tel], [inputmode=decimal]), textarea'

/**
 * A scanner's Enter confirms no form: the code would be the end of a name. An empty field keeps it, and one for
 * codes takes it in place of the former. What is returned must hear a key before the form does.
 */
export function createTextGuard(): (event: KeyboardEvent) => void {
  const scanner = createScannerKeys()
  const former = createFormerValues()

  return event => {
    const { key, target, timeStamp } = event
    if (!(target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement)) return
    if (!target.matches(TEXT_FIELD)) return
    const isForCode = target.matches(CODE_FIELD)
    if (key.length === 1) {
      if (!scanner.mayGoOn(timeStamp, target)) {
        former.forget()
        // Some scanners send no Enter.
        if (scanner.isScanning() && isForCode) target.select()
      }
      former.keep(target)
      return scanner.add(key, timeStamp, target)
    }
    // A quick hand, too, types names, but no digits at this pace.
    const code = (key === 'Enter' && scanner.end(timeStamp) && scanner.withoutHand()) || ''
    if (!isGoodsCode(code)) return
    event.preventDefault()
    event.stopPropagation()
    if (isForCode) return writeInto(target, code)
    if (!former.before(target, code)) return
    former.putBack(code)
    showToast('Not scanned. Finish or close this window first.', { type: 'error' })
  }
}
