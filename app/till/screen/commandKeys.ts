import { toRupees } from '../../../common/money'
import { SCANNER_GAP_MS } from '../../foundation/scannerKeys'
import { computeBillTotals } from '../cart/bill'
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

/** Whoever types 265.50 has reached the next digit by then. */
const NEXT_DIGIT_MS = 500

/** "265." pays in cash. Where 265.50 are left to pay, it may as well be the beginning of that. */
function beginsRest(till: Till, typed: string): boolean {
  const { remainingCents } = computeBillTotals(till.getState().bill)
  return remainingCents % 100 > 0 && toRupees(remainingCents).toFixed(2).startsWith(typed.replaceAll(',', ''))
}

/**
 * Lets "3+", "10%" and "500." act as soon as they are typed. Codes hold such characters too, so that one acts only when
 * no other key follows it at a scanner's speed.
 */
export function createCommandKeys(till: Till) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let last: TypedKey | null = null
  /** Nothing but the next digit of what is left to pay keeps it from acting. */
  let isDue = false
  /** The key that is paying, until it comes up: how long it is held has a meaning. */
  let paying: { key: string; code: string } | null = null

  function actUnlessPoint() {
    isDue = last?.key === '.' && last.code !== null && beginsRest(till, till.getState().entry.searchText)
    if (isDue) timer = setTimeout(act, NEXT_DIGIT_MS)
    else act()
  }

  function act() {
    clearTimeout(timer)
    isDue = false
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
    /** Whatever comes next comes after it. */
    finish(): void {
      if (isDue) act()
    },
    typed(key: string, code: string | null): void {
      if (isDue && !beginsRest(till, till.getState().entry.searchText + key)) act()
      clearTimeout(timer)
      isDue = false
      last = { key, code, isReleased: false }
      timer = setTimeout(actUnlessPoint, SCANNER_GAP_MS)
    },
    /** Another key makes the last character plain text. */
    cancel(): void {
      clearTimeout(timer)
      isDue = false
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
