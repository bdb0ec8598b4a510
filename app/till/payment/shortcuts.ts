import { isHeldForRecheck } from '../recheck/checking'
import { openLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { payBill, type Tender } from './payBill'
import { matchPaymentShortcut, opensDrawer } from './paymentKeys'
import { openCashDrawer } from './printing'

const HOLD_MS = 500

/** The payment key that is down, for each till. */
const pressed = new WeakMap<Till, { key: string; pay(withReceipt: boolean): void }>()

/**
 * A key went down that may pay, such as "." after an amount: `typed` stands in the search bar before it. True when it
 * does; the key is then not typed. Keys of a scanner never come here. Like the button it prints when it is let go, and
 * not when it is held.
 */
export function pressPaymentShortcut(till: Till, typed: string, key: string): boolean {
  const { bill, paymentMethods, isPaying, layers } = till.getState()
  const canPay =
    (bill.lines.length > 0 || bill.customer !== null) && !layers.some(({ name }) => name === 'saleComplete')
  const match = matchPaymentShortcut(typed, key, paymentMethods, canPay)
  if (!match) return false
  if (isPaying || pressed.get(till)?.key === key || isHeldForRecheck(till)) return true
  if (opensDrawer(match.method)) void openCashDrawer({ isQuiet: true })
  const tender: Omit<Tender, 'withReceipt'> = { method: match.method, typed: match.tenderOverride }
  const press = {
    key,
    pay(withReceipt: boolean) {
      clearTimeout(timer)
      if (pressed.get(till) !== press) return
      pressed.delete(till)
      void payBill(till, { ...tender, withReceipt })
    },
  }
  const timer = setTimeout(press.pay, HOLD_MS, false)
  pressed.set(till, press)
  return true
}

/** Every key that comes up: one that was pressed for a payment pays now. */
export function releasePaymentShortcut(till: Till, key: string): void {
  const press = pressed.get(till)
  if (press?.key === key) press.pay(true)
}

/** Enter with nothing typed: the bill goes to payment. */
export function startPayment(till: Till): void {
  if (!till.getState().isPaying && !isHeldForRecheck(till)) openLayer(till, 'payment')
}
