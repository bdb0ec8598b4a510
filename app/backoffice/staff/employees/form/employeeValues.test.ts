/*
 * Checks the way from typed form values to stored fields, for new employees and for edits. Both
 * helpers start from valuesOf, so a case names only the values it is about. Edits go the full
 * round: store, open, type over, compare.
 */
import { expect, test } from 'vitest'
import { changesOf, type EmployeeFormValues, newEmployeeOf, valuesOf } from './employeeValues'

/**
 * The spaces around the name are there to be trimmed: the hourly case expects the code 'Asha'.
 */
const hired = (typed: Partial<EmployeeFormValues>) =>
  newEmployeeOf({ ...valuesOf(), name: ' Asha ', ...typed })
const rise = [{ date: '2026-03-01', note: '', amount: 1200 }]

/**
 * The opened values come from the stored record, so a derived rate has been emptied before the
 * typed values go on top.
 */
function edited(first: Partial<EmployeeFormValues>, typed: Partial<EmployeeFormValues>) {
  const stored = hired(first)
  const opened = valuesOf(stored)
  return changesOf(stored, opened, { ...opened, ...typed })
}

// The first row fits 30,000 / (26 × 8) = 144.23. The rows on access show that rights count only
// for a cashier, that a cashier admin gets them without ticking each, and that a limit of 0 is
// kept while null becomes 15.
test.each([
  [
    { initialPay: 30_000, leave_per_month: 4 },
    { pay_type: 'monthly', rate: 144.23, ot_rate: 216.34 },
  ],
  [
    { rate: 500 },
    { pay_type: 'hourly', hourly_rate: 500, ot_rate: 0, basic_pay: null, employee_code: 'Asha' },
  ],
  [
    { is_pos_cashier: true, is_cashier_admin: true },
    { pos_allow_refund: 1, pos_allow_discount: 1 },
  ],
  [
    { is_cashier_admin: true, pos_allow_refund: true, linked_user_id: 4 },
    { is_cashier_admin: 0, linked_user_id: null },
  ],
  [{ is_pos_cashier: true, pos_max_discount_percent: 0 }, { pos_max_discount_percent: 0 }],
  [{ is_pos_cashier: true, pos_max_discount_percent: null }, { pos_max_discount_percent: 15 }],
])('%j is stored with %j', (typed, stored) => {
  expect(hired(typed)).toMatchObject(stored)
})

// The figures fit 240 hours: 24,000 gives 100, and the rise to 25,200 gives 105, with OT at one
// and a half times that. A typed 90 differs from the derived 100, so it survives the rise.
test.each([
  [
    'a rise reaches derived rates',
    { initialPay: 24_000 },
    { increments: rise },
    { rate: 105, ot_rate: 157.5 },
  ],
  [
    'a typed rate stays',
    { initialPay: 24_000, rate: 90 },
    { increments: rise },
    { rate: 90, salary: 25_200 },
  ],
  ['a first salary gives a rate', {}, { initialPay: 24_000 }, { rate: 100, ot_rate: 150 }],
  [
    'a rise is taken back',
    { initialPay: 24_000, increments: rise },
    { increments: [] },
    { basic_pay: 24_000 },
  ],
])('%s', (_name, first, typed, changes) => {
  expect(edited(first, typed)).toMatchObject(changes)
})

// Uses toEqual, not toMatchObject, so a pay or access field that slipped into the changes would
// fail it.
test('an edit carries only what was touched', () => {
  const first = { initialPay: 24_000, increments: rise, is_pos_cashier: true }
  expect(edited(first, { phone_number_1: '077' })).toEqual({ phone_number_1: '077', phone: '077' })
})
