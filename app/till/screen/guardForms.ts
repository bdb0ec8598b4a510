import { isGoodsCode, SHORTEST_GOODS_CODE } from '../../../common/products/scannedCode'
import { isPosInBackground } from '../../foundation/performance'
import { LONGEST_SCANNER_PAUSE_MS, SLOWEST_SCANNER_GAP_MS } from '../../foundation/scannerKeys'
import {
  CODE_FIELD,
  findScan,
  findShortScan,
  NOT_SCANNED,
  stopKey,
  TYPED_FIELD,
  writeInto,
} from '../../ui/form/fieldScans'
import { catalogue } from '../catalogue/catalogue'
import { showScanFault } from './feedback'
import { hasDialogTheKeys } from './openLayers'
import type { Till } from './tillStore'

/** In an amount a code would be money, and in a name it would be a new customer, who may then owe the bill. */
const CLOSED_FIELD = '.ui-input--number input, [enterkeyhint=done]'

const isKnown = (code: string) => catalogue.byCode(code).matches.length > 0

/** No hand types the whole code of an article that the shop has, so that a scanner may be as slow as it likes. */
function findSlowScan(event: KeyboardEvent) {
  const scan = findScan(event, LONGEST_SCANNER_PAUSE_MS)
  return scan && isGoodsCode(scan.code) && isKnown(scan.code) ? scan : null
}

/** A sticker of the shop's own has one digit or more, which would be an amount. */
function findSticker(event: KeyboardEvent) {
  const scan = findShortScan(event)
  return scan && isKnown(scan.code) ? scan : null
}

/**
 * Keeps a scan out of forms, where its Enter would confirm. An empty field for text takes a code that the shop does not
 * know yet, as that of a new item, and one for codes the next voucher.
 */
export function guardForms(till: Till): () => void {
  function onKeyDown(event: KeyboardEvent) {
    if (event.key !== 'Enter' || isPosInBackground() || !hasDialogTheKeys(till)) return
    const { target } = event
    const isText = target instanceof Element && target.matches(TYPED_FIELD)
    const scan =
      findScan(event, isText ? undefined : SLOWEST_SCANNER_GAP_MS) ??
      findSlowScan(event) ??
      findSticker(event)
    if (!scan) return
    const isOfGoods = isKnown(scan.code)
    const field = isText ? (target as HTMLInputElement | HTMLTextAreaElement) : null // as its selector says
    const isReady = field && !field.matches(CLOSED_FIELD) && (scan.former === '' || field.matches(CODE_FIELD))
    // It finds something, and what stood in it is over.
    const isSearch = field?.matches('[type=search]')
    // A short one may be a figure that somebody types fast, unless the shop has goods with it.
    const isShort = !isOfGoods && scan.code.length < SHORTEST_GOODS_CODE
    if ((isReady && !isOfGoods) || isSearch || isShort) {
      if (isReady && !isShort && field.matches(CODE_FIELD)) writeInto(field, scan.burst)
      return
    }
    stopKey(event)
    scan.putBack()
    showScanFault(NOT_SCANNED)
  }

  // Before the form hears of it.
  window.addEventListener('keydown', onKeyDown, true)
  return () => window.removeEventListener('keydown', onKeyDown, true)
}
