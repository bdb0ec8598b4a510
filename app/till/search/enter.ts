import { plainText } from '../../../common/text/cleanText'
import type { Product } from '../../data/products/product'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { areRecordsComing } from '../../sync/service/arrival'
import { NOT_SCANNED } from '../../ui/form/fieldScans'
import { runPosSessionGate } from '../access/runGate'
import { openBillByCode } from '../bills/openBills'
import { discountBill } from '../cart/discounts'
import { type LookUp, readEnteredText } from '../cart/enteredText'
import { addToCart } from '../cart/operations'
import { catalogue, type ExactMatches } from '../catalogue/catalogue'
import { enterCustomer } from '../customer/selectCustomer'
import { mayAddItems, newItemFrom } from '../entry/newItemStart'
import { leftBillIsBack } from '../payment/openDraft'
import { startPayment } from '../payment/shortcuts'
import { runningRecheck, tellRecheckMiss } from '../recheck/checking'
import { checkFocusedLine } from '../recheck/recheckKeys'
import { describeScanError } from '../register/describeRegisterError'
import { showScanFault, showTillFault, showTillToast } from '../screen/feedback'
import { clearSearch, closeLayer, openLayer } from '../screen/openLayers'
import { followBill, setSearchText, type Till } from '../screen/tillStore'
import { isAddingStock, openStockByCode, openStockOf } from '../stock/addStock'
import { applyTokenByCode } from '../tokens/applyToken'
import { isAskingAboutVoucher } from '../vouchers/ask'
import { handleGiftVoucherScan } from '../vouchers/scanVoucher'
import { clockEmployeeFromPos, enterEmployee } from './clockEmployee'
import { recordSearchHistory } from './searchHistory'

export const NO_PRODUCTS_YET = 'The products are not on this device yet. Connect it to the internet once.'
const NOT_FOUND_MS = 6000

/** The Enter key, on the keypad or the keyboard: confirms the figure being entered, or does what the text says. */
export function handleKeyboardEnter(till: Till): void {
  const { keypadTarget, searchText } = till.getState().entry
  if (keypadTarget) keypadTarget.submit?.()
  else enterText(till, searchText)
}

/** A code that a scanner typed. `whole` is all that stands in the bar: the scanner may have paused within the code. */
export function handleBarcodeScan(till: Till, code: string, whole?: string): void {
  enterText(till, code, true, undefined, whole)
}

/** A code that a camera has read. It stands nowhere on the screen, so a miss names it. */
export function lookupScannedCode(till: Till, code: string): void {
  enterText(till, code, true, `No product found: ${code}`)
}

function enterText(till: Till, typed: string, isScanned = false, miss = 'Item not found', whole = ''): void {
  const { bill, entry, layers } = till.getState()
  // These wait for an answer about the item before, also while they are not drawn yet.
  if (
    layers.some(({ name }) => name === 'sharedCode' || name === 'stockAdjustment') ||
    isAskingAboutVoucher(till)
  ) {
    if (isScanned) showScanFault(NOT_SCANNED)
    return
  }
  const hasResults = layers.some(({ name }) => name === 'searchResults')
  const meaning = readEnteredText(typed, {
    hasLines: bill.lines.length > 0,
    hasCustomer: bill.customer !== null,
    isScanned,
    hasFocusedResult: hasResults && entry.resultFocus >= 0,
  })
  if (typed.trim()) closeLayer(till, 'saleComplete')
  if (!isScanned) recordSearchHistory(till.scope, typed)
  if (
    !isScanned &&
    meaning.kind === 'code' &&
    meaning.lookUps[0] === 'product' &&
    takeFound(till, meaning.code)
  )
    return

  if (isAddingStock(till.getState()) && typed.trim() && !/^(focusedResult|employee)/.test(meaning.kind)) {
    clearSearch(till)
    void openStockByCode(till, typed.trim())
    return
  }

  switch (meaning.kind) {
    case 'nothing':
      return
    case 'pay':
      if (!checkFocusedLine(till)) pay(till)
      break
    case 'accountPayment':
      showTillToast('Tap a payment method below to record payment')
      break
    case 'billDiscount':
      void discountBill(till, meaning.discount).then(isApplied => isApplied && clearSearch(till, typed))
      break
    case 'focusedResult':
      takeResult(till, entry.resultFocus)
      break
    case 'employeeCard':
      void clockEmployeeFromPos(till, meaning.code)
      break
    case 'employee':
      void enterEmployee(till, typed, isScanned)
      break
    case 'code':
      // His list stays open until he is found: something may be waiting for him.
      if (meaning.lookUps.includes('customer') && catalogue.byCode(meaning.code).matches.length === 0) {
        void enterCustomer(till, typed)
        break
      }
      // The next code may be on its way: the bar is free from now on.
      clearSearch(till)
      void lookUpCode(till, meaning.code, meaning.lookUps, { isScanned, miss, whole })
  }
}

