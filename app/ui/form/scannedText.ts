import type { KeyboardEvent as ReactKeyboardEvent } from 'react'
import { isGoodsCode } from '../../../common/products/scannedCode'
import { showToast } from '../../foundation/events'
import { CODE_FIELD, findScan, type Scan, writeInto } from './fieldScans'

/** Figures and days tell a code from what they take by themselves. */
const TEXT_FIELD = 'input:not([type=radio], [type=checkbox], [inputmode=decimal]), textarea'
/** Searches and choices look for the code. */
const WRITTEN_FIELD = ':not([type=search], [type=password], [role=combobox])'
/** With the code of the country. */
const LONGEST_PHONE_NUMBER = 12

function findGoodsScan(event: KeyboardEvent): Scan | null {
  const { key, target } = event
  const isText = key === 'Enter' && target instanceof Element && target.matches(TEXT_FIELD)
  const scan = isText ? findScan(event) : null
  return scan && isGoodsCode(scan.code) ? scan : null
}

function refuse(scan: Scan): void {
  scan.putBack()
  showToast('Not scanned. Finish or close this window first.', { type: 'error' })
}

/**
 * A scanner's Enter confirms no dialog: the code would be the end of a name. An empty field keeps it, and one for codes
 * takes it in place of the former. To be called before the form hears of the key.
 */
export function keepScanOut(event: ReactKeyboardEvent): void {
  const scan = findGoodsScan(event.nativeEvent)
  if (!scan) return
  event.preventDefault()
  event.stopPropagation()
  const field = event.target as HTMLInputElement | HTMLTextAreaElement // `findGoodsScan` has looked at it
  if (field.matches(CODE_FIELD)) writeInto(field, scan.code)
  else if (scan.former || (field.matches('[type=tel]') && scan.code.length > LONGEST_PHONE_NUMBER))
    refuse(scan)
}

/** Keeps codes out of what is written anywhere else in the application, on pages and in forms of their own. */
export function guardTexts(): () => void {
  function onKeyDown(event: KeyboardEvent) {
    const scan = findGoodsScan(event)
    const field = event.target as Element // as above
    if (!scan?.former || !field.matches(WRITTEN_FIELD) || field.closest('[data-takes-scans]')) return
    event.preventDefault()
    event.stopPropagation()
    if (field.matches(CODE_FIELD)) writeInto(field as HTMLInputElement, scan.code)
    else refuse(scan)
  }

  // After the till, which listens to the window, and before any form.
  document.addEventListener('keydown', onKeyDown, true)
  return () => document.removeEventListener('keydown', onKeyDown, true)
}
