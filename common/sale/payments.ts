import { readCents, sumOf, toRupees } from '../money'
import type { SalePayment, SaleSyncPayload } from './records'

/** What of a payment pays the bill, without the change. */
const appliedCents = (payment: SalePayment) => readCents(payment.amount_applied ?? payment.amount)

const methodOf = (payment: SalePayment) => (payment.method || 'cash').toLowerCase()

export const GIFT_VOUCHER = 'gift_voucher'
/** Of a bill of the online shop that names no method. */
export const ONLINE_ORDER = 'online order'

export const isCashPayment = (payment: SalePayment) => methodOf(payment) === 'cash'

/** Cash with its change. Of anything else only what pays the bill: its surplus never leaves the drawer. */
export function tenderedCents(payments: readonly SalePayment[]): number {
  return sumOf(payments, payment =>
    isCashPayment(payment) ? readCents(payment.amount ?? payment.amount_applied) : appliedCents(payment),
  )
}

/**
 * Says of each payment how much of the bill it settles, also after the bill has changed. Change is given from cash, so
 * everything else settles first.
 */
export function applyPayments(payments: readonly SalePayment[], totalCents: number): SalePayment[] {
  const applied = new Map<SalePayment, number>()
  let left = Math.max(0, totalCents)
  for (const payment of [...payments].sort((a, b) => Number(isCashPayment(a)) - Number(isCashPayment(b)))) {
    const cents = Math.min(readCents(payment.amount), left)
    applied.set(payment, cents)
    left -= cents
  }
  return payments.map(payment => ({ ...payment, amount_applied: toRupees(applied.get(payment) ?? 0) }))
}

/** The method that paid the bill, or for a split bill the JSON text of what each method paid, in rupees. */
export function paymentMethodOf(payments: readonly SalePayment[]): string {
  const [first, ...others] = payments
  if (first && others.length === 0) return methodOf(first)
  const cents = new Map<string, number>()
  for (const payment of payments) {
    const applied = appliedCents(payment)
    if (applied !== 0) cents.set(methodOf(payment), (cents.get(methodOf(payment)) ?? 0) + applied)
  }
  const [only] = cents.keys()
  if (only && cents.size === 1) return only
  return JSON.stringify(Object.fromEntries([...cents].map(([method, sum]) => [method, toRupees(sum)])))
}

/** What the server learns of the payments: who paid how much of this bill. */
export function paymentsToSend(
  payments: readonly SalePayment[] | null | undefined,
): SaleSyncPayload['payments'] {
  if (!payments?.length) return null
  return payments
    .map(payment => ({
      method: payment.method || 'cash',
      amount: toRupees(appliedCents(payment)),
      ...(payment.voucher_code && { voucher_code: String(payment.voucher_code) }),
    }))
    .filter(payment => payment.amount > 0)
}
