import { formatRupeesCompact, toCents } from '../../../common/money'
import { leadingNumber } from '../cart/commands'
import { applyBillDiscountGated, updateCartItemDiscount } from '../cart/discounts'
import { showTillToast } from '../screen/feedback'
import type { Till } from '../screen/tillStore'

/** A value from a key that the shop has defined, or typed for it: a number is a discount. */
export async function applyCustomValue(till: Till, typed: string): Promise<boolean> {
  const value = typed.trim()
  const rupees = leadingNumber(value)
  if (!value) {
    showTillToast('Please enter a value')
    return false
  }
  if (rupees === null) {
    showTillToast(`Custom value entered: ${value}`, 4000)
    return true
  }
  const { selectedLine, lines } = till.getState().bill
  if (lines.length === 0) {
    showTillToast('Add items to the cart before applying a bill discount')
    return false
  }
  const cents = toCents(rupees)
  const isApplied = selectedLine
    ? await updateCartItemDiscount(till, selectedLine, cents)
    : await applyBillDiscountGated(till, cents)
  if (!isApplied) return false
  const money = formatRupeesCompact(rupees)
  showTillToast(
    selectedLine ? `Applied discount of ${money} to selected item` : `Applied total discount of ${money}`,
  )
  return true
}
