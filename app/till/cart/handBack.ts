import { formatRupeesCompact, readCents, toRupees } from '../../../common/money'
import type { SalePayment } from '../../../common/sale/records'
import { showTillTask } from '../screen/feedback'
import type { Till } from '../screen/tillStore'
import type { Bill } from './bill'

const SHOWN_MS = 10_000

/**
 * Money that was taken and pays for nothing any more goes back the way it came. A voucher gives only what a completed
 * bill needs, so it gets something back only where the `completed` one was an edit. Until then an edited sale keeps its
 * money. Gives what the cashier reads.
 */
export function tellWhatToHandBack(till: Till, payments: readonly SalePayment[], completed?: Bill): string {
  const { paymentMethods } = till.getState()
  const sums = new Map<string, number>()
  for (const { method, amount, voucher_code, is_earlier } of payments) {
    if ((voucher_code && !completed?.editingSale) || (is_earlier && !completed)) continue
    const name = voucher_code
      ? `gift voucher ${voucher_code} (put it back with "Adjust")`
      : paymentMethods.find(({ method_code }) => method_code === method)?.method_name || method || 'Cash'
    if (readCents(amount) > 0) sums.set(name, (sums.get(name) ?? 0) + readCents(amount))
  }
  const parts = [...sums].map(([name, cents]) => `${formatRupeesCompact(toRupees(cents))} by ${name}`)
  const earlierCents = -readCents(completed?.editingSale?.total_amount)
  const task = [
    parts.length > 0 && `Give back to the customer: ${parts.join(', ')}`,
    earlierCents > 0 &&
      `The customer got ${formatRupeesCompact(toRupees(earlierCents))} back before this edit. Count it in.`,
  ]
    .filter(Boolean)
    .join('. ')
  if (task) showTillTask(task, SHOWN_MS)
  return task
}
