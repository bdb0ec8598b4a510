/*
 * Checks the rules of pay that screens and slips share: how a stored work day is read and
 * validated, how rates follow from a salary, how hours, dates and pay are written, and which texts
 * pass as an employee's card code.
 */
import { expect, test } from 'vitest'
import { generateEmployeeQrCode, isEmployeeQrCode } from '../staff/cardCodes'
import { formatDisplayDate, formatHoursMinutes, formatPay } from './display'
import { roundToCents } from './rounding'
import {
  hourlyRateFromSalary,
  normalizeWorkDaySettings,
  overtimeRateFromHourly,
  validateWorkDaySettings,
} from './workDay'

// Overtime normally starts after the regular hours plus the break, if the break is on: 8 + 1 = 9.
// A stored 8 without a mode does not make it custom, but '10' does. An explicit 'automatic'
// overrules the stored 10.
test.each([
  [{}, { regular_work_hours: 8, break_enabled: false, ot_enabled: true, calculate_ot_after: 8 }],
  [
    { break_hours: 1, calculate_ot_after: 8 },
    { ot_mode: 'automatic', calculate_ot_after: 9 },
  ],
  [
    { break_hours: 1, break_enabled: 0 },
    { break_enabled: false, calculate_ot_after: 8 },
  ],
  [{ calculate_ot_after: '10' }, { ot_mode: 'custom', calculate_ot_after: 10 }],
  [{ calculate_ot_after: 10, ot_mode: 'automatic' }, { calculate_ot_after: 8 }],
])('the work day %j is read as %j', (given, read) => {
  expect(normalizeWorkDaySettings(given)).toMatchObject(read)
})

// The answer is a message, and an empty one means valid. In the sixth case 7.5 + 0.75 = 8.25 hours
// must pass before overtime, so 8 is too early. With overtime off, the limit of 48 is not applied.
test.each([
  [{ regular_work_hours: 24, break_hours: 24 }, /^$/],
  [null, /unavailable/],
  [{ regular_work_hours: ' ' }, /^Regular hours/],
  [{ break_enabled: true, break_hours: '' }, /^Break hours/],
  [{ ot_mode: 'custom', calculate_ot_after: '' }, /^Enter valid/],
  [
    { regular_work_hours: 7.5, break_hours: 0.75, ot_mode: 'custom', calculate_ot_after: 8 },
    /least 8.25 hours/,
  ],
  [{ calculate_ot_after: 49 }, /at most 48/],
  [{ calculate_ot_after: 49, ot_enabled: 0 }, /^$/],
])('the work day %j is answered with %s', (given, fault) => {
  expect(validateWorkDaySettings(given)).toMatch(fault)
})

test('rates follow from the salary, to the cent of the slips', () => {
  // 30 less 4 days of leave is 26, and 30,000 / 26 / 8 is 144.23 an hour.
  expect([hourlyRateFromSalary(30_000, 4), overtimeRateFromHourly(144.23)]).toEqual([144.23, 216.34])
  // With 31 days of leave the salary is still divided by one day, 800 / 8 = 100. Zero hours give a
  // rate of 0 and not Infinity.
  expect([hourlyRateFromSalary(800, 31), hourlyRateFromSalary(800, 0, 0)]).toEqual([100, 0])
  // Here 1.005 becomes 1, while toCents makes 101 cents of it, so the two are not interchangeable.
  expect(['abc', '12.345', 1.005, -0.125].map(roundToCents)).toEqual([0, 12.35, 1, -0.12])
})

test('hours, days and pay read alike everywhere', () => {
  expect([null, 0.25, 7.999, -3].map(formatHoursMinutes)).toEqual(['—', '0h 15m', '8h 00m', '0h 00m'])
  // 30 February does not exist, so the text is shown as it was stored.
  expect(['', '2024-02-30', '2024-03-05'].map(formatDisplayDate)).toEqual(['—', '2024-02-30', '05.03.2024'])
  expect([1234.5, null].map(formatPay)).toEqual(['Rs. 1,234.50', '—'])
})

test('a card code is "&" and nineteen letters or digits', () => {
  const code = generateEmployeeQrCode()
  // Lookalikes such as 0 and O are accepted. The last three are one sign too long, one too short
  // and without the leading "&".
  const texts = [code, `&${'0O1l'.repeat(4)}abc`, `${code}a`, code.slice(0, -1), `a${code.slice(1)}`]
  expect(texts.map(isEmployeeQrCode)).toEqual([true, true, false, false, false])
  expect(generateEmployeeQrCode()).not.toBe(code)
})
