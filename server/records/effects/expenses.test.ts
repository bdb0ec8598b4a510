import { expect, test } from 'vitest'
import { pushingShop, type Sent } from '../../sync/push/testing'

const create = (entity: string, data: Sent['data']): Sent => ({
  entity,
  action: 'create',
  local_id: entity,
  data,
})
const employee = create('employee', { name: 'Asha' })
const payment = create('salary_payment', { employee_local_id: 'employee', advance_payment: 500 })
const expense = create('expense', {
  category: 'Salary',
  amount: 500,
  salary_payment_ref: 'temp-salary_payment',
})
const edit = (data: Sent['data']): Sent => ({ ...expense, action: 'update', data })
const deletion: Sent = { ...expense, action: 'delete', data: {} }

test('a salary finds its payment and its employee, all made without a network', async () => {
  const { push, stored } = await pushingShop()
  const { new_ids } = await push([employee, payment, expense])
  expect(await stored('expenses')).toMatchObject([
    { salary_payment_ref: new_ids.salary_payment, employee_id: new_ids.employee },
  ])
})

test.each<[string, Sent[], number]>([
  ['stays through an edit', [payment, expense, edit({ amount: 600 })], 1],
  ['stays when it comes after the expense', [expense, payment], 1],
  ['goes with the expense', [expense, payment, deletion], 0],
  ['goes when it comes after the deletion', [expense, deletion, payment], 0],
  ['goes when the expense is no salary any more', [payment, expense, edit({ salary_payment_ref: null })], 0],
])('the payment %s', async (_, changes, left) => {
  const { push, stored } = await pushingShop()
  for (const change of changes) expect((await push([change])).errors).toEqual([])
  expect(await stored('salary_payments')).toHaveLength(left)
})
