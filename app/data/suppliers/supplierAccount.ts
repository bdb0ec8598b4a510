import { readCents, sumOf, toRupees } from '../../../common/money'
import { plainText } from '../../../common/text/cleanText'

/**
 * "Need to Pay": what one supplier has billed, less what was paid or promised to him. A pending cheque counts, a
 * cancelled payment does not. Below 0 the shop has paid ahead.
 */
export function needToPay(
  bills: readonly { bill_amount?: unknown }[],
  payments: readonly { amount?: unknown; status?: unknown }[],
): number {
  const standing = payments.filter(({ status }) => plainText(status) !== 'cancelled')
  return toRupees(
    sumOf(bills, bill => readCents(bill.bill_amount)) - sumOf(standing, ({ amount }) => readCents(amount)),
  )
}

/** The days after which a supplier's bill is due: "Net 30" gives 30, and nothing gives 0. */
export function getDueDays(supplier: { payment_terms?: unknown } | null | undefined): number {
  return Number(/\d+/.exec(String(supplier?.payment_terms ?? ''))?.[0] ?? 0)
}
