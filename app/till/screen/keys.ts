import { isGoodsCode, SHORTEST_GOODS_CODE } from '../../../common/products/scannedCode'
import { isEmployeeQrCode } from '../../../common/staff/cardCodes'
import { isPosInBackground } from '../../foundation/performance'
import {
  createScannerKeys,
  SCANNER_GAP_MS,
  SECOND_ENTER_MS,
  SLOWEST_SCANNER_GAP_MS,
} from '../../foundation/scannerKeys'
import { markUiActivity } from '../../storage/database/busy'
import { handleKeyboardBackspace } from '../cart/typing'
import { catalogue } from '../catalogue/catalogue'
import { functionKeys, hasFunctionKeys } from '../keypad/functionKeys'
import { handleBarcodeScan, handleKeyboardEnter } from '../search/enter'
import { setAddingStock } from '../stock/addStock'
import { createCommandKeys } from './commandKeys'
import { hideOutOfStockBanner, showMissedArticle } from './feedback'
import { moveFocus } from './moveFocus'
import { isOutOfStockBannerVisible } from './Notices'
import { clearSearch, closeLayer, hasDialogTheKeys } from './openLayers'
import { setSearchText, type Till } from './tillStore'

const BLOCKED_AFTER_SALE_MS = 2000
/** Longer than a hand needs from key to key, and shorter than somebody waits who sees nothing of what he typed. */
const GOES_ON_MS = 1000
const SHIFTS = /^(Shift|CapsLock|AltGraph)$/

export const SEARCH_FIELD_ID = 'till-search'
const isSearchField = (target: EventTarget | null): target is HTMLInputElement =>
  target instanceof HTMLInputElement && target.id === SEARCH_FIELD_ID
const isOtherField = (target: EventTarget | null) =>
  target instanceof HTMLElement &&
  !isSearchField(target) &&
  (target.isContentEditable || target.matches('input, textarea, select'))
/** Buttons leave the focus alone when pressed: one has it only when the Tab key led there. */
const isButton = (target: EventTarget | null) =>
  target instanceof Element && target.closest('button, a') !== null

