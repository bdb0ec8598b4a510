import { SCANNER_GAP_MS } from '../../foundation/scannerKeys'
import { runCommand } from '../cart/commands'
import { pressPaymentShortcut, releasePaymentShortcut } from '../payment/shortcuts'
import { clearSearch } from './openLayers'
import { setSearchText, type Till } from './tillStore'

interface TypedKey {
  key: string
  /** Which key of a keyboard it was; null on a touch screen. */
  code: string | null
  isReleased: boolean
}

/**
 * Lets "3+", "10%" and "500." act as soon as they are typed. Codes hold such characters too, so that one acts only when
 * no other key follows it at a scanner's speed.
 */
export function createCommandKeys(till: Till) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let last: TypedKey | null = null
  /** The key that is paying, until it comes up: how long it is held has a meaning. */
  let paying: { key: string; code: string } | null = null

  function act() {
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
      clearSearch(till)
    } else if (/[+%-]/.test(sign)) {
      // The sign of a command leaves the bar before its figure does.
      setSearchText(till, before)
      if (!runCommand(till, before + sign)) setSearchText(till, searchText)
    }
  }

  return {
    typed(key: string, code: string | null): void {
      clearTimeout(timer)
      last = { key, code, isReleased: false }
      timer = setTimeout(act, SCANNER_GAP_MS)
    },
    /** Another key makes the last character plain text. */
    cancel(): void {
      clearTimeout(timer)
      last = null
    },
    released(code: string): void {
      if (last?.code === code) last.isReleased = true
      if (paying?.code !== code) return
      releasePaymentShortcut(till, paying.key)
      paying = null
    },
  }
}
