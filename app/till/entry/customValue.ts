import { formatRupeesCompact, toCents, toRupees } from '../../../common/money'
import { findLineToDiscount } from '../cart/bill'
import { leadingAmount } from '../cart/commands'
import { applyBillDiscountGated, discountBill, discountLine, updateCartItemDiscount } from '../cart/discounts'
import { grossCents } from '../cart/line'
import { showTillFault, showTillToast } from '../screen/feedback'
import type { Till } from '../screen/tillStore'

/** A value from a key that the shop has defined, or typed for it: a number is a discount. */
export async function applyCustomValue(till: Till, typed: string): Promise<boolean> {
  const value = typed.trim()
  const figure = leadingAmount(value)
  if (!value) {
    showTillFault('Please enter a value')
    return false
  }
  if (figure === null) {
    showTillToast(`Custom value entered: ${value}`, 4000)
    return true
  }
  const { bill } = till.getState()
  const line = findLineToDiscount(bill)
  if (bill.lines.length === 0) {
    showTillFault('Add items to the cart before applying a bill discount')
    return false
  }
  // A key named "10%" is not meant to take off ten rupees.
  if (/^[\d.,]+\s*%$/.test(value)) {
    const entered = { percent: figure }
    // The bill's own rule refuses what is more than all.
    return line && figure <= 100
      ? discountLine(till, line.cart_item_id, entered)
      : discountBill(till, entered)
  }
  const cents = toCents(figure)
  const isApplied = line
    ? await updateCartItemDiscount(till, line.cart_item_id, cents)
    : await applyBillDiscountGated(till, cents)
  if (!isApplied) return false
  const money = formatRupeesCompact(
    toRupees(line ? Math.min(cents, grossCents(line)) : till.getState().bill.discountCents),
  )
  showTillToast(line ? `Applied discount of ${money} to selected item` : `Applied total discount of ${money}`)
  return true
}
