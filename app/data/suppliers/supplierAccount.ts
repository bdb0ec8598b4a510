import { readCents, sumOf, toRupees } from '../../../common/money'
import { plainText } from '../../../common/text/cleanText'

interface Payment {
  type?: unknown
  amount?: unknown
  status?: unknown
}
type Bills = readonly { bill_amount?: unknown }[]

export const isPending = ({ status }: Payment) => plainText(status) === 'pending'
export const isPaid = ({ status }: Payment) => ['completed', 'paid', 'success'].includes(plainText(status))

const billedCents = (bills: Bills) => sumOf(bills, bill => readCents(bill.bill_amount))
/** What came in has paid nobody, whoever is named with it. */
const paidCents = (payments: readonly Payment[]) =>
  sumOf(payments, ({ type, amount }) => (plainText(type) === 'income' ? 0 : readCents(amount)))

/**
 * "Need to Pay": what one supplier has billed, less what was paid or promised to him. A pending cheque counts, a
 * cancelled payment does not. Below 0 the shop has paid ahead.
 */
export function needToPay(bills: Bills, payments: readonly Payment[]): number {
  const standing = payments.filter(({ status }) => plainText(status) !== 'cancelled')
  return toRupees(billedCents(bills) - paidCents(standing))
}

/** What the supplier has not received yet, and how much of that is on its way to him. */
export function sumUpAccount(bills: Bills, payments: readonly Payment[]) {
  return {
    unpaid: toRupees(billedCents(bills) - paidCents(payments.filter(isPaid))),
    pending: toRupees(paidCents(payments.filter(isPending))),
  }
}

/** The days after which a supplier's bill is due: "Net 30" gives 30, and nothing gives 0. */
export function getDueDays(supplier: { payment_terms?: unknown } | null | undefined): number {
  return Number(/\d+/.exec(String(supplier?.payment_terms ?? ''))?.[0] ?? 0)
}
