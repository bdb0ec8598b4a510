import { formatRupeesCompact, readCents, toRupees } from '../../../common/money'
import { methodName } from '../../../common/receipt/payments'
import { GIFT_VOUCHER } from '../../../common/sale/payments'
import type { SalePayment } from '../../../common/sale/records'
import { paidBackBy } from '../../../common/sale/returnValue'
import { maskVoucherCodes } from '../../../common/vouchers/codePattern'
import { showTillTask } from '../screen/feedback'
import type { Till } from '../screen/tillStore'
import type { Bill } from './bill'
import { givePartsBack } from './partPayments'

const SHOWN_MS = 10_000

/** "Rs. 200 by Card, Rs. 50 by Cash", from cents by method. After a voucher's method its code may stand. */
export function describeWays(till: Till, sums: ReadonlyMap<string, number>): string {
  const { paymentMethods } = till.getState()
  const nameOf = (way: string) =>
    way.startsWith(GIFT_VOUCHER)
      ? `${maskVoucherCodes(way.replace(GIFT_VOUCHER, 'gift voucher'))} (put it back with "Adjust")`
      : (paymentMethods.find(({ method_code }) => method_code === way)?.method_name ?? methodName(way))
  return [...sums]
    .map(([way, cents]) => `${formatRupeesCompact(toRupees(cents))} by ${nameOf(way)}`)
    .join(', ')
}

/**
 * Money that was taken and pays for nothing any more goes back the way it came. A voucher gives only what a completed
 * bill needs, so it gets something back only where the `completed` one was an edit. Until then an edited sale keeps its
 * money.
 */
export function describeHandBack(till: Till, payments: readonly SalePayment[], completed?: Bill): string {
  const sums = new Map<string, number>()
  for (const { method, amount, voucher_code, is_earlier } of payments) {
    if ((voucher_code && !completed?.editingSale) || (is_earlier && !completed)) continue
    const way = voucher_code ? `${GIFT_VOUCHER} ${voucher_code}` : paidBackBy(method || 'cash')
    if (readCents(amount) > 0) sums.set(way, (sums.get(way) ?? 0) + readCents(amount))
  }
  const ways = describeWays(till, sums)
  return ways && `Give back to the customer: ${ways}`
}

/** Gives what the cashier reads. */
export function tellWhatToHandBack(till: Till, payments: readonly SalePayment[], completed?: Bill): string {
  const task = describeHandBack(till, payments, completed)
  if (task) showTillTask(task, SHOWN_MS)
  return task
}

/** The same of a bill that comes to nothing. */
export function handBack(till: Till, payments: readonly SalePayment[]): void {
  tellWhatToHandBack(till, payments)
  givePartsBack(till, payments)
}
