/*
 * Words the note about a changed sum from its first amount, its payment method and who changed it.
 */
import { formatRupees } from '../../../common/money'
import type { KeepsFirstSum } from '../../../common/records/fields/firstSum'
import { normalizePaymentMethod } from '../../../common/sale/classification'

interface Paid extends KeepsFirstSum {
  payment_method?: string | null
}

/** Beside a sum that somebody has changed: "was Rs. 2,000 · changed by Asha". */
export function firstSumText({ first_sum, payment_method }: Paid): string {
  if (!first_sum) return ''
  const method = normalizePaymentMethod(first_sum.payment_method)
  // The old method is named only if it differs once both are normalized, so a changed amount alone
  // leaves it out.
  const by = method === normalizePaymentMethod(payment_method) ? '' : ` by ${method}`
  return `was ${formatRupees(first_sum.amount)}${by} · changed by ${first_sum.changed_by_name || 'somebody'}`
}
