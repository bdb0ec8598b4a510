import { expect, test } from 'vitest'
import { hire } from '../accounts/testing'
import { pushingShop } from '../sync/push/testing'
import { unique } from '../testing'

test('a PIN opens the till, approves what its owner may do, and cannot be guessed', async () => {
  const { owner, server, push, businessId, branchId } = await pushingShop()
  const addCashier = async (fields: object) => {
    const local_id = unique('employee')
    const data = { name: 'Asha', is_pos_cashier: true, pos_cashier_pin: '4711', ...fields }
    const answer = await push([{ entity: 'employee', action: 'create', local_id, data }])
    return answer.new_ids[local_id] as number
  }
  const staff = await hire(server, businessId, branchId, 'cashier')
  const check = (employee_id: number, pin: string, required_action?: string) =>
    staff.call('POST', '/api/v1/employees/verify-cashier-pin', { employee_id, pin, required_action })
  const asha = await addCashier({ pos_allow_refund: true, linked_user_id: owner.person.id })

  expect(await check(asha, '4711')).toMatchObject({
    status: 200,
    body: { success: true, employee_id: asha, linked_user_id: owner.person.id, name: 'Asha' },
  })
  const approvals = ['refund', 'exchange', 'discount', 'employees_admin', 'anything']
  const answers = await Promise.all(approvals.map(action => check(asha, '4711', action)))
  expect(answers.map(({ status }) => status)).toEqual([200, 403, 403, 403, 403])

  for (const others of [{ status: 'INACTIVE' }, { is_pos_cashier: false }]) {
    expect((await check(await addCashier(others), '4711')).status).toBeGreaterThan(400)
  }

  for (let misses = 0; misses < 10; misses++)
    expect(await check(asha, '0000')).toMatchObject({ status: 403, body: { detail: 'Invalid PIN' } })
  expect(await check(asha, '4711')).toMatchObject({ status: 429 })
})