const hasBeginning = (code: string) => /^(#|GV-|EXCH-|https?:)/i.test(code)
/** A scanner has written all of it. Otherwise the beginning stands in the bar: the scanner paused. */
const isWhole = (scanned: string, typed: string) =>
  hasBeginning(scanned) || (scanned.length >= SHORTEST_GOODS_CODE && !hasBeginning(typed))

/** Those under bars; other rows of digits may have been typed. */
const BAR_LENGTHS = [8, 12, 13]
const isBarCode = (text: string) => isGoodsCode(text) && BAR_LENGTHS.includes(text.length)

const isKnown = (code: string) => isEmployeeQrCode(code) || catalogue.byCode(code).matches.length > 0

const isCode = (text: string) => hasBeginning(text) || isKnown(text)

/** Who looks up before he presses Enter would go on with an empty bar. "@" and "&" begin a person. */
const isWord = (text: string) => /\p{L}{2}|^[@&]./u.test(text)

/** No hand types a whole code right after something else. */
const isSlowCode = (burst: string, typed: string) =>
  !isKnown(typed) &&
  (isGoodsCode(burst) ? isKnown(burst) || (isBarCode(burst) && !isBarCode(typed)) : hasBeginning(burst))

/** A hand may leave over a part of an amount, which may also be the code of a sticker. */
const isNeverLeftOver = (burst: string) =>
  isGoodsCode(burst) || hasBeginning(burst) || (/\D/.test(burst) && isKnown(burst))

/** All keys of the till, wherever the focus is: scanners type like a keyboard, and no field has to be pressed first. */
export function listenToKeys(till: Till): () => void {
  const scanner = createScannerKeys()
  const commands = createCommandKeys(till)
  const typing = collectTyping(till)
  let enteredAt = Number.NEGATIVE_INFINITY
  let blockedUntil = 0
  let dropped = ''
  let droppedAt = Number.NEGATIVE_INFINITY
  /** When a field or a window took its last character, which may have been the first part of a code. */
  let takenAt = Number.NEGATIVE_INFINITY
  /** Codes that came too soon after the last payment. */
  const missed = new Set<string>()

  /** True when the till writes the character itself. In the middle of a text the field knows better where it goes. */
  function takeCharacter({ key, code, repeat, target, timeStamp }: KeyboardEvent): boolean {
    // A held "+" or "." is one key, and holding it may have a meaning of its own.
    if (repeat && !/[\p{L}\p{N}]/u.test(key)) return true
    scanner.add(key, timeStamp)
    markUiActivity()
    const isWithin =
      isSearchField(target) && !typing.isWaiting() && target.selectionStart !== target.value.length
    if (!isWithin) typing.add(key, scanner.isScanning())
    // After the character is written, since it acts on what stands in the bar.
    commands.typed(key, code)
    return !isWithin
  }

  function sellScan(code: string, typed: string): void {
    // A scanner that sends no Enter has left an article there.
    const former = typed.endsWith(code) ? typed.slice(0, -code.length) : ''
    if (former !== code && isGoodsCode(former) && isKnown(former)) handleBarcodeScan(till, former, typed)
    handleBarcodeScan(till, code, typed)
  }

  /**
   * What a scanner has sent before this Enter, also in parts; null for what a hand has typed. `inBar` is all that stands
   * there; what comes right after a payment is not written into it.
   */
  function readScan(at: number, inBar?: string): string | null {
    const scanned = scanner.end(at)
    const burst = scanner.withPauses()
    const typed = inBar ?? burst
    if (scanned) {
      // What a hand had left in the bar is no part of the code; what a scanner sent before it paused is.
      const isPart = hasBeginning(burst) && !isGoodsCode(scanned)
      const standsAlone = [isBarCode, hasBeginning].some(is => is(scanned) && !is(burst))
      const unknown = standsAlone ? scanned : burst
      const code = isPart ? burst : ([typed, scanned].find(isKnown) ?? unknown)
      return isKnown(code) || isWhole(code, typed) ? code : typed
    }
    // Also a code of the shop's own stickers, which begin at one digit: what stands before it in the bar is no part of it.
    const sticker = scanner.cameAtOnce() && [burst, typed].find(isKnown)
    if (sticker) return sticker
    // Else the scanner is slow, and told by what it sends.
    const isSlow = inBar === undefined ? isNeverLeftOver(burst) : typed !== burst && isSlowCode(burst, typed)
    return isSlow ? burst : null
  }

  /** False when Enter is meant for the button that has the focus. */
  function takeEnter({ target, timeStamp, repeat }: KeyboardEvent): boolean {
    // Still down from the form that it has just sent off: it must not begin a payment.
    if (repeat) return true
    const typed = till.getState().entry.searchText.trim()
    const code = readScan(timeStamp, typed)
    const isSecond = timeStamp - enteredAt <= SECOND_ENTER_MS
    if (scanner.withPauses()) enteredAt = timeStamp
    if (code === null && !typed) {
      if (isSecond) return true
      if (isButton(target)) return false
    }
    if (code !== null) sellScan(code, typed)
    else handleKeyboardEnter(till)
    return true
  }

  function takeEscape(): true {
    const newest = till.getState().layers.at(-1)?.name
    if (isOutOfStockBannerVisible()) hideOutOfStockBanner()
    else if (newest === 'saleComplete' || newest === 'searchHistory') closeLayer(till, newest)
    else if (till.getState().isAddingStock && !till.getState().entry.searchText) setAddingStock(till, false)
    else clearSearch(till)
    return true
  }

  /** What a function key does at the till; nothing for those that the browser keeps. */
  function actionOf(key: string): (() => void) | undefined {
    if (!/^F\d+$/.test(key) || !hasFunctionKeys()) return
    return functionKeys(till)[Number(key.slice(1)) - 1]?.run
  }

  function takeFunctionKey({ key, repeat }: KeyboardEvent): boolean {
    const run = actionOf(key)
    // Held, it would print a receipt for every repetition.
    if (!repeat) run?.()
    return run !== undefined
  }

  /**
   * True while keys are left over from the payment. A scan among them is the next customer's. What a hand has begun then
   * belongs to them up to its end: the last digits alone would sell another article.
   */
  function isLeftOver({ key, timeStamp }: KeyboardEvent): boolean {
    if (key.length > 1 && key !== 'Enter') {
      if (!SHIFTS.test(key)) dropped = ''
      return false
    }
    const isEntered = key === 'Enter' && isWord(dropped)
    const goesOn = dropped !== '' && (isEntered || timeStamp - droppedAt < GOES_ON_MS)
    if (timeStamp >= blockedUntil && !goesOn) return false
    droppedAt = timeStamp
    if (key !== 'Enter') {
      scanner.add(key, timeStamp)
      // "+" and "." end what was typed before them, "#" begins the number of a bill.
      dropped = /[\p{L}\p{N}#@&]/u.test(key) ? dropped + key : ''
      return true
    }
    const known = readScan(timeStamp)
    const burst = scanner.withPauses()
    // A hand needs longer for two keys, and a single one may be a part of an amount.
    const code = known ?? (scanner.cameAtOnce() && burst.length > 1 ? burst : null)
    const typed = [dropped, burst].find(isCode) ?? dropped
    dropped = ''
    if (code !== null) {
      handleBarcodeScan(till, code)
      enteredAt = timeStamp
      beginBill()
    } else if (isCode(typed) || isWord(typed)) {
      missed.add(typed)
      const goods = missed.size > 1 ? 'them' : 'it'
      const codes = [...missed].join(' and ')
      // Whoever looks at the goods would take them for sold.
      showMissedArticle(`${codes} came right after the payment. Please enter ${goods} again.`)
    }
    return true
  }

  /** What a closing window has left of a scan would sell another article. */
  function isRestOfScan({ key, timeStamp }: KeyboardEvent): boolean {
    if (timeStamp - takenAt > SLOWEST_SCANNER_GAP_MS || (key.length > 1 && key !== 'Enter')) return false
    takenAt = key === 'Enter' ? Number.NEGATIVE_INFINITY : timeStamp
    if (key === 'Enter') showMissedArticle('This code came while a window closed. Please scan it again.')
    return true
  }

  /** Whether the till has used the key, so that the browser must not. */
  function take(event: KeyboardEvent): boolean {
    const { key, target, shiftKey } = event
    if (isRestOfScan(event)) return true
    if (isLeftOver(event)) return true
    if (key === ' ' && isButton(target)) return false
    if (key.length === 1) return takeCharacter(event)
    if (SHIFTS.test(key)) return false

    if (key !== 'Backspace' && key !== 'Escape') commands.finish()
    commands.cancel()
    typing.write()
    if (key === 'Escape') return takeEscape()
    if (key === 'Enter') return takeEnter(event)
    if (/^F\d+$/.test(key)) return takeFunctionKey(event)
    if (key === 'Tab') return !shiftKey && focusNotice()
    if (key.startsWith('Arrow')) return moveFocus(till, key)
    if (key !== 'Backspace' || isSearchField(target)) return false
    handleKeyboardBackspace(till)
    return true
  }

  function onKeyDown(event: KeyboardEvent) {
    const isShortcut = (event.ctrlKey || event.altKey || event.metaKey) && !event.getModifierState('AltGraph')
    if (event.isComposing || event.defaultPrevented || isShortcut || isPosInBackground()) return
    // A scanner sends nothing between its two.
    if (event.key !== 'Enter') enteredAt = Number.NEGATIVE_INFINITY
    if (hasDialogTheKeys(till) || isOtherField(event.target)) {
      // No code has a blank, which presses a button.
      takenAt = /^\S$/.test(event.key) ? event.timeStamp : Number.NEGATIVE_INFINITY
      // Its second Enter may come when the first has closed the dialog.
      if (event.key === 'Enter') enteredAt = event.timeStamp
      // The browser would load the page anew under a half-counted drawer, or take the next scan into a field of its own.
      if (actionOf(event.key)) event.preventDefault()
      return
    }
    if (take(event)) event.preventDefault()
  }

  /** The keyboard on a touch screen names no keys; what it types arrives here. */
  function onInput(event: Event) {
    if (isSearchField(event.target) && event instanceof InputEvent && event.data?.length === 1)
      commands.typed(event.data, null)
  }

  /** With its first article, however that came, the next bill begins: nothing is left over any more. */
  function beginBill(): void {
    blockedUntil = 0
    dropped = ''
  }

  const stopFollowing = till.subscribe(({ layers, bill, entry, isPaying }, former) => {
    // Keys that are left over are never written there, those of the keypad on the screen are.
    const isEntering = !isPaying && entry.searchText !== '' && former.entry.searchText === ''
    if (isEntering || (bill.lines.length > 0 && former.bill.lines.length === 0)) beginBill()
    const isOpen = (all: typeof layers) => all.some(({ name }) => name === 'saleComplete')
    if (!isOpen(layers) || isOpen(former.layers)) return
    const now = performance.now()
    blockedUntil = now + BLOCKED_AFTER_SALE_MS
    missed.clear()
    // The key that has paid is no part of the next code.
    scanner.end(now)
  })
  const onKeyUp = ({ code }: KeyboardEvent) => commands.released(code)
  window.addEventListener('keydown', onKeyDown)
  window.addEventListener('keyup', onKeyUp, true)
  window.addEventListener('pointerdown', commands.finish, true)
  window.addEventListener('input', onInput)
  return () => {
    commands.cancel()
    stopFollowing()
    window.removeEventListener('keydown', onKeyDown)
    window.removeEventListener('keyup', onKeyUp, true)
    window.removeEventListener('pointerdown', commands.finish, true)
    window.removeEventListener('input', onInput)
  }
}

/** Most scanners have sent their next key by then, and no eye notices the wait. */
const NEXT_KEY_MS = 16

/**
 * Writes typed characters into the search bar once they pause. Mostly a scanner's Enter takes the code before that:
 * drawing its first digits would hold up the line that it sells.
 */
function collectTyping(till: Till) {
  let waiting = ''
  let pause: ReturnType<typeof setTimeout> | undefined

  function write() {
    clearTimeout(pause)
    if (waiting) setSearchText(till, till.getState().entry.searchText + waiting)
    waiting = ''
  }

  return {
    write,
    isWaiting: () => waiting !== '',
    add(key: string, isScanned: boolean) {
      waiting += key
      clearTimeout(pause)
      pause = setTimeout(write, isScanned ? SCANNER_GAP_MS : NEXT_KEY_MS)
    },
  }
}

/** What a notice offers is one Tab away, for as long as it stands there. */
function focusNotice(): boolean {
  const offered = document.querySelector<HTMLElement>('[data-notice-action]')
  if (!offered || offered === document.activeElement) return false
  offered.focus()
  return true
}
