/*
 * Exercises the choice of a register as pure functions over short lists, with no database. Rows
 * made by `register` are open and belong to `shop` unless their fields overrule it, so a case
 * states only what sets it apart. The tests go from the filter of open registers to the lookup by
 * user and then by cashier.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { findRegisterOfCashier, findRegisterOfUser, openRegistersOf } from './openRegisters'
import type { RegisterSession } from './session'

// Every key gets the same answer, so a register that names 'this-till' counts as opened here and
// one that names 'phone' does not.
beforeEach(() => void vi.stubGlobal('localStorage', { getItem: () => 'this-till' }))

const shop = { business_id: 1, branch_id: 2 }
const register = (register_number: string, fields: Partial<RegisterSession> = {}): RegisterSession => ({
  register_number,
  status: 'open',
  ...shop,
  ...fields,
})

test('only open registers of this very branch are open here', () => {
  const registers = [
    register('open'),
    register('closed', { closed_at: '2026-03-01T09:30:00.000Z' }),
    register('deleted', { deleted_at: '2026-03-01T09:30:00.000Z' }),
    register('elsewhere', { branch_id: 3 }),
  ]
  expect(openRegistersOf(registers, shop)).toEqual([registers[0]])
})

test('a chosen register that the cashier has not open is no reason to sell into another one', () => {
  const registers = [
    register('A', { cashier_id: 5, updated_at: '1', opened_device_id: 'this-till' }),
    register('B', { cashier_id: 5, updated_at: '2', opened_device_id: 'this-till' }),
    register('C', { cashier_id: 6 }),
    register('recalled elsewhere', { cashier_id: 5, updated_at: '3', opened_device_id: 'phone' }),
    register('recalled for any till', { cashier_id: 5, updated_at: '4' }),
  ]
  // The last change, '4', names no device and '3' lies on the phone, so B with '2' wins over A
  // with '1'. Ids are compared as numbers, which lets the text '5' match.
  expect(findRegisterOfUser(registers, '5', null)?.register_number).toBe('B')
  expect(findRegisterOfUser(registers, 5, 'A')?.register_number).toBe('A')
  expect(findRegisterOfUser(registers, 5, 'C')).toBeNull()
})

// Registers are numbered by their place in the list. In 'the chosen one', register 1 names account
// 5 and no employee, so it is taken before register 0.
test.each<[string, string | null, Partial<RegisterSession>[], string | null]>([
  ['his own', null, [{ employee_id: 8 }, { employee_id: 7 }], '1'],
  [
    'that of this device, with an earlier one recalled elsewhere',
    null,
    [{ employee_id: 7, opened_device_id: 'phone' }, { employee_id: 7 }],
    '1',
  ],
  [
    'the newest one, with an earlier one recalled at this till',
    null,
    [
      { employee_id: 7, opened_at: '1' },
      { employee_id: 7, opened_at: '2' },
    ],
    '1',
  ],
  ['the chosen one', '1', [{ employee_id: 7 }, { cashier_id: 5 }], '1'],
  ['not the chosen one of a colleague', '0', [{ employee_id: 8, cashier_id: 5 }, { employee_id: 7 }], '1'],
  ['that of his account', null, [{ employee_id: 8, cashier_id: 5 }, { cashier_id: 5 }], '1'],
  ['none of others', null, [{ employee_id: 8, cashier_id: 5 }, { cashier_id: 6 }], null],
])('a cashier gets %s', (_, chosen, fields, expected) => {
  const registers = fields.map((own, index) => register(String(index), own))
  const found = findRegisterOfCashier(registers, { employee_id: 7, linked_user_id: 5 }, chosen)
  expect(found?.register_number ?? null).toBe(expected)
})
