/*
 * Checks how a loan is split into installments, how one of them is lowered, how two devices'
 * changes are merged and which installments count as past due. The cases share one loan of 1,000
 * in three parts and the schedule built from it. The helpers return new lists and leave that
 * schedule as it is, so each case starts from the same rows.
 */
import { expect, test } from 'vitest'
import type { Repayment } from '../records/fields/payroll'
import {
  buildInstallmentSchedule,
  countPastDueInstallments,
  lowerInstallment,
  mergeLoan,
  scheduleOf,
} from './loans'

const terms = { principal_amount: 1000, installment_count: 3, due_date: '2025-01-31' }
const rows = buildInstallmentSchedule(terms)
const told = (list: Repayment[]) =>
  list.map(row => `${row.amount}${row.status === 'paid' ? ' paid' : ''}`).join(', ')
const paying = (list: Repayment[], id: string) =>
  list.map((row): Repayment => (row.id === id ? { ...row, status: 'paid' } : row))

// Shares are rounded to the cent and the last takes the rest. 0.06 in four would be 0.015 each,
// rounded up to 0.02, so three shares use it up and the fourth is 0. A repayment without status or
// type is a sum paid: 400 covers one installment of 333.33, and the remaining 66.67 marks no
// other.
test.each([
  [terms, '333.33, 333.33, 333.34'],
  [{ principal_amount: 0.06, installment_count: 4 }, '0.02, 0.02, 0.02, 0'],
  [{ principal_amount: 0.03, installment_count: 5 }, '0.01, 0.01, 0.01, 0, 0'],
  [{ ...terms, repayments: '[{"amount":400}]' }, '333.33 paid, 333.33, 333.34'],
  [{ ...terms, paid_amount: 666.66 }, '333.33 paid, 333.33 paid, 333.34'],
  [{ ...terms, due_date: '+275760-09' }, '333.33, 333.33, 333.34'],
])('the schedule of %j', (loan, expected) => {
  expect(told(scheduleOf(loan))).toBe(expected)
})

test('no stored number of installments makes more rows than a loan can have', () => {
  expect(scheduleOf({ ...terms, installment_count: 1e308 })).toHaveLength(600)
})

test('a due day that a month lacks runs over into the next', () => {
  // Each date is counted from the first one and not from the row before, so the third is back on
  // the 31st.
  expect(rows.map(row => row.due_date)).toEqual(['2025-01-31', '2025-03-03', '2025-03-31'])
})

test('an installment can only be lowered, at the cost of the later ones', () => {
  // The 33.33 taken off is split into 16.67 and 16.66, which brings both later rows to 350.
  expect(told(lowerInstallment(rows, 'inst1', 300))).toBe('300, 350, 350')
  // 333.331 rounds to the amount already there, so the very same array comes back.
  expect(lowerInstallment(rows, 'inst1', 333.331)).toBe(rows)
  expect(() => lowerInstallment(rows, 'inst1', 333.34)).toThrow('Increase not allowed')
  expect(() => lowerInstallment(rows, 'inst3', 1)).toThrow('No later installments')
  expect(() => lowerInstallment(paying(rows, 'inst1'), 'inst1', 1)).toThrow('Cannot edit a paid installment')
})

const paid = (id: string) => ({ repayments: paying(rows, id), amount_edits: 0 })
/**
 * The higher amount_edits marks this side as the one that knows the newer amounts.
 */
const lowered = (id: string) => ({ repayments: lowerInstallment(rows, id, 300), amount_edits: 1 })

// The rows must add up to 1,000 again. In the second case the paid 333.33 wins over the lowered
// 300, and the two rows of 350 shrink to share 666.67. In the last case all three are paid but
// give only 966.67, so a row for the missing 33.33 is added.
test.each([
  [paid('inst1'), lowered('inst2'), '333.33 paid, 300, 366.67'],
  [paid('inst1'), lowered('inst1'), '333.33 paid, 333.34, 333.33'],
  [paid('inst3'), lowered('inst1'), '308.33, 358.33, 333.34 paid'],
  [paid('inst1'), paid('inst2'), '333.33 paid, 333.33 paid, 333.34'],
  [
    { repayments: paying(paying(rows, 'inst1'), 'inst3'), amount_edits: 0 },
    { ...lowered('inst2'), repayments: paying(lowered('inst2').repayments, 'inst2') },
    '333.33 paid, 300 paid, 333.34 paid, 33.33',
  ],
])('two devices change a loan, in either order (%#)', (one, other, expected) => {
  expect(told(mergeLoan({ ...terms, ...one }, other).repayments)).toBe(expected)
  expect(told(mergeLoan({ ...terms, ...other }, one).repayments)).toBe(expected)
})

test('an installment is past due from the day after, while its loan runs, also of a loan without a schedule', () => {
  const repayments = JSON.stringify([
    { status: 'paid', due_date: '2026-02-04' },
    { status: 'due', due_date: '2026-03-04' },
    { status: 'due', due_date: '2026-03-05' },
    { status: 'due', due_date: null },
  ])
  const count = (...loans: Parameters<typeof countPastDueInstallments>[0]) =>
    countPastDueInstallments(loans, '2026-03-05')
  expect(count({ repayments }, { repayments, status: 'cancelled' })).toBe(1)
  // Without stored rows the schedule is worked out: 300 each on 5 January, February and March. The
  // paid 300 covers January, and March falls due today, so only February counts.
  const older = { principal_amount: 900, installment_count: 3, due_date: '2026-01-05', paid_amount: 300 }
  expect(count(older)).toBe(1)
})
