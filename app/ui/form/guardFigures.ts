import { isGoodsCode, isScannedCode, SHORTEST_GOODS_CODE } from '../../../common/products/scannedCode'
import { LONGEST_SCANNER_PAUSE_MS, SLOWEST_SCANNER_GAP_MS } from '../../foundation/scannerKeys'
import { findScan, stopKey } from './fieldScans'

/** Keeps bar codes out of every field for a figure, where they would be money. `tell` says why nothing was entered. */
export function guardFigures(tell: () => void): () => void {
  function onKeyDown(event: KeyboardEvent) {
    const { key, target } = event
    if (!(target instanceof HTMLInputElement) || !target.matches('.ui-input--number input')) return
    if (!/^(\d|Enter)$/.test(key)) return
    // A count of notes is shorter than any code, so no pace is too slow for one there.
    const isShort = target.maxLength > 0 && target.maxLength < SHORTEST_GOODS_CODE
    const scan = findScan(event, isShort ? LONGEST_SCANNER_PAUSE_MS : SLOWEST_SCANNER_GAP_MS)
    const isDigits = scan && isGoodsCode(scan.code)
    // Of a code with letters the field has taken the digits, and which it was is known at its end.
    const isWithLetters = key === 'Enter' && scan && isScannedCode(scan.code)
    if (!isDigits && !isWithLetters) return
    stopKey(event)
    if (isDigits && (scan.code.length > SHORTEST_GOODS_CODE || key === 'Enter')) return
    scan.putBack()
    tell()
  }

  // Before the form hears of it.
  window.addEventListener('keydown', onKeyDown, true)
  return () => window.removeEventListener('keydown', onKeyDown, true)
}
