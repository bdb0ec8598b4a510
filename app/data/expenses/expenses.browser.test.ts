/*
 * Tests the expense writes, lists and note suggestions on real browser storage. Each test starts
 * with emptied storage, a signed-in user, a register that has been open for two hours, and
 * employee 7. They call the functions that the app uses, then look at the records or at the
 * outbox.
 */
import { beforeEach, expect, test } from 'vitest'
import { getCurrentUserContext } from '../../auth/scope'
import { signIn } from '../../auth/testing'
import { contents, expectAllOrNothing, fill, row } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { listRecords } from '../records/listRecords'
import { listExpenses } from './expenses'
import { createExpense, deleteExpense, updateExpense } from './expenseWrites'
import { addExpenseNotesToHistory, buildExpenseNoteSuggestions, listExpenseNotes } from './notes'

const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString()
/**
 * The payee's name is shorter than that of the stored employee 7, which shows whose name a list
 * gives.
 */
const salary = { category: 'Salary', amount: 500, notes: '', payee: { id: 7, name: 'Asha' } }
const advances = async () => (await listRecords('salary_payments')).map(one => one.advance_payment)

// Signing in must come before the register is made, whose `cashier_id` is taken from the user's
// context.
beforeEach(async () => {
  localStorage.clear()
  await withoutOfflineDB()
  signIn()
  const register = {
    register_number: 'REG-1',
    opened_at: hoursAgo(2),
    status: 'open',
    cashier_id: (await getCurrentUserContext()).user_id,
  }
  await fill({ tables: [row('cash_registers', 12, register), row('employees', 7, { name: 'Asha Perera' })] })
})

test('a salary and its payment are made, changed and deleted together or not at all', async () => {
  await expectAllOrNothing(() => createExpense(salary), 3)
  const [expense] = await listExpenses()
  if (!expense) throw new Error('no expense')
  expect(expense).toMatchObject({ employee_id: 7, supplier_id: null, employee_name: 'Asha Perera' })
  await expectAllOrNothing(() => updateExpense(expense, { amount: 600 }), 3)
  expect(await advances()).toEqual([600])
  await updateExpense(expense, { category: 'Others' })
  expect(await advances()).toEqual([])
  // The former payment was removed, so a new one is made. It gets 600 because the expense kept its
  // amount and this edit names none.
  await updateExpense(expense, { category: 'Salary', payee: salary.payee })
  expect(await advances()).toEqual([600])
  await expectAllOrNothing(() => deleteExpense(expense), 3)
  expect(await advances()).toEqual([])
  expect((await contents()).outbox).toEqual([])
})

test('an expense that turns out to be a salary comes off the pay of the month in which it was paid', async () => {
  // 900 hours are 37.5 days, more than any month has, so the expense always lies in an earlier
  // month than the edit.
  const expense_date = hoursAgo(900)
  await fill({ tables: [row('expenses', 5, { category: 'Others', amount: 500, expense_date })] })
  await updateExpense({ id: 5 }, { category: 'Salary', payee: salary.payee })
  expect(await listRecords('salary_payments')).toMatchObject([{ created_at: expense_date }])
  const [payment] = (await contents()).outbox.filter(({ entity }) => entity === 'salary_payment')
  expect(payment?.data).toMatchObject({ created_at: expense_date })
})

test('an older salary finds its payment, but never one that a loan or another expense owns', async () => {
  const paid = { category: 'Salary', employee_id: 7, amount: 500 }
  const payment = (id: number) =>
    row('salary_payments', id, {
      employee_id: 7,
      advance_payment: 500,
      local_id: `p${id}`,
      updated_at: hoursAgo(9 - id),
    })
  // Payment 3 is the newest, but the loan names it by its local id; payment 2 belongs to expense
  // 5. That leaves payment 1 for expense 6, although it is the oldest.
  await fill({
    tables: [
      ...[1, 2, 3].map(payment),
      row('employee_loans', 4, { repayments: JSON.stringify([{ advance_payment_ref: 'temp-p3' }]) }),
      row('expenses', 5, { ...paid, salary_payment_ref: 2 }),
      row('expenses', 6, paid),
    ],
  })
  expect(await updateExpense({ id: 6 }, { amount: 50 })).toMatchObject({ salary_payment_ref: 1 })
  expect(await advances()).toEqual([50, 500, 500])
})

// The register was opened two hours ago. An expense of one hour ago falls into its session and
// gets its number; one of 30 hours ago is older and stays without.
test.each([
  [1, 'REG-1'],
  [30, undefined],
])('an expense without a register, %i hours old, is in %s after an edit', async (hours, register) => {
  await fill({ tables: [row('expenses', 5, { amount: 10, expense_date: hoursAgo(hours) })] })
  expect((await updateExpense({ id: 5 }, { notes: 'Tea' })).register_number).toBe(register)
})

test('the latest five notes are offered, and older ones as they are typed', async () => {
  await createExpense({ category: 'Others', amount: 1, notes: 'Tea and buns' })
  // The last ' a ' is trimmed and takes the place of 'A' at the front, so 'tea' comes sixth. It is
  // not suggested, being the same as the query but for capitals.
  for (const note of ['tea', 'A', 'B', 'C', 'Teapot', 'E', ' a ']) addExpenseNotesToHistory(note)
  expect(buildExpenseNoteSuggestions(await listExpenseNotes(), 'TEA')).toEqual({
    recent: ['a', 'E', 'Teapot', 'C', 'B'],
    suggestions: ['Tea and buns'],
  })
})
