import { toCents } from '../../../common/money'
import { readTypedAmount } from '../../../common/text/typedAmount'
import { isCode } from '../payment/paymentKeys'
import { playErrorBeep } from '../screen/feedback'
import { clearSearch, openLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { findLineToDiscount } from './bill'
import { discountBill, discountLine, type EnteredDiscount } from './discounts'
import { addQuantityToSelectedItem, stepSelectedLine } from './operations'

/** A count. Its comma is always the decimal point: scales show 1,250 for a kilo and a quarter. */
function readTypedQuantity(text: string): number | null {
  return /^(\d+([.,]\d*)?|[.,]\d+)$/.test(text) ? Number(text.replace(',', '.')) : null
}

/** The money or percent at the start of a text. */
export const leadingAmount = (text: string) => readTypedAmount(/^\s*[\d.,]*/.exec(text)?.[0] ?? '')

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

  // The whole text: "12A-" begins an item code, and must not take Rs 12 off.
  // A scanner that sends no Enter has left it there.
  if (isCode(typed)) return false
  const number = sign === '+' ? readTypedQuantity(typed) : readTypedAmount(typed)
  if (number === null || (sign === '%' && number > 100)) return false
  if (sign === '+' && (!bill.selectedLine || number === 0)) return false
  // Also when it is refused: a figure left in the bar would be taken for money by the next payment key.
  if (till.getState().entry.searchText.trim() === typed) clearSearch(till)
  if (sign === '+') {
    if (!addQuantityToSelectedItem(till, number)) playErrorBeep()
    return true
  }
  const entered: EnteredDiscount = sign === '%' ? { percent: number } : { cents: toCents(number) }
  const line = findLineToDiscount(bill)
  if (line) void discountLine(till, line.cart_item_id, entered)
  else void discountBill(till, entered, sign === '%' && from === 'search')
  return true
}
