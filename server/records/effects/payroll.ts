import { readCents, sumOf, toRupees } from '../../../common/money'
import { isCancelled, isPaid, MOST_INSTALLMENTS, mergeLoan, scheduleOf } from '../../../common/payroll/loans'
import type { LoanFields, Repayment } from '../../../common/records/fields/payroll'
import { isServerId } from '../../../common/records/ids'
import type { ShopRecord } from '../../../common/records/kinds'
import { readStoredList } from '../../../common/text/storedJson'
import { Refusal } from '../../http/refusal'
import { findByLocalIds } from '../localIds'
import { findRecord } from '../read'
import type { RecordWriter } from '../write'
import type { Effects, Fields, Place } from './effects'
import { refuseNegative } from './money'

/** The rules of loans read every field with care, whatever a device has put there. */
const termsOf = (fields: object): Partial<LoanFields> => fields

const localPaymentOf = ({ advance_payment_ref: ref }: Repayment) =>
  ref && !isServerId(ref) ? String(ref).replace(/^temp-/, '') : ''

/** Paid installments name their payments by the server's ids, as far as those have arrived. */
async function withPaymentIds(records: RecordWriter, businessId: number, rows: Repayment[]) {
  const localIds = rows.map(localPaymentOf).filter(Boolean)
  const known = await findByLocalIds(records, 'salary_payments', businessId, localIds)
  return rows.map(row => ({
    ...row,
    advance_payment_ref: known.get(localPaymentOf(row))?.id ?? row.advance_payment_ref,
  }))
}

/** What was paid for a loan, or for one of its installments. There may be tens of thousands, so no more of them is read. */
const paymentsOf = (
  records: RecordWriter,
  { business_id, branch_id }: Place,
  loan_id: unknown,
  repayment_id: unknown = null,
) =>
  records.query<{ id: number; repayment_id: unknown; advance_payment: unknown; employee_id: unknown }>(
    `select id, data->'repayment_id' as repayment_id, data->'advance_payment' as advance_payment,
            data->'employee_id' as employee_id
       from salary_payments
      where business_id = $1 and ($2::bigint is null or branch_id = $2) and deleted_at is null
        and data->>'loan_id' = $3 and ($4::text is null or data->>'repayment_id' = $4)
      order by id`,
    [business_id, branch_id, String(loan_id), repayment_id],
  )

/** How much more a loan says was paid than salary payments have taken off: what no pay has covered would be given away. */
async function paidByNobody(records: RecordWriter, loan: ShopRecord, rows: Repayment[]): Promise<Fields> {
  const paidBefore = new Set(scheduleOf(termsOf(loan)).flatMap(row => (isPaid(row) ? row.id : [])))
  const added = rows.filter(row => isPaid(row) && !paidBefore.has(row.id))
  if (added.length === 0) return {}
  const paidCents = new Map<unknown, number>()
  // Each comes off the pay of whoever it names. The loan may have come ahead of its employee.
  for (const { repayment_id: id, advance_payment, employee_id } of await paymentsOf(records, loan, loan.id))
    if (!loan.employee_id || String(employee_id) === String(loan.employee_id))
      paidCents.set(id, (paidCents.get(id) ?? 0) + readCents(advance_payment))
  const cents = sumOf(added, ({ id, amount }) => Math.max(0, readCents(amount) - (paidCents.get(id) ?? 0)))
  return cents > 0 ? { paid_by_nobody: toRupees(readCents(loan.paid_by_nobody) + cents) } : {}
}

/** Splitting adds some to those that a loan starts with. */
const MOST_ROWS = 5 * MOST_INSTALLMENTS

/** Every edit compares them, and every device gets them all. */
function refuseTooMany(rows: readonly unknown[], stored: readonly unknown[] = []): void {
  if (rows.length > Math.max(MOST_ROWS, stored.length))
    throw new Refusal(422, `A loan can have at most ${MOST_ROWS.toLocaleString()} installments.`)
}

export const loans: Effects = {
  create(records, rows) {
    for (const row of rows) refuseTooMany(readStoredList(termsOf(row).repayments))
    return records.createAll(rows)
  },
  async change(records, loan, changes) {
    const merged = mergeLoan(termsOf(loan), termsOf(changes))
    refuseTooMany(merged.repayments, readStoredList(termsOf(loan).repayments))
    const repayments = await withPaymentIds(records, loan.business_id, merged.repayments)
    return { ...changes, ...merged, repayments, ...(await paidByNobody(records, loan, repayments)) }
  },
  clashOf(loan, changes) {
    if (!changes.repayments) return undefined
    const paid = scheduleOf(termsOf(loan)).filter(isPaid)
    const stored = new Map(paid.map(row => [row.id, row]))
    const twice = scheduleOf(termsOf(changes)).find(row => {
      const first = isPaid(row) && stored.get(row.id)
      return first && first.paid_at !== row.paid_at
    })
    return twice && `Loan installment #${twice.seq} was already paid on another device. It is deducted once.`
  },
}

export const salaryPayments: Effects = {
  /**
   * Two devices may each mark the same installment paid. The first payment stands for both, if it is as much or the loan
   * names it: anybody can send one for an installment that nobody has paid.
   */
  async findTwin(records, { loan_id, repayment_id, advance_payment }, place) {
    if (!loan_id || !repayment_id) return undefined
    const payments = await paymentsOf(records, place, loan_id, String(repayment_id))
    const isHere = payments.length > 0 && isServerId(loan_id)
    const loan = isHere && (await findRecord(records, 'employee_loans', place.business_id, Number(loan_id)))
    const row = loan
      ? scheduleOf(termsOf(loan)).find(one => one.id === repayment_id && isPaid(one))
      : undefined
    const twin = payments.find(
      one =>
        String(one.id) === String(row?.advance_payment_ref) ||
        readCents(one.advance_payment) === readCents(advance_payment),
    )
    return twin && findRecord(records, 'salary_payments', place.business_id, twin.id)
  },
  /** A loan that was made and paid on without a network arrives before its payments. */
  async create(records, rows) {
    for (const { advance_payment } of rows) refuseNegative(advance_payment)
    const payments = await records.createAll(rows)
    for (const { business_id, branch_id, loan_id } of payments.filter(one => isServerId(one.loan_id))) {
      const loan = await findRecord(records, 'employee_loans', business_id, Number(loan_id))
      const schedule = loan?.branch_id === branch_id ? scheduleOf(termsOf(loan)) : []
      if (!loan || !schedule.some(localPaymentOf)) continue
      const repayments = await withPaymentIds(records, business_id, schedule)
      await records.update('employee_loans', loan, { repayments })
    }
    return payments
  },
  change(_records, _payment, { loan_id, loan_local_id, repayment_id, ...changes }) {
    // Which installment it has paid stays: it would pay one after the other.
    refuseNegative(changes.advance_payment)
    return changes
  },
}

/** A cancelled day off can still be edited, but never comes back. */
export const dayOffs: Effects = {
  change: (_records, dayOff, changes) =>
    isCancelled(dayOff) && changes.status && !isCancelled(changes) ? null : changes,
}
