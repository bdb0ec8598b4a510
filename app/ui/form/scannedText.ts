import type { KeyboardEvent as ReactKeyboardEvent } from 'react'
import { isScannedCode } from '../../../common/products/scannedCode'
import { showToast } from '../../foundation/events'
import { CODE_FIELD, findScan, NOT_SCANNED, type Scan, stopKey, TYPED_FIELD, writeInto } from './fieldScans'

/** `guardFigures` tells a code from a figure before its end. */
const OWN_GUARD = '.ui-input--number input'
/** Searches and choices look for the code; only what is written by hand has suggestions alone. */
const WRITTEN_FIELD =
  ':not([type=search], [type=password], [role=combobox]), [role=combobox][aria-autocomplete=none], button'
/** Empty, they keep a code: it may be the one that belongs there. */
const OPEN_FIELD = `textarea, [data-first-code], :not(${WRITTEN_FIELD})`
/** Typed at once it is still one: no bars stand for so many digits. */
const PHONE_NUMBER = /^\d{9,11}$/

function findCode(event: KeyboardEvent): Scan | null {
  const { key, target } = event
  if (key !== 'Enter' || !(target instanceof Element) || target.matches(OWN_GUARD)) return null
  const scan = findScan(event)
  if (scan && target.matches('[type=tel]') && PHONE_NUMBER.test(scan.code)) return null
  // Elsewhere a short one may be a word that somebody types fast.
  return scan && (isScannedCode(scan.code) || target.matches(CODE_FIELD)) ? scan : null
}

type TextField = HTMLInputElement | HTMLTextAreaElement

/** A field for codes takes it in place of the former. */
function place(scan: Scan, field: TextField): void {
  if (field.matches(CODE_FIELD)) writeInto(field, scan.burst)
  else if (scan.former || !field.matches(OPEN_FIELD)) {
    scan.putBack()
    showToast(NOT_SCANNED, { type: 'error' })
  }
}

/**
 * A scanner's Enter confirms no dialog: the code would be the end of a name. To be called before the form hears of the
 * key.
 */
export function keepScanOut(event: ReactKeyboardEvent): void {
  const scan = findCode(event.nativeEvent)
  if (!scan) return
  event.stopPropagation()
  stopKey(event.nativeEvent)
  place(scan, event.target as TextField) // `findCode` has looked at it
}

/** Nor any other form, and on a page a code stands behind no text. */
export function guardTexts(): () => void {
  function onKeyDown(event: KeyboardEvent) {
    const scan = findCode(event)
    const field = event.target as TextField // as above
    if (!scan || !field.matches(WRITTEN_FIELD) || field.closest('[data-takes-scans]')) return
    // There Enter would press a button, too.
    const form = field.matches(TYPED_FIELD) ? 'form' : 'form, [data-management-dialog]'
    if (!scan.former && !field.closest(form)) return
    stopKey(event)
    place(scan, field)
  }

  // After the till, which listens to the window, and before any form.
  document.addEventListener('keydown', onKeyDown, true)
  return () => document.removeEventListener('keydown', onKeyDown, true)
}
