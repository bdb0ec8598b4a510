import { CREDIT_SALE } from '../../../common/customers/credit'
import { linkedAccountId } from '../../../common/register/methodAccounts'
import type { PaymentMethod } from '../registers/methodRules'

const ACCOUNT_PAYMENTS: [type: string, codes: string[], words: string[]][] = [
  ['Cash', ['cash'], []],
  ['Credit Card', ['card', 'credit_card'], ['card']],
  ['Mobile Payment', ['mobile', 'mobile_payment'], ['mobile']],
  ['Bank Transfer', ['bank_transfer', 'bank'], ['bank']],
  ['Check', ['check', 'cheque'], ['check', 'cheque']],
]

/** How a payment on a customer's account is recorded; null for a credit sale, which pays nothing. */
export function customerPaymentTypeFor(method: Partial<PaymentMethod>): string | null {
  const code = String(method.method_code ?? '').toLowerCase()
  const name = String(method.method_name ?? '').toLowerCase()
  if (code === CREDIT_SALE) return null
  const known =
    ACCOUNT_PAYMENTS.find(([, codes]) => codes.includes(code)) ??
    ACCOUNT_PAYMENTS.find(([, , words]) => words.some(word => name.includes(word)))
  return known?.[0] ?? 'Other'
}

/** Cash comes to its account with the drawer's count; nothing else posts what a card or the bank took. */
export function accountPaidBy(method: Partial<PaymentMethod>): number | null {
  return customerPaymentTypeFor(method) === 'Cash' ? null : linkedAccountId(method) || null
}
