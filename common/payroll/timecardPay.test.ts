/*
 * Checks the pay figures of a single timecard, and beside them the rates, allowances and piece
 * items that go with it. Most cases start from one employee at 100 an hour with a break of one
 * hour, and change a single term.
 */
import { expect, test } from 'vitest'
import type { EmployeeFields } from '../records/fields/employees'
import { getEmployeePayRates, getEmployeePaySettings, prorateAllowances } from './payRates'
import { mergeEarningsItems } from './productItems'
import { computeTimecardFigures } from './timecardPay'

const ASHA: EmployeeFields = { rate: 100, ot_rate: 150, break_hours: 1 }
const clock_in = '2026-03-05T02:30:00.000Z'
/**
 * A negative number puts the clock-out before the clock-in.
 */
const after = (hours: number) => ({
  clock_in,
  clock_out: new Date(Date.parse(clock_in) + hours * 3_600_000).toISOString(),
})

// A full day here is 8 + 1 = 9 hours, so 10 hours leave one of overtime: 800 + 150 = 950. The
// funds take 8, 12 and 3 percent of that. In 4.5 hours, half the day, half the break is deducted.
test.each<[number, EmployeeFields, object]>([
  [10, {}, { break_hours: 1, working_hours: 8, ot_hours: 1, regular_pay: 800, ot_pay: 150, balance: 950 }],
  [10, { epf_etf_enabled: 1 }, { epf_employee: 76, epf_company: 114, etf_company: 28.5, balance: 874 }],
  [4.5, {}, { break_hours_deducted: 0.5, working_hours: 4, total_earnings: 400 }],
  [9, {}, { working_hours: 8, ot_hours: 0 }],
  [10, { calculate_ot_after: 9.5 }, { ot_hours: 0.5, total_earnings: 875 }],
  [12, { break_enabled: 0 }, { working_hours: 8, overtime_hours: 4 }],
  [12, { ot_enabled: 0 }, { total_earnings: 800 }],
  [1, { rate: 1000 }, { working_hours: 0.8889, regular_pay: 888.89 }],
  [-9, {}, { total_hours: 0, total_earnings: 0 }],
])('%d hours on the clock with %j', (hours, terms, figures) => {
  expect(computeTimecardFigures(after(hours), { ...ASHA, ...terms })).toMatchObject(figures)
})

test('pieces count for the total and not for the funds; an advance may outweigh the day', () => {
  const card = { ...after(4.5), advance: 500 }
  const figures = computeTimecardFigures(card, { ...ASHA, epf_etf_enabled: 1 }, [{ quantity: 3, rate: 25.5 }])
  // 4 paid hours make 400 and the pieces 76.5. EPF is 8 percent of 400 alone, and 476.5 - 500 - 32
  // = -55.5.
  expect(figures).toMatchObject({ total_earnings: 476.5, epf_employee: 32, balance: -55.5 })
})

test("a card's own work day changes its hours and not the rates", () => {
  const card = { ...after(8), payroll_settings: '{"regular_work_hours":6}' }
  const figures = computeTimecardFigures(card, { basic_pay: 30_000, leave_per_month: 4 })
  // The rate stays 30000 / 26 / 8 = 144.23, although the card's day has 6 hours; 6 × 144.23 =
  // 865.38. The other 2 hours are overtime.
  expect(figures).toMatchObject({ working_hours: 6, regular_pay: 865.38, ot_pay: 432.68 })
  expect(getEmployeePayRates({ rate: 100 }).otRate).toBe(0)
  // The card names no break, so the employee's impossible one still applies and is refused.
  expect(() => computeTimecardFigures(card, { break_hours: 30 })).toThrow('Break hours')
})

test('a time without a zone is business time', () => {
  const card = { clock_in, clock_out: '2026-03-05 17:00' }
  // 02:30 UTC is 08:00 in Colombo, and 17:00 is read as Colombo time, hence 9 hours.
  expect(computeTimecardFigures(card, ASHA, [], 'Asia/Colombo').total_hours).toBe(9)
})

test('allowances fall on the working days of a month', () => {
  const { allowancesList } = getEmployeePaySettings({
    allowances: '[{"amount":3000},{"name":"None","amount":0}]',
  })
  // 3000 / 26 = 115.38. The entry without a name gets a general one, and the zero amount is
  // dropped.
  expect(prorateAllowances(allowancesList, 4)).toEqual([{ name: 'Allowance', amount: 115.38 }])
})

test('pieces stay with an item that got its server id, and when their item is gone', () => {
  const done = (id: string) => ({ id, item_id: id, product_name: id, quantity: 2, rate: 5 })
  const items = [1, 2].map(id => ({ id, local_id: `item-${id}`, product_name: 'Candle', rate: 9 }))
  // The second item is found by its local id and keeps the stored rate of 5, not the present 9.
  // The entry without an item comes last.
  expect(mergeEarningsItems([done('gone'), done('item-2')], items)).toMatchObject([
    { item_id: 1, quantity: 0, rate: 9 },
    done('item-2'),
    done('gone'),
  ])
})
