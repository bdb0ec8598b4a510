import { toCents } from '../../../common/money'
import { readTypedAmount } from '../../../common/text/typedAmount'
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

/** "265." pays in cash, and may be the beginning of 265.50 where that is more than 265 would settle. */
function mayBePoint(till: Till, { key, code }: TypedKey): boolean {
  const { bill, entry } = till.getState()
  const before = entry.searchText.slice(0, -1)
  if (key !== '.' || !code || !/^[\d,]+$/.test(before)) return false
  return (
    bill.lines.length === 0 || toCents(readTypedAmount(before) ?? 0) < computeBillTotals(bill).remainingCents
  )
}

/**
 * Lets "3+", "10%" and "500." act as soon as they are typed. Codes hold such characters too, so that one acts only when
 * no other key follows it at a scanner's speed.
 */
export function createCommandKeys(till: Till) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let last: TypedKey | null = null
  /** Nothing but a further digit keeps it from acting. */
  let isDue = false
  /** The key that is paying, until it comes up: how long it is held has a meaning. */
  let paying: { key: string; code: string } | null = null

  function actUnlessPoint() {
    isDue = last !== null && mayBePoint(till, last)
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

  /** Whatever comes next comes after it. */
  function finish() {
    if (isDue) act()
  }

  return {
    finish,
    typed(key: string, code: string | null): void {
      if (!/\d/.test(key)) finish()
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
