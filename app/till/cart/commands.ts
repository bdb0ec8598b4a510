import { sumOf, toCents } from '../../../common/money'
import { playErrorBeep } from '../screen/feedback'
import { clearSearch, openLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { findLine } from './bill'
import { discountBill, discountLine, type EnteredDiscount } from './discounts'
import { grossCents } from './line'
import { addQuantityToSelectedItem, stepSelectedLine } from './operations'

/** The number at the start of a text. A comma is a decimal point too: scales and keyboards have either. */
export function leadingNumber(text: string): number | null {
  const digits = /^\s*(\d+(?:[.,]\d*)?|[.,]\d+)/.exec(text)?.[1]
  return digits === undefined ? null : Number(digits.replace(',', '.'))
}

/**
 * Does what a text says that ends in "+", "-" or "%", such as "3+" or "10%", on the selected line or else on the bill.
 * False when it is no command at present: then it is plain text. The search bar measures a percent off the bill
 * before the discounts of the lines, the keypad after them.
 */
export function runCommand(till: Till, text: string, from: 'search' | 'keypad' = 'search'): boolean {
  const { bill } = till.getState()
  const sign = text.trimEnd().at(-1)
  const typed = text.trimEnd().slice(0, -1).trim()
  if (sign !== '+' && sign !== '-' && sign !== '%') return false
  if (bill.lines.length === 0) {
    // "-" begins no code, but stands inside some: "GV-", "EXCH-".
    return sign === '-' ? !/[a-z]/i.test(typed) : false
  }
  if (typed === '') {
    if (sign === '%') openLayer(till, 'billDiscount')
    else stepSelectedLine(till, sign === '+' ? 1 : -1)
    return true
  }

  const number = leadingNumber(typed)
  if (number === null) return false
  const line = findLine(bill, bill.selectedLine)
  if (sign === '+') {
    if (!line || number === 0) return false
    if (!addQuantityToSelectedItem(till, number)) playErrorBeep()
    // Also when refused: a count left in the bar would become the first digits of the money typed next.
    clearCommand(till, typed)
    return true
  }
  if (sign === '%' && number > 100) return false
  const entered: EnteredDiscount = sign === '%' ? { percent: number } : { cents: toCents(number) }
  const gross = sign === '%' && from === 'search' ? sumOf(bill.lines, grossCents) : undefined
  const applied = line ? discountLine(till, line.cart_item_id, entered) : discountBill(till, entered, gross)
  // A refused discount stays in the bar, where it can be changed.
  void applied.then(isApplied => isApplied && clearCommand(till, typed))
  return true
}

/** Leaves what was typed after the command. */
function clearCommand(till: Till, typed: string): void {
  const { searchText } = till.getState().entry
  if (searchText.trim() === typed) clearSearch(till)
}
