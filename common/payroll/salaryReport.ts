/*
 * Puts together one employee's salary report for a period from timecards, payments, days off and
 * loans. The completed cards, sorted by time, feed the hours, earnings, funds and advances; the
 * figures stored on them are added up as they are. Gross pay is built from these sums and the
 * allowances, and net pay is what remains after the employee's EPF share and the advances. Absence
 * looks at every card, finished or not, and loans are reported beside the pay without changing it.
 * The current day comes in as an argument.
 */
import type { Allowance, EmployeeFields } from '../records/fields/employees'
import type { LoanFields, TimecardFields, TimecardFigures } from '../records/fields/payroll'
import { formatBusinessDateYmd } from '../time/time'
import { coversDay, type Days, listDatesInRange } from './dayOffs'
import { isCancelled, isPaid, recomputeLoanTotals, scheduleOf, summarizeLoans } from './loans'
import { allowancesOf } from './payTerms'
import { roundToCents, sumToCents } from './rounding'

interface DayOffEntry extends Days {
  dayoff_type: string
  status: string
  notes: string
}

/** One employee's records. All but the loans are those of the period. */
interface SalaryRecords {
  employee: EmployeeFields & { id?: number | null }
  period: { startDate: string; endDate: string }
  timecards: readonly TimecardFields[]
  /**
   * `created_at` is a moment, not a day; it is turned into a business date before it is shown or
   * sorted.
   */
  payments: readonly { advance_payment: number; notes?: string | null; created_at: string }[]
  dayOffs: readonly DayOffEntry[]
  loans: readonly LoanFields[]
}

/**
 * Taken from the function itself, so a figure added to the report reaches its type too.
 */
export type SalaryReport = ReturnType<typeof computeSalaryReport>

/** What older devices call the sum of a salary payment. The first that is there counts. */
export const ADVANCE_NAMES = ['advance_payment', 'amount', 'advance', 'salary_advance']

const isCompleted = ({ status }: TimecardFields) => String(status).toLowerCase() === 'clocked_out'
/**
 * A set, because two shifts on one date are one day worked.
 */
const daysOf = (cards: readonly TimecardFields[]) => new Set(cards.map(card => card.work_date))

/** Sums what the timecards say; no day's pay is worked out again. */
export function computeSalaryReport(records: SalaryRecords, today: string) {
  const { employee, period, timecards } = records
  // `filter` makes a new array, so sorting it leaves the caller's records in their order. The
  // order also matters to the allowances, where the last card of a day decides.
  const cards = timecards
    .filter(isCompleted)
    .sort((a, b) => `${a.work_date}${a.clock_in}`.localeCompare(`${b.work_date}${b.clock_in}`))
  const sum = (figure: keyof TimecardFigures) => sumToCents(cards, card => card[figure])
  const { dayoffs, ...absence } = absenceOf(records, today)
  const [workingHours, otHours] = [sum('working_hours'), sum('ot_hours')]
  const [regularPay, otPay, productEarnings] = [sum('regular_pay'), sum('ot_pay'), sum('product_earnings')]
  const { allowances, allowancesTotal } = summarizeAllowances(cards, employee)
  // Every part is already rounded to cents; rounding the sum again removes what floating point
  // adds to it.
  const grossPay = roundToCents(regularPay + otPay + productEarnings + allowancesTotal)
  const advances = advancesOf(records.payments, cards)
  const [epfEmployee, advanceDeduction] = [sum('epf_employee'), sumToCents(advances, one => one.amount)]
  // The company's EPF and ETF shares are reported under `employer` and do not lower the net pay.
  const totalDeduction = roundToCents(epfEmployee + advanceDeduction)
  // `breakHours` takes the break really deducted from a card and falls back to `break_hours` where
  // that is 0 or missing.
  return {
    employee,
    period,
    attendance: {
      ...{ ...absence, daysWorked: daysOf(cards).size, completedCount: cards.length, workingHours, otHours },
      totalHours: roundToCents(workingHours + otHours),
      breakHours: sumToCents(cards, card => Number(card.break_hours_deducted) || card.break_hours),
    },
    earnings: { regularPay, otPay, productEarnings, allowances, allowancesTotal, grossPay },
    deductions: { epfEmployee, advanceDeduction, totalDeduction, advances },
    employer: { epfCompany: sum('epf_company'), etfCompany: sum('etf_company') },
    dayoffs,
    loans: loansOf(records),
    netPay: roundToCents(grossPay - totalDeduction),
    dailyRows: cards,
  }
}

/** What some cards come to by themselves, whatever devices have stored on them. */
export function payOfTimecards(cards: readonly object[]) {
  // A card without a status is taken as still clocked in, so it adds nothing to hours or pay.
  const timecards = cards.map((card: Partial<TimecardFields>) => ({
    ...card,
    work_date: String(card.work_date ?? ''),
    status: card.status ?? 'clocked_in',
  }))
  // With no payments and an employee without terms, the net pay reflects just the cards: their
  // earnings and carried allowances less EPF and advances.
  const none = { payments: [], dayOffs: [], loans: [] }
  const period = { startDate: '', endDate: '' }
  const { attendance, earnings, netPay } = computeSalaryReport(
    { employee: {}, period, timecards, ...none },
    '',
  )
  return { hours: attendance.totalHours, grossPay: earnings.grossPay, netPay }
}

