import {
  type Bills,
  billedCents,
  type SupplierPayment as Payment,
  paidCents,
} from '../../../common/ledger/supplierDebt'
import { toRupees } from '../../../common/money'
import { plainText } from '../../../common/text/cleanText'

export const isPending = ({ status }: Payment) => plainText(status) === 'pending'
export const isPaid = ({ status }: Payment) => ['completed', 'paid', 'success'].includes(plainText(status))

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
