import type { LoanFields, Repayment } from '../records/fields/payroll'
import { Refusal } from '../refusal'
import { readStoredList } from '../text/storedJson'
import { isCalendarDay } from '../time/time'
import { roundToCents, sumToCents } from './rounding'

type Terms = Partial<LoanFields>

/** Fifty years. More is an amount in the wrong field, and each would become a row wherever the loan is shown. */
export const MOST_INSTALLMENTS = 600

export const isPaid = (row: Repayment) => row.status === 'paid'
export const isCancelled = ({ status }: Readonly<Record<string, unknown>> | { status?: string }) =>
  String(status).toLowerCase() === 'cancelled'
const sumOf = (rows: readonly Repayment[]) => sumToCents(rows, row => row.amount)

/** The same day of a later month. A day which that month lacks runs over: 31 January is followed by 3 March. */
export function addMonthsYmd(day: string, months: number): string {
  const date = new Date(`${day}T12:00:00Z`)
  date.setUTCMonth(date.getUTCMonth() + months)
  return date.toISOString().slice(0, 10)
}

export function computeLoanAmounts(loan: Terms) {
  const principal_amount = roundToCents(loan.principal_amount)
  const interest_amount = roundToCents(loan.interest_amount)
  const total_amount = roundToCents(loan.total_amount ?? principal_amount + interest_amount)
  const count = Math.floor(Number(loan.installment_count)) || 1
  const installment_count = Math.min(MOST_INSTALLMENTS, Math.max(1, count))
  const installment_amount = roundToCents(total_amount / installment_count)
  return { principal_amount, interest_amount, total_amount, installment_count, installment_amount }
}

/** Equal shares, of which the last takes what is left. Rounding up never brings it below nothing. */
function split(rupees: number, count: number): number[] {
  let left = rupees
  return Array.from({ length: count }, (_, index) => {
    const share = index === count - 1 ? left : Math.min(left, roundToCents(rupees / count))
    left = roundToCents(left - share)
    return share
  })
}

const dueRow = (id: string, seq: number, amount: number): Repayment => ({
  ...{ id, seq, amount, original_amount: amount, status: 'due', type: 'installment', notes: '' },
  ...{ due_date: null, paid_at: null, payment_date: null, created_at: null },
  ...{ advance_payment_ref: null, parent_id: null },
})

/** Its ids follow from the loan alone, so that all devices make the same of a loan that came without a schedule. */
export function buildInstallmentSchedule(loan: Terms, created_at: string | null = null): Repayment[] {
  const { total_amount, installment_count } = computeLoanAmounts(loan)
  const start = String(loan.due_date || loan.loan_date).slice(0, 10)
  return split(total_amount, installment_count).map((amount, index) => ({
    ...dueRow(`inst${index + 1}`, index + 1, amount),
    due_date: isCalendarDay(start) ? addMonthsYmd(start, index) : null,
    notes: `Installment ${index + 1}/${installment_count}`,
    created_at,
  }))
}

/** By sequence. Older loans list only what was paid: that covers as many whole installments as it can. */
export function scheduleOf(loan: Terms): Repayment[] {
  const stored = readStoredList<Partial<Repayment>>(loan.repayments)
  if (stored.some(row => row.status || row.type)) return stored.map(readRow).sort((a, b) => a.seq - b.seq)
  let paid = sumToCents(stored, row => row.amount) || roundToCents(loan.paid_amount)
  return buildInstallmentSchedule(loan).map(row => {
    if (paid <= 0 || row.amount > paid) return row
    paid = roundToCents(paid - row.amount)
    return { ...row, status: 'paid', payment_date: row.due_date }
  })
}

function readRow(row: Partial<Repayment>, index: number): Repayment {
  const [id, seq] = [String(row.id ?? `rp${index + 1}`), Number(row.seq) || index + 1]
  const amount = roundToCents(row.amount)
  const status = row.status === 'paid' || row.paid_at ? 'paid' : 'due'
  return { ...dueRow(id, seq, amount), ...row, id, seq, amount, status }
}

/** What a loan stores beside these rows. */
export function recomputeLoanTotals(loan: Terms, repayments: Repayment[]) {
  const outstanding_amount = sumOf(repayments.filter(row => !isPaid(row)))
  const running = outstanding_amount > 0 ? ('active' as const) : ('paid' as const)
  const status = isCancelled(loan) ? ('cancelled' as const) : running
  return { repayments, paid_amount: sumOf(repayments.filter(isPaid)), outstanding_amount, status }
}

