import { isPosInBackground } from '../../foundation/performance'
import { markUiActivity } from '../../storage/busy'
import { isLayerOpen } from '../../ui/layers'
import { runCommand } from '../cart/commands'
import { handleKeyboardBackspace } from '../cart/typing'
import { functionKeys, hasFunctionKeys } from '../keypad/functionKeys'
import { pressPaymentShortcut, releasePaymentShortcut } from '../payment/shortcuts'
import { handleBarcodeScan, handleKeyboardEnter } from '../search/enter'
import { hideOutOfStockBanner, playErrorBeep } from './feedback'
import { moveFocus } from './moveFocus'
import { isOutOfStockBannerVisible } from './Notices'
import { clearSearch, closeLayer } from './openLayers'
import { createScannerKeys, SCANNER_GAP_MS } from './scannerKeys'
import { setSearchText, type Till } from './tillStore'

const BLOCKED_AFTER_SALE_MS = 2000
/** Some scanners send Enter twice; the second one must not begin a payment. */
const SECOND_ENTER_MS = 200

export const SEARCH_FIELD_ID = 'till-search'
const isSearchField = (target: EventTarget | null) =>
  target instanceof Element && target.id === SEARCH_FIELD_ID
const isOtherField = (target: EventTarget | null) =>
  target instanceof HTMLElement &&
  !isSearchField(target) &&
  (target.isContentEditable || target.matches('input, textarea, select'))

/** The finished sale lies over the till without keeping its keys: the next customer's goods come through it. */
function hasDialogTheKeys(till: Till): boolean {
  return isLayerOpen() && till.getState().layers.at(-1)?.name !== 'saleComplete'
}

/**
 * All keys of the till, wherever the focus is. Scanners type like a keyboard, so that a command or a payment key acts
 * only when no other key follows at once: within a code it is a plain character.
 */
