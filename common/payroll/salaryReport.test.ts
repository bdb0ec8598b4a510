/*
 * Checks the salary report and the search for doubled shifts on small hand-made records. Each
 * report gets its "today" as an argument, so the results do not depend on the clock.
 */
import { expect, test } from 'vitest'
import type { TimecardFields } from '../records/fields/payroll'
import { findDoubledDays } from './doubledShifts'
import { computeSalaryReport } from './salaryReport'

const card = (day: number, fields: Partial<TimecardFields> = {}): TimecardFields => ({
  work_date: `2025-03-${String(day).padStart(2, '0')}`,
  status: 'clocked_out',
  ...fields,
})
/**
 * Given records replace the defaults as a whole, so `employee: {}` also removes the allowance and
 * the leave. The default "today" lies after the period, which makes all of March count.
 */
const reportOf = (records: Partial<Parameters<typeof computeSalaryReport>[0]>, today = '2025-04-10') =>
  computeSalaryReport(
    {
      employee: { allowances: [{ name: 'Meals', amount: 3000 }], leave_per_month: 4 },
      period: { startDate: '2025-03-01', endDate: '2025-03-31' },
      ...{ timecards: [], payments: [], dayOffs: [], loans: [], ...records },
    },
    today,
  )

// Day 1 has two cards but pays its 100 once, and with day 2 that makes 200. Without carried
// allowances, 13 days of 30 - 4 = 26 earn half of 3000.
test('allowances count once a day, and follow the days worked where no card carries any', () => {
  const allowances = [{ name: 'Bus', amount: 100 }]
  const carried = [card(1, { allowances }), card(1, { allowances }), card(2, { allowances }), card(3)]
  expect(reportOf({ timecards: carried }).earnings.allowances).toEqual([{ name: 'Bus', amount: 200 }])
  const bare = Array.from({ length: 13 }, (_, index) => card(index + 1))
  expect(reportOf({ timecards: bare }).earnings.allowancesTotal).toBe(1500)
})

test('days off end today, and leave out a day on which he is still clocked in', () => {
  const leave = { dayoff_type: 'leave', notes: '' }
  const dayOffs = [
    { ...leave, start_date: '2025-02-25', end_date: '2025-03-02', status: 'pending' },
    { ...leave, start_date: '2025-03-03', end_date: '2025-03-03', status: 'cancelled' },
  ]
  // March 1 and 2 fall under the pending leave. The cancelled one leaves March 3 without a record,
  // and March 4 and 5 have cards, so 3 days are off.
  const report = reportOf({ dayOffs, timecards: [card(4), card(5, { status: 'clocked_in' })] }, '2025-03-05')
  expect(report.attendance).toMatchObject({ daysWorked: 1, dayOffDays: 3, noRecordDayOffCount: 1 })
  expect(report.dayoffs.map(one => one.start_date)).toEqual(['2025-02-25', '2025-03-03'])
})

test('an advance on a card is deducted, a payment has its business day, and a cancelled loan is not due', () => {
  const loan = { principal_amount: 900, installment_count: 3, due_date: '2025-03-15' }
  const report = reportOf({
    employee: {},
    timecards: [card(2, { regular_pay: 800, epf_employee: 64, advance: 100 })],
    payments: [{ advance_payment: 50, created_at: '2025-02-28T19:00:00.000Z' }],
    loans: [loan, { ...loan, status: 'cancelled' }],
  })
  // 19:00 UTC on February 28 is already March 1 in business time.
  expect(report.deductions.advances.map(one => one.date)).toEqual(['2025-03-02', '2025-03-01'])
  // 800 - 64 EPF - 100 on the card - 50 paid = 586. The loan's 300 is listed and not deducted.
  expect(report.netPay).toBe(586)
  expect(report.loans).toMatchObject({ dueAmount: 300, activeLoans: 1, outstandingTotal: 900 })
})

test('hours that two devices have stored are found, and shifts that follow one another are not', () => {
  const shift = (day: number, from: string, to: string | null) =>
    card(day, { clock_in: `2025-03-0${day}T${from}Z`, clock_out: to && `2025-03-0${day}T${to}Z` })
  // Day 1 has shifts that touch at noon, day 2 has two that overlap, and day 3 has one still open
  // when the next begins.
  const cards = [
    ...[shift(1, '08:00:00', '12:00:00'), shift(1, '12:00:00', '17:00:00')],
    ...[shift(2, '08:00:00', '17:00:00'), shift(2, '07:58:00', '12:00:00')],
    ...[shift(3, '08:00:00', null), shift(3, '09:00:00', '10:00:00')],
  ]
  expect(findDoubledDays(cards)).toEqual(['2025-03-02', '2025-03-03'])
})
