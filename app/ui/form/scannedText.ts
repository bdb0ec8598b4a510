import type { KeyboardEvent } from 'react'
import { isGoodsCode } from '../../../common/products/scannedCode'
import { showToast } from '../../foundation/events'
import { CODE_FIELD, findScan, writeInto } from './fieldScans'

/** Figures and days tell a code from what they take by themselves. */
const TEXT_FIELD = 'input:not([type=radio], [type=checkbox], [inputmode=decimal]), textarea'
/** With the code of the country. */
const LONGEST_PHONE_NUMBER = 12

/**
 * A scanner's Enter confirms no form: the code would be the end of a name. An empty field keeps it, and one for codes
 * takes it in place of the former. To be called before the form hears of the key.
 */
export function keepScanOut(event: KeyboardEvent): void {
  const { key, target, nativeEvent } = event
  const isText = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement
  const scan = key === 'Enter' && isText && target.matches(TEXT_FIELD) && findScan(nativeEvent)
  if (!scan || !isGoodsCode(scan.code)) return
  event.preventDefault()
  event.stopPropagation()
  if (target.matches(CODE_FIELD)) writeInto(target, scan.code)
  else if (scan.former || (target.matches('[type=tel]') && scan.code.length > LONGEST_PHONE_NUMBER)) {
    scan.putBack()
    showToast('Not scanned. Finish or close this window first.', { type: 'error' })
  }
}
