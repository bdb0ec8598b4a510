/*
 * Counts overdue installments from the stored rows alone; a loan without any adds nothing, as no
 * schedule is worked out from its terms.
 */
import type { LoanFields, Repayment } from '../records/fields/payroll'
import { readStoredList } from '../text/storedJson'

/** The unpaid installments of running loans that fell due before `today`. */
export function countPastDueInstallments(
  loans: readonly Pick<LoanFields, 'status' | 'repayments'>[],
  today: string,
): number {
  // A blank status counts as active. Due dates are cut to the day, and one that equals `today` is
  // not yet past due.
  return loans
    .filter(({ status }) => (status || 'active').toLowerCase() === 'active')
    .flatMap(({ repayments }) => readStoredList<Repayment>(repayments))
    .filter(({ status, due_date }) => status !== 'paid' && due_date && String(due_date).slice(0, 10) < today)
    .length
}
