/*
 * Sums up a register with 300 ways to pay, each named in some 5,000 letters, and checks that the
 * stored text stays short.
 */
import { expect, test } from 'vitest'
import { sumFieldsOf } from './closeFields'
import { summarizeRegister } from './registerSummary'

test('a drawer keeps the sums of all ways to pay, however many and long their names are', () => {
  const sales = Array.from({ length: 300 }, (_, at) => ({
    payment_method: `${at} ${'x'.repeat(5000)}`,
    total_amount: 1,
    cash_register_id: 'REG-1',
  }))
  const figures = summarizeRegister(
    { register_number: 'REG-1' },
    { sales, customerPayments: [], expenses: [] },
  )
  const { sales_by_method } = sumFieldsOf(figures)
  expect(sales_by_method.length).toBeLessThan(15_000)
  // The first 100 names keep their own sum of 1; the 200 after them add up under other.
  expect(JSON.parse(sales_by_method)).toMatchObject({ other: 200 })
})
