/*
 * Keeps loans with their repayment schedules, and pays an installment by recording an advance
 * among the salary payments. `viewOf` works out amounts and totals anew from the row and its
 * schedule at each read, and `saveSchedule` stores fresh totals together with changed rows. The
 * changes to a stored loan load it by `requireLoan` within the `saveRecords` call that writes it,
 * so a second press on the same installment finds it paid.
 */
import {
  buildInstallmentSchedule,
  computeLoanAmounts,
  isCancelled,
  isPaid,
  lowerInstallment,
  recomputeLoanTotals,
  scheduleOf,
} from '../../../common/payroll/loans'
import type { Repayment } from '../../../common/records/fields/payroll'
import { Refusal } from '../../../common/refusal'
import { formatBusinessDateYmd, nowIsoUtc } from '../../../common/time/time'
import { linkTo } from '../records/links'
import { listRecords, type RecordOf } from '../records/listRecords'
import { type RecordRef, type Records, saveRecords } from '../records/saveRecords'
import { linkToEmployee } from './ofEmployee'

const KIND = 'employee_loans'

export type Loan = ReturnType<typeof viewOf>

interface LoanInput {
  employee: RecordRef | null
  principal_amount: number
  installment_count: number
  /** Today, unless given. */
  loan_date?: string
  /** The loan's day, unless given. */
  due_start_date?: string
  notes?: string
}

/**
 * The order of the spreads matters: computed amounts replace the stored ones, and the totals from
 * the schedule come last.
 */
const viewOf = (row: RecordOf<typeof KIND>) => ({
  ...row,
  ...computeLoanAmounts(row),
  ...recomputeLoanTotals(row, scheduleOf(row)),
})

/** The newest first. */
export async function getLocalLoans(): Promise<Loan[]> {
  // Day and creation time are joined into one text, so loans of the same day are ordered by when
  // they were entered.
  const timeOf = (loan: Loan) => `${loan.loan_date ?? ''}${loan.created_at}`
  return (await listRecords(KIND)).map(viewOf).sort((a, b) => timeOf(b).localeCompare(timeOf(a)))
}

export function createLoan({ employee, due_start_date, notes = '', ...given }: LoanInput) {
  return saveRecords(async records => {
    const borrower = await linkToEmployee(records, employee)
    const loan_date = given.loan_date || formatBusinessDateYmd()
    // The schedule is built from these terms, so both dates must be settled first: without a given
    // start, repayment is due from the loan's own day.
    const terms = { ...computeLoanAmounts(given), loan_date, due_date: due_start_date || loan_date }
    if (terms.total_amount <= 0) throw new Refusal('Amount must be greater than 0')
    const totals = recomputeLoanTotals(terms, buildInstallmentSchedule(terms, nowIsoUtc()))
    return records.create(KIND, { ...borrower, ...terms, ...totals, notes: notes.trim() })
  })
}

async function requireLoan(records: Records, ref: RecordRef): Promise<Loan> {
  const row = await records.get(KIND, ref)
  if (!row) throw new Refusal('Loan not found')
  return viewOf(row)
}

/**
 * `wasLowered` adds one to `amount_edits`, or nothing when the installment was paid at its full
 * amount.
 */
function saveSchedule(records: Records, loan: Loan, rows: Repayment[], wasLowered: boolean) {
  const amount_edits = (loan.amount_edits ?? 0) + Number(wasLowered)
  return records.update(KIND, loan, { ...recomputeLoanTotals(loan, rows), amount_edits })
}

export function changeInstallmentAmount(ref: RecordRef, repaymentId: string, rupees: number): Promise<void> {
  return saveRecords(async records => {
    const loan = await requireLoan(records, ref)
    if (isCancelled(loan)) throw new Refusal('Cannot edit a cancelled loan')
    const rows = lowerInstallment(loan.repayments, repaymentId, rupees)
    // The same array coming back means that nothing was changed, so neither the schedule nor the
    // count of edits is written.
    if (rows !== loan.repayments) await saveSchedule(records, loan, rows, true)
  })
}

/**
 * Takes it off his next pay; with `rupees`, lowers it to that first. All together, so that no crash leaves it
 * deducted and still due.
 */
export function payLoanInstallment(ref: RecordRef, repaymentId: string, rupees?: number): Promise<void> {
  return saveRecords(async records => {
    const loan = await requireLoan(records, ref)
    if (isCancelled(loan)) throw new Refusal('Cannot pay a cancelled loan')
    const isMeant = (row: Repayment) => row.id === repaymentId
    // This comes before any lowering or payment, so that a repeated press stops here. An unknown
    // id passes, as no row matches it, and is refused further down.
    if (loan.repayments.filter(isMeant).some(isPaid)) throw new Refusal('Already paid')
    const rows =
      rupees === undefined ? loan.repayments : lowerInstallment(loan.repayments, repaymentId, rupees)
    // Taken from `rows` and not from the loan, so that the advance has the lowered amount: 200
    // when an installment of 300 is lowered to 200.
    const row = rows.find(isMeant)
    if (!row) throw new Refusal('Payment not found')
    if (row.amount <= 0) throw new Refusal('Invalid payment amount')

    const { employee_id = null, employee_local_id = null, employee_name = '' } = loan
    const what = `Loan ${row.type === 'balance_due' ? 'balance due' : 'installment'} #${row.seq}`
    const notes = `${what} — ${employee_name || 'Employee'}${loan.notes ? ` (${loan.notes})` : ''}`
    // The payment must exist before the row can be marked as paid, because the row takes over its
    // local id and its time.
    const payment = await records.create('salary_payments', {
      ...{ employee_id, employee_local_id, employee_name, advance_payment: row.amount, notes },
      ...{ ...linkTo('loan_id', loan), repayment_id: row.id },
    })
    const paid: Repayment = {
      ...{ ...row, status: 'paid', notes, advance_payment_ref: `temp-${payment.local_id}` },
      ...{ paid_at: payment.created_at, payment_date: formatBusinessDateYmd(payment.created_at) },
    }
    // The row is replaced by identity, which works only because `row` was found in this very
    // array.
    const schedule = rows.map(one => (one === row ? paid : one))
    await saveSchedule(records, loan, schedule, rows !== loan.repayments)
  })
}

/** For good. What was paid stays paid. */
export const cancelLoan = (ref: RecordRef) =>
  saveRecords(async records => records.update(KIND, await requireLoan(records, ref), { status: 'cancelled' }))
