/*
 * Runs the employee functions against a fresh browser database, looking both at the stored rows
 * and at the outbox of changes waiting for the server. Covered are PINs, who may change an
 * approver, work days, clocked-in staff, card codes and the ways to find timecards. Refusals are
 * checked along with what they leave behind.
 */
import { beforeEach, expect, test } from 'vitest'
import { signIn } from '../../auth/testing'
import { contents, fill, row } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { getLocalEmployeeByQrCode, getLocalEmployees, searchEmployees } from './employees'
import { createEmployee, ensureEmployeeQrCode, updateEmployee } from './employeeWrites'
import { listOpenTimecards, listRowsOfEmployee, listTimecardsOfDays } from './payrollRows'

// The database is taken away before signing in, so nothing from an earlier test is left.
beforeEach(async () => {
  await withoutOfflineDB()
  signIn()
})

test('the last word on a PIN goes out with the waiting create, and lies on no record', async () => {
  const waiting = async () => (await contents()).outbox.map(({ data }) => data)
  await expect(createEmployee({ name: 'Asha' }, '12a4')).rejects.toThrow('Cashier PIN must be 4 digits')
  const asha = await createEmployee({ name: 'Asha' }, '1111')
  // Null takes the PIN away. The list still has one entry, because the edit is folded into the
  // waiting create and its two PIN fields replace the earlier ones.
  await updateEmployee(asha, {}, null)
  expect(await waiting()).toMatchObject([{ pos_cashier_pin: null, clear_pos_cashier_pin: true }])
  // The blanks are trimmed, and the clear flag must go back to false or the new PIN would be sent
  // together with an order to remove it.
  await updateEmployee(asha, {}, ' 4711 ')
  expect(await waiting()).toMatchObject([{ pos_cashier_pin: '4711', clear_pos_cashier_pin: false }])
  expect((await contents()).tables[0]).not.toHaveProperty('pos_cashier_pin')
})

test('whoever is neither owner nor admin edits an approver, and none of what he approves with', async () => {
  // Asha can approve at the till, and Bina, who has none of these fields, cannot.
  const asha = { name: 'Asha', is_pos_cashier: 1, is_cashier_admin: 1, pos_cashier_pin_hash: 'hash' }
  await fill({ tables: [row('employees', 7, asha), row('employees', 8, { name: 'Bina' })] })
  signIn({ role: 'manager' })
  const refusal = 'Only the owner or an admin decides'
  await expect(updateEmployee(7, {}, '0000')).rejects.toThrow(refusal)
  await expect(updateEmployee(7, { status: 'inactive' })).rejects.toThrow(refusal)
  await expect(updateEmployee(8, { is_pos_cashier: 1 })).rejects.toThrow(refusal)
  await expect(ensureEmployeeQrCode(7)).rejects.toThrow(refusal)
  await expect(createEmployee({ name: 'Chamara', pos_allow_refund: 1 })).rejects.toThrow(refusal)
  // The position has nothing to do with approving, so a manager may change it even on an approver.
  expect(await updateEmployee(7, { position: 'Cook' })).toMatchObject({ ...asha, position: 'Cook' })
  expect(await updateEmployee(8, { status: 'inactive' }, null)).toMatchObject({ status: 'inactive' })
  // Just the two edits that went through; the five refused calls left nothing waiting.
  expect((await contents()).outbox).toHaveLength(2)
})

test('an edit is held against the work day that is stored', async () => {
  const asha = await createEmployee({ name: 'Asha', ot_mode: 'custom', calculate_ot_after: 9 })
  // The patch holds only the regular hours. It is refused because it is checked together with the
  // stored overtime limit of 9, which is below 10.
  await expect(updateEmployee(asha, { regular_work_hours: 10 })).rejects.toThrow('at least 10 hours')
})

test('whoever is clocked in is not switched to inactive', async () => {
  const people = [row('employees', 7, { name: 'Asha' }), row('employees', 8, { name: 'Bina' })]
  const card = { work_date: '2026-03-05', status: 'clocked_in', employee_id: 7 }
  await fill({ tables: [...people, row('timecards', 1, card)] })
  await expect(updateEmployee(7, { status: 'inactive' })).rejects.toThrow('Asha is clocked in')
  // Being clocked in blocks only the switch to inactive, not other edits.
  await updateEmployee(7, { status: 'active', position: 'Cook' })
  expect(await updateEmployee(8, { status: 'inactive' })).toMatchObject({ status: 'inactive' })
})

test('a missing code is given once, and finds him; a search reads names and jobs', async () => {
  const others = [
    row('employees', 2, { name: 'Bina', position: 'Planner' }),
    row('employees', 3, { name: 'Amal' }),
  ]
  await fill({ tables: [row('employees', 1, { name: 'Joanne', qr_code: 'E-1' }), ...others] })
  // Started together, so both must end with the same code instead of the later one replacing the
  // earlier.
  const [first, second] = await Promise.all([ensureEmployeeQrCode(1), ensureEmployeeQrCode(1)])
  expect(second.qr_code).toBe(first.qr_code)
  // The blank after the code must not keep him from being found.
  expect(await getLocalEmployeeByQrCode(`${first.qr_code} `)).toMatchObject({ name: 'Joanne' })
  // Case does not matter: "ANN" is in Joanne's name and in Bina's job, Planner, but nowhere in
  // Amal.
  expect(searchEmployees(await getLocalEmployees(), 'ANN')).toMatchObject([
    { name: 'Bina' },
    { name: 'Joanne' },
  ])
})

test('timecards are found by employee, by day and while they are open', async () => {
  // Clocked out and of employee 7, unless the fields say otherwise.
  const card = (id: number, work_date: string, fields: object) =>
    row('timecards', id, { work_date, status: 'clocked_out', employee_id: 7, ...fields })
  await fill({
    tables: [
      card(1, '2026-02-28', { status: 'clocked_in', employee_local_id: 'asha' }),
      card(2, '2026-03-01', { employee_id: null, employee_local_id: 'asha' }),
      card(3, '2026-03-31', { employee_id: 8 }),
      card(4, '2026-03-05', { deleted_at: '2026-03-06T00:00:00.000Z' }),
      card(5, '2026-03-05', { branch_id: 9 }),
    ],
  })
  const lists = await Promise.all([
    listRowsOfEmployee('timecards', { id: 7, local_id: 'asha' }),
    listTimecardsOfDays('2026-03-01', '2026-03-31'),
    listOpenTimecards(),
  ])
  // Card 1 fits the employee by both ids and is listed once; card 2 is found by the local id
  // alone. Both ends of the month count, so 2 and 3 are in it. Card 1 is open although it is from
  // February. The deleted card 4 and card 5 of another branch are in no list.
  expect(lists.map(list => list.map(({ id }) => id))).toEqual([[1, 2], [2, 3], [1]])
})
