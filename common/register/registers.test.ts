/*
 * Checks how a register number is read from a text or record, which records belong to a register,
 * and how a row that names its register by id gets the number instead.
 */
import { expect, test } from 'vitest'
import { applyRegisterNumberToRow, extractRegisterNumber, recordBelongsToRegister } from './registers'

test.each([
  [' reg-0007 ', 'reg-0007'],
  ['REGISTER-1', null],
  [{ register_number: 15, cash_register_id: 'REG-15' }, 'REG-15'],
  [null, null],
])('the register number of %j is %s', (from, number) => {
  expect(extractRegisterNumber(from)).toBe(number)
})

// Ids are compared as text, so 9 matches '9', while an empty id matches nothing. In the last two
// cases the row's own number REG-4 wins over a REG-3 left in another of its fields.
test.each([
  [{ cash_register_id: 'REG-3' }, null, { register_number: 'REG-3', id: 9 }, true],
  [{ session_id: 9 }, null, { register_number: 'REG-3', id: '9' }, true],
  [{ register_id: 9 }, '9', null, true],
  [{ register_id: '' }, '', { id: '' }, false],
  [{ register_id: 8 }, 9, { id: 9 }, false],
  [{ cash_register_id: 'REG-3' }, null, { register_number: 'REG-4', cash_register_id: 'REG-3' }, false],
  [{ cash_register_id: 'REG-3' }, null, { register_number: 'REG-4', local_id: 'REG-3' }, false],
])('a record with %j belongs to register %j of %j: %s', (record, register, row, belongs) => {
  expect(recordBelongsToRegister(record, register, row)).toBe(belongs)
})

test.each([
  ['of the stored record', { cash_register_id: 'REG-3' }, []],
  ['of the register with this id', null, [{ server_id: 42, register_number: 'REG-3' }]],
])('a record that names its register by id gets the number %s', (_, stored, registers) => {
  const incoming = { cash_register_id: 42, session_id: 42, register_id: null }
  const named = {
    cash_register_id: 'REG-3',
    register_number: 'REG-3',
    session_id: 'REG-3',
    register_id: null,
  }
  // Id 42 is replaced in the filled fields; register_id stays null because an empty reference is
  // not filled in.
  expect(applyRegisterNumberToRow(stored, incoming, registers)).toEqual(named)
  // With neither a stored record nor registers, no number can be found and the row stays as it
  // came.
  expect(applyRegisterNumberToRow(null, incoming)).toEqual(incoming)
})