function withShares(
  rows: Repayment[],
  among: Repayment[],
  amountOf: (row: Repayment, index: number) => number,
) {
  const amounts = new Map(among.map((row, index) => [row, roundToCents(amountOf(row, index))]))
  return rows.map(row => ({ ...row, amount: amounts.get(row) ?? row.amount }))
}

function spread(rows: Repayment[], among: Repayment[], rupees: number): Repayment[] {
  const shares = split(rupees, among.length)
  return withShares(rows, among, (row, index) => row.amount + (shares[index] ?? 0))
}

/** What is taken off one installment falls on the later ones. The same amount gives the same list back. */
export function lowerInstallment(rows: Repayment[], id: string, rupees: number): Repayment[] {
  const row = rows.find(one => one.id === id)
  if (!row) throw new Refusal('Payment not found')
  if (isPaid(row)) throw new Refusal('Cannot edit a paid installment')
  const amount = roundToCents(rupees)
  if (amount <= 0) throw new Refusal('Amount must be greater than 0')
  if (amount === row.amount) return rows
  if (amount > row.amount)
    throw new Refusal('Increase not allowed — reduce amount to split into later installments')
  const later = rows.slice(rows.indexOf(row) + 1).filter(one => !isPaid(one))
  if (later.length === 0) throw new Refusal('No later installments to split the balance into')
  return spread(rows, later, roundToCents(row.amount - amount)).map(one => {
    if (one.id === id) return { ...one, amount, type: 'installment' }
    return later.some(other => other.id === one.id) ? { ...one, type: 'installment' } : one
  })
}

/**
 * A stored loan and what a device says of it, which may not have seen all that happened since. What is paid stays as
 * it was first paid, "cancelled" is final, and the rows add up to the loan afterwards.
 */
export function mergeLoan(stored: Terms, sent: Terms) {
  const loan = { ...stored, ...sent, ...(isCancelled(stored) && { status: 'cancelled' as const }) }
  const [ours, theirs] = [scheduleOf(stored), scheduleOf(loan)]
  // A device that has seen fewer changes of amounts would undo them by paying.
  const isBehind = (sent.amount_edits ?? Number.POSITIVE_INFINITY) < (stored.amount_edits ?? 0)
  const rows = new Map(ours.map(row => [row.id, row]))
  for (const row of theirs) {
    const known = rows.get(row.id)
    if (!known || (!isPaid(known) && (isPaid(row) || !isBehind))) rows.set(row.id, row)
  }
  const merged = [...rows.values()].sort((a, b) => a.seq - b.seq)
  return {
    ...recomputeLoanTotals(loan, addingUpTo(computeLoanAmounts(loan).total_amount, merged)),
    amount_edits: Math.max(stored.amount_edits ?? 0, sent.amount_edits ?? 0),
  }
}

function addingUpTo(total: number, rows: Repayment[]): Repayment[] {
  const missing = roundToCents(total - sumOf(rows))
  const unpaid = rows.filter(row => !isPaid(row))
  const last = rows.at(-1)
  if (missing === 0 || !last) return rows
  if (missing < 0) {
    const shares = split(Math.max(0, roundToCents(sumOf(unpaid) + missing)), unpaid.length)
    return withShares(rows, unpaid, (_, index) => shares[index] ?? 0)
  }
  if (unpaid.length > 0) return spread(rows, unpaid, missing)
  const rest = dueRow(`balance${last.seq + 1}`, last.seq + 1, missing)
  return [...rows, { ...rest, type: 'balance_due', due_date: last.due_date }]
}

/** The unpaid installments of running loans that fell due before `today`. */
export function countPastDueInstallments(loans: readonly Terms[], today: string): number {
  return loans
    .filter(({ status }) => (status || 'active').toLowerCase() === 'active')
    .flatMap(loan => scheduleOf(loan))
    .filter(row => !isPaid(row) && row.due_date && row.due_date.slice(0, 10) < today).length
}

export function summarizeLoans(loans: readonly Terms[]) {
  const active = loans.filter(({ status }) => status === 'active')
  return {
    activeCount: active.length,
    outstandingTotal: sumToCents(active, loan => loan.outstanding_amount),
    paidTotal: sumToCents(loans, loan => loan.paid_amount),
  }
}