/** Those that the completed cards carry, once a day; where none does, the employee's own for the days he worked. */
function summarizeAllowances(cards: readonly TimecardFields[], employee: EmployeeFields) {
  const paidOf = (holder: { allowances?: unknown }): Allowance[] =>
    allowancesOf(holder)
      .filter(({ amount }) => amount > 0)
      .map(({ name, amount }) => ({ name: name || 'Allowance', amount }))
  // A later card of the same date replaces the earlier one in the map, so a day's allowances are
  // not paid twice. An empty list on a card still counts as carried and keeps the employee's own
  // allowances out.
  const byDay = new Map(cards.filter(card => card.allowances).map(card => [card.work_date, paidOf(card)]))
  const carried = [...byDay.values()].flat()
  // Leave days are taken from a month of 30, so 4 give 26. At least 1 is kept, since the amount is
  // divided by it.
  const workDays = Math.max(1, 30 - (Number(employee.leave_per_month) || 0))
  // Carried amounts are for a day and are summed by name. The employee's own are for a month and
  // are shared out: 3000 over 26 working days with 13 worked gives 1500.
  const allowances =
    byDay.size > 0
      ? [...new Set(carried.map(({ name }) => name))].map(name => ({
          name,
          amount: sumToCents(carried, one => one.name === name && one.amount),
        }))
      : paidOf(employee).map(({ name, amount }) => ({
          name,
          amount: roundToCents((amount * daysOf(cards).size) / workDays),
        }))
  return { allowances, allowancesTotal: sumToCents(allowances, one => one.amount) }
}

/** The newest first. What a manual entry paid out is an advance of its day. */
function advancesOf(payments: SalaryRecords['payments'], cards: readonly TimecardFields[]) {
  const paid = payments.map(({ advance_payment, notes, created_at }) => ({
    amount: roundToCents(advance_payment),
    notes: notes ?? '',
    date: formatBusinessDateYmd(created_at),
  }))
  // Completed cards alone arrive here, so an advance on an open card is not deducted yet. Zero,
  // negative and unreadable amounts are passed over.
  const entered = cards
    .filter(card => Number(card.advance) > 0)
    .map(card => ({ amount: roundToCents(card.advance), notes: 'Manual time entry', date: card.work_date }))
  // Dates in year-month-day form sort correctly as text. On the same day payments stay ahead of
  // manual entries, as the sort is stable.
  return [...paid, ...entered].sort((a, b) => b.date.localeCompare(a.date))
}

/** A day on which he is still clocked in is no day off, and neither is one that has not come yet. */
function absenceOf({ period: { startDate, endDate }, timecards, dayOffs }: SalaryRecords, today: string) {
  // Takes all timecards and not just the completed ones, so that an open shift also marks its day
  // as present.
  const present = daysOf(timecards)
  const away = listDatesInRange(startDate, endDate < today ? endDate : today).filter(day => !present.has(day))
  // A cancelled entry no longer covers its days; without a card they come back below as days
  // without a record.
  const recorded = dayOffs.filter(one => !isCancelled(one))
  const unrecorded = away
    .filter(day => !recorded.some(one => coversDay(one, day)))
    .map(day => ({
      ...{ start_date: day, end_date: day, dayoff_type: 'day_off', status: 'no_record' },
      notes: 'No attendance record — counted as day off',
    }))
  // `dayOffDays` counts dates inside the period, whereas `dayoffs` lists whole entries, which may
  // begin before it or cover several days. The two need not agree.
  return {
    dayOffDays: away.length,
    noRecordDayOffCount: unrecorded.length,
    dayoffs: [...recorded, ...unrecorded].sort((a, b) => a.start_date.localeCompare(b.start_date)),
  }
}

/** Only listed: a paid installment is among the advances already. Of a cancelled loan nothing is due any more. */
function loansOf({ period: { startDate, endDate }, loans }: SalaryRecords) {
  // Plain text comparison works because the dates are year-month-day; both ends count.
  const isInPeriod = (day: string | null) => day !== null && day >= startDate && day <= endDate
  const totals = loans.map(loan => recomputeLoanTotals(loan, scheduleOf(loan)))
  // Paid installments of a cancelled loan stay, unpaid ones go. A row is listed if its due date or
  // its payment falls in the period, so an installment due last month and paid in this one appears
  // here.
  const installments = totals
    .flatMap(loan => loan.repayments.filter(row => isPaid(row) || !isCancelled(loan)))
    .map(row => ({ ...row, paid_at: formatBusinessDateYmd(row.paid_at ?? row.payment_date ?? '') || null }))
    .filter(row => isInPeriod(row.due_date) || isInPeriod(row.paid_at))
  // These totals cover every loan given, whatever the period.
  const { activeCount, outstandingTotal } = summarizeLoans(totals)
  return {
    installments,
    dueAmount: sumToCents(installments, row => !isPaid(row) && row.amount),
    paidAmount: sumToCents(installments, row => isPaid(row) && row.amount),
    activeLoans: activeCount,
    outstandingTotal,
  }
}