export function listenToKeys(till: Till): () => void {
  const scanner = createScannerKeys()
  let scannedAt = Number.NEGATIVE_INFINITY
  let blockedUntil = 0
  let isDropping = false
  /** The last character, until it is known whether it stands alone. */
  let last: { key: string; code: string | null; isReleased: boolean } | null = null
  let timer: ReturnType<typeof setTimeout> | undefined
  /** The physical key that is paying, until it comes up. */
  let paying: { key: string; code: string } | null = null

  function awaitSilence(key: string, code: string | null) {
    clearTimeout(timer)
    last = { key, code, isReleased: false }
    timer = setTimeout(actOnLast, SCANNER_GAP_MS)
  }

  /** What was typed is whole for now: does its last character say to do something? */
  function actOnLast() {
    const { searchText } = till.getState().entry
    const typed = last
    last = null
    if (!typed || !searchText.endsWith(typed.key)) return
    const before = searchText.slice(0, -1)
    const sign = { '=': '+', _: '-' }[typed.key] ?? typed.key
    const isStep = !before.trim() && /[+-]/.test(sign)
    if (!isStep && typed.code && pressPaymentShortcut(till, before, typed.key)) {
      if (typed.isReleased) releasePaymentShortcut(till, typed.key)
      else paying = { key: typed.key, code: typed.code }
      return clearSearch(till)
    }
    if (!/[+%-]/.test(sign)) return
    // The sign of a command leaves the bar before its figure does.
    setSearchText(till, before)
    if (!runCommand(till, before + sign)) setSearchText(till, searchText)
  }

  function onCharacter(event: KeyboardEvent) {
    const { key, code, repeat, target } = event
    // A held "+" or "." is one key, and holding it may have a meaning of its own.
    if (repeat && !/[\p{L}\p{N}]/u.test(key)) return event.preventDefault()
    scanner.add(key, event.timeStamp)
    markUiActivity()
    if (!isSearchField(target)) {
      event.preventDefault()
      setSearchText(till, till.getState().entry.searchText + key)
    }
    awaitSilence(key, code)
  }

  function onEnter(event: KeyboardEvent) {
    clearTimeout(timer)
    const code = scanner.end(event.timeStamp)
    if (code) {
      scannedAt = event.timeStamp
      event.preventDefault()
      return handleBarcodeScan(till, code)
    }
    const isTyped = till.getState().entry.searchText.trim() !== ''
    // A button has the focus only when the Tab key led there, and then Enter is meant for it.
    const isForButton = event.target instanceof Element && event.target.closest('button, a') !== null
    if (!isTyped && isForButton) return
    event.preventDefault()
    if (isTyped || event.timeStamp - scannedAt > SECOND_ENTER_MS) handleKeyboardEnter(till)
  }

  function onEscape() {
    const newest = till.getState().layers.at(-1)?.name
    if (isOutOfStockBannerVisible()) hideOutOfStockBanner()
    else if (newest === 'saleComplete' || newest === 'searchHistory') closeLayer(till, newest)
    else clearSearch(till)
  }

  /** True while keys are left over from the payment, and for a scan that began among them. */
  function isLeftOver(event: KeyboardEvent): boolean {
    isDropping = event.timeStamp < blockedUntil || (isDropping && scanner.goesOn(event.timeStamp))
    if (!isDropping) return false
    if (event.key.length === 1) scanner.add(event.key, event.timeStamp)
    // The cashier hears that the code was not taken.
    else if (event.key === 'Enter' && scanner.end(event.timeStamp)) playErrorBeep()
    return true
  }

  function onKeyDown(event: KeyboardEvent) {
    const { key, target } = event
    const isShortcut = (event.ctrlKey || event.altKey || event.metaKey) && !event.getModifierState('AltGraph')
    if (isPosInBackground() || event.isComposing || isShortcut || event.defaultPrevented) return
    if (hasDialogTheKeys(till) || isOtherField(target)) return
    if (key === 'Escape') {
      event.preventDefault()
      return onEscape()
    }
    if ((key.length === 1 || key === 'Enter') && isLeftOver(event)) return event.preventDefault()
    if (key === 'Enter') return onEnter(event)
    if (key.length === 1) {
      // A button that the Tab key led to is pressed with the space bar too.
      const isPress = key === ' ' && target instanceof Element && target.closest('button') !== null
      return isPress ? undefined : onCharacter(event)
    }
    const run = /^F\d+$/.test(key) && hasFunctionKeys() && functionKeys(till)[Number(key.slice(1)) - 1]?.run
    if (run) {
      event.preventDefault()
      return run()
    }
    if (key === 'Backspace') {
      clearTimeout(timer)
      if (isSearchField(target)) return
      event.preventDefault()
      return handleKeyboardBackspace(till)
    }
    if (key === 'Tab' && !event.shiftKey) return offerNotice(event)
    if (key.startsWith('Arrow') && moveFocus(till, key)) event.preventDefault()
  }

  /** What a notice offers is one Tab away, for as long as it stands there. */
  function offerNotice(event: KeyboardEvent) {
    const offered = document.querySelector<HTMLElement>('[data-notice-action]')
    if (!offered || offered === document.activeElement) return
    event.preventDefault()
    offered.focus()
  }

  function onKeyUp({ code }: KeyboardEvent) {
    if (last?.code === code) last.isReleased = true
    if (paying?.code !== code) return
    releasePaymentShortcut(till, paying.key)
    paying = null
  }

  /** The keyboard on a touch screen names no keys; what it types arrives here. */
  function onInput(event: Event) {
    if (last || !isSearchField(event.target) || !(event instanceof InputEvent)) return
    if (event.data?.length === 1) awaitSilence(event.data, null)
  }

  const stopFollowing = till.subscribe(({ layers }, former) => {
    const isOpen = (all: typeof layers) => all.some(({ name }) => name === 'saleComplete')
    if (isOpen(layers) && !isOpen(former.layers)) blockedUntil = performance.now() + BLOCKED_AFTER_SALE_MS
  })
  window.addEventListener('keydown', onKeyDown)
  window.addEventListener('keyup', onKeyUp, true)
  window.addEventListener('input', onInput)
  return () => {
    clearTimeout(timer)
    stopFollowing()
    window.removeEventListener('keydown', onKeyDown)
    window.removeEventListener('keyup', onKeyUp, true)
    window.removeEventListener('input', onInput)
  }
}
