import { expect, test } from 'vitest'
import { generateEmployeeQrCode, isCardOf } from '../../common/staff/cardCodes'
import { hire } from '../accounts/testing'
import { writeRecords } from '../records/write'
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

  const right = await Promise.all(Array.from({ length: 15 }, () => check(asha, '4711')))
  expect(right.filter(({ status }) => status !== 200)).toEqual([])
  for (let misses = 0; misses < 10; misses++)
    expect(await check(asha, '0000')).toMatchObject({ status: 403, body: { detail: 'Invalid PIN' } })
  expect(await check(asha, '4711')).toMatchObject({ status: 429 })
})

test('the code of a card that approves is read by staff managers alone, and lies on no other device', async () => {
  const { owner, server, push, stored, businessId, branchId } = await pushingShop()
  const clerk = await hire(server, businessId, branchId, 'cashier')
  const member = (await stored('business_users')).find(({ user_id }) => user_id === clerk.person.id)
  await writeRecords(server.database, businessId, records =>
    records.update('user_permissions', { business_id: businessId, id: Number(member?.id) }, { items: [] }),
  )
  const [code, local_id] = [generateEmployeeQrCode(), unique('employee')]
  const data = { name: 'Asha', is_pos_cashier: true, is_cashier_admin: true, qr_code: code }
  const { new_ids } = await push([{ entity: 'employee', action: 'create', local_id, data }])
  const [asha] = await stored('employees')
  expect(JSON.stringify(asha)).not.toContain(code)
  expect(isCardOf(asha ?? {}, code)).toBe(true)

  const path = `/api/v1/employees/${new_ids[local_id]}/card`
  expect(await owner.call('GET', path)).toMatchObject({ status: 200, body: { code } })
  expect((await clerk.call('GET', path)).status).toBe(403)
})
