import { formatRupeesCompact, readCents, toRupees } from '../../../common/money'
import type { SalePayment } from '../../../common/sale/records'
import { showTillToast } from '../screen/feedback'
import type { Till } from '../screen/tillStore'

const SHOWN_MS = 10_000

/** Money that was taken and pays for nothing any more goes back the way it came. */
export function tellWhatToHandBack(till: Till, payments: readonly SalePayment[]): void {
  const { paymentMethods } = till.getState()
  const sums = new Map<string, number>()
  for (const { method, amount } of payments) {
    const name =
      paymentMethods.find(({ method_code }) => method_code === method)?.method_name || method || 'Cash'
    if (readCents(amount) > 0) sums.set(name, (sums.get(name) ?? 0) + readCents(amount))
  }
  const parts = [...sums].map(([name, cents]) => `${formatRupeesCompact(toRupees(cents))} by ${name}`)
  if (parts.length > 0) showTillToast(`Give back to the customer: ${parts.join(', ')}`, SHOWN_MS)
}
