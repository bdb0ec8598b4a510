import { readCents, sumOf, toRupees } from '../money'
import { plainText } from '../text/cleanText'

export interface SupplierPayment {
  type?: unknown
  amount?: unknown
  status?: unknown
}
export type Bills = readonly { bill_amount?: unknown }[]

export const billedCents = (bills: Bills) => sumOf(bills, bill => readCents(bill.bill_amount))
/** What came in has paid nobody, whoever is named with it. */
export const paidCents = (payments: readonly SupplierPayment[]) =>
  sumOf(payments, ({ type, amount }) => (plainText(type) === 'income' ? 0 : readCents(amount)))

/**
 * "Need to Pay": what one supplier has billed, less what was paid or promised to him. A pending cheque counts, a
 * cancelled payment does not. Below 0 the shop has paid ahead.
 */
export function needToPay(bills: Bills, payments: readonly SupplierPayment[]): number {
  const standing = payments.filter(({ status }) => plainText(status) !== 'cancelled')
  return toRupees(billedCents(bills) - paidCents(standing))
}