/**
 * What was typed is no whole code, but stands on cards: the only one is taken, of several the one with just this name is
 * marked, or else the first.
 */
function takeFound(till: Till, text: string): boolean {
  const results = catalogue.search(text)
  const [product, another] = results
  if (!product || catalogue.byCode(text).matches.length > 0) return false
  // A mere figure may be money, or half a code. It sells nothing until Enter confirms the card.
  if (another || !/\p{L}/u.test(text)) {
    const named = results.findIndex(({ product_name }) => plainText(product_name) === plainText(text))
    till.setState(({ entry }) => ({ entry: { ...entry, results, resultFocus: Math.max(0, named) } }))
    openLayer(till, 'searchResults')
  } else {
    clearSearch(till)
    takeProduct(till, product)
  }
  return true
}

function pay(till: Till): void {
  if (till.getState().register.isOpen === false) {
    showTillFault('Please open or select a register before billing.')
    void runPosSessionGate(till, 'noSession')
  } else startPayment(till)
}

/** Sells the product of a card, or begins a new item with the typed name on the card after the last. */
export function takeResult(till: Till, position: number): void {
  const { results, searchText } = till.getState().entry
  const product = results[position]
  clearSearch(till)
  if (product) takeProduct(till, product)
  else openLayer(till, 'newItem', newItemFrom(searchText.trim()))
}

/** A product was chosen: it is sold, unless stock is being added. */
export function takeProduct(till: Till, product: Product): void {
  if (isAddingStock(till.getState())) void openStockOf(till, product)
  else addToCart(till, product)
}

/** Where codes are looked for. Each says whether the code was its own, or why it cannot tell. Customers have a list. */
const PLACES: { [Place in LookUp]?: (till: Till, code: string) => Promise<boolean | { fault: string }> } = {
  bill: openBillByCode,
  voucher: handleGiftVoucherScan,
  product: sellByCode,
  exchangeTokenId: applyTokenByCode,
  exchangeTokenNumber: applyTokenByCode,
}

async function lookUpCode(
  till: Till,
  code: string,
  places: readonly LookUp[],
  { isScanned, miss, whole }: { isScanned: boolean; miss: string; whole: string },
): Promise<void> {
  let fault = ''
  try {
    for (const place of places) {
      const found = await PLACES[place]?.(till, code)
      if (found === true) return
      if (found) fault = found.fault
    }
    // Until the products are in memory, only the database tells a code from its second half.
    if (whole && whole !== code && (await sellByCode(till, whole))) return
  } catch (error) {
    logCaughtError('Error handling barcode scan', error, { level: 'error' })
    showScanFault(describeScanError(error), 5000)
    return
  }
  if (fault) showScanFault(fault, 5000)
  else if (await areRecordsComing('goods'))
    showScanFault(
      navigator.onLine
        ? 'The products are still on their way to this device. Scan it again in a moment.'
        : NO_PRODUCTS_YET,
      5000,
    )
  else if (!catalogue.isRead())
    showScanFault('The products are still being read. Try again in a moment.', 5000)
  else if (runningRecheck(till.getState())) tellRecheckMiss(till)
  else showScanFault(miss, NOT_FOUND_MS, mayAddItems(till.getState()) ? { barcode: code, isScanned } : {})
}

async function sellByCode(till: Till, code: string): Promise<boolean> {
  const opening = leftBillIsBack(till)
  if (opening) await opening
  // What is in memory is sold before the next event.
  const known = catalogue.byCode(code)
  const isSameBill = followBill(till)
  const found = known.matches.length > 0 ? known : await catalogue.resolveExactProductMatches(code)
  const [product, ...others] = found.matches
  if (!product) return false
  if (!isSameBill()) {
    showScanFault(`The bill was finished before ${code} was found. Scan it again.`)
  } else if (others.length > 0) openDuplicateBarcodePicker(till, code, found)
  else addToCart(till, product, { keepSearch: true })
  return true
}

function openDuplicateBarcodePicker(till: Till, code: string, found: ExactMatches): void {
  openLayer(till, 'sharedCode', { ...found, code, openedAt: performance.now() })
  // With a beep: who scans looks at the goods, not at the screen.
  showScanFault(`Multiple items match "${code}" — press Enter again`)
}

/** A text searched for before: sells the product whose code it is, or searches for it again. */
export function pickFromHistory(till: Till, text: string): void {
  recordSearchHistory(till.scope, text)
  closeLayer(till, 'searchHistory')
  const found = catalogue.byCode(text)
  const [product, ...others] = found.matches
  if (product && others.length === 0) takeProduct(till, product)
  else if (product && !isAddingStock(till.getState())) openDuplicateBarcodePicker(till, text, found)
  else setSearchText(till, text)
}
