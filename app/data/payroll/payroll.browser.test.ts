/*
 * Runs the payroll functions against the real browser storage, with one employee, Asha, filled in
 * before each test. The tests cover how payments fall into business days, how paying a loan leaves
 * an advance behind, and how a day off moves through its states. The last two concern the salary
 * report: when it must refuse, and whose timecards it counts.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { signIn } from '../../auth/testing'
import { contents, fill, row } from '../../storage/commits/testing'
import { setComingSource } from '../../storage/live/useRecordsComing'
import { withoutOfflineDB } from '../../storage/testing'
import { approveDayOff, cancelDayOff, createDayOff, getLocalDayOffs, updateDayOff } from './dayOffs'
import { cancelLoan, createLoan, getLocalLoans, payLoanInstallment } from './loans'
import { createSalaryPayment, getLocalSalaryPayments } from './salaryPayments'
import { buildSalaryReport } from './salaryReport'

beforeEach(async () => {
  await withoutOfflineDB()
  signIn()
  await fill({ tables: [row('employees', 1, { name: 'Asha' })] })
})

test('payments are listed by business day, and deleted ones nowhere', async () => {
  // The id doubles as the amount, so each payment can be told apart.
  const payment = (id: number, created_at: string, fields = {}) =>
    row('salary_payments', id, { employee_id: 1, advance_payment: id, created_at, ...fields })
  // The business day begins at 18:30 UTC. Payment 2 is one second too early for 1 March, payment 3
  // is its first moment, and payment 5 already belongs to 1 April.
  await fill({
    tables: [
      payment(2, '2025-02-28T18:29:59.000Z'),
      payment(3, '2025-02-28T18:30:00.000Z'),
      payment(4, '2025-03-10T08:00:00.000Z', { deleted_at: '2025-03-11T08:00:00.000Z' }),
      payment(5, '2025-03-31T18:30:00.000Z'),
    ],
  })
  const march = { start: '2025-03-01', end: '2025-03-31' }
  // With and without an employee the rows are read in different ways, and both must leave out the
  // deleted payment.
  for (const asked of [march, { ...march, employee: { id: 1 } }])
    expect(await getLocalSalaryPayments(asked)).toMatchObject([{ id: 3 }])
})

test('an advance takes its time along, so that a late sync does not move it into the next month', async () => {
  const { created_at } = await createSalaryPayment(1, 500)
  // The outbox entry must carry the same time as the returned record.
  expect((await contents()).outbox).toMatchObject([{ data: { created_at } }])
})

test('two presses pay an installment once, and a refusal leaves no payment', async () => {
  const loan = await createLoan({ employee: 1, principal_amount: 900, installment_count: 3, notes: 'Bike' })
  // 900 in three parts makes installments of 300, so 301 would be an increase.
  await expect(payLoanInstallment(loan, 'inst1', 301)).rejects.toThrow('Increase not allowed')
  // One of the two is expected to be refused, which `Promise.all` would turn into a failure of the
  // test.
  await Promise.allSettled([payLoanInstallment(loan, 'inst1', 200), payLoanInstallment(loan, 'inst1', 200)])
  await cancelLoan(loan)
  await expect(payLoanInstallment(loan, 'inst2')).rejects.toThrow('Cannot pay a cancelled loan')
  expect(await getLocalSalaryPayments({})).toMatchObject([
    { advance_payment: 200, employee_id: 1, notes: 'Loan installment #1 — Asha (Bike)' },
  ])
  // Cancelling keeps the totals: 900 less the 200 paid leaves 700.
  expect(await getLocalLoans()).toMatchObject([{ paid_amount: 200, outstanding_amount: 700 }])
})

test('a day off notes its first approver, keeps its status in an edit, and is not approved once cancelled', async () => {
  const dayOff = await createDayOff({ employee: 1, start_date: '2025-02-25', notes: 'Wedding' })
  await approveDayOff(dayOff, 'Bina')
  await approveDayOff(dayOff, 'Amal')
  // Only the end is given, so it is checked against the stored start of 25 February.
  await expect(updateDayOff(dayOff, { end_date: '2025-02-24' })).rejects.toThrow('End date cannot be before')
  await updateDayOff(dayOff, { end_date: '2025-03-05' })
  // The span starts in February but reaches into March, so it is found. Amal's approval has added
  // no second line.
  expect(await getLocalDayOffs({ start: '2025-03-01', end: '2025-03-31' })).toMatchObject([
    { status: 'approved', notes: 'Wedding\nApproved by Bina' },
  ])
  await cancelDayOff(dayOff)
  await expect(approveDayOff(dayOff, 'Bina')).rejects.toThrow('Cannot approve a cancelled day off')
})

test('no pay is worked out while advances and timecards are still on their way to a new device', async () => {
  // Says that records are still coming for whatever is asked about except goods, and so for the
  // books that the report needs.
  setComingSource(async records => records !== 'goods')
  // The source outlives the test, so it is put back for those that follow.
  onTestFinished(() => setComingSource(async () => false))
  const report = buildSalaryReport({ id: 1 }, '2026-03-01', '2026-03-31')
  await expect(report).rejects.toThrow('still on their way')
})

test("nobody is paid for a colleague's day that also names him by his local id", async () => {
  const day = { work_date: '2026-03-02', status: 'clocked_out', regular_pay: 2000 }
  // The server id points to employee 3 and the local id to Asha. The server id has to win, or she
  // would earn the 2000.
  await fill({ tables: [row('timecards', 2, { ...day, employee_id: 3, employee_local_id: 'asha' })] })
  await fill({ tables: [row('employees', 1, { name: 'Asha', local_id: 'asha' })] })
  const report = await buildSalaryReport({ id: 1, local_id: 'asha' }, '2026-03-01', '2026-03-31')
  expect(report.netPay).toBe(0)
})
