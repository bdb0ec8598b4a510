import { expect, test } from 'vitest'
import { billWorth, payBackMethod } from './returnValue'

test.each([
  ['cash on delivery', 'cash'],
  ['online order', 'cash'],
  ['bank transfer', 'bank transfer'],
])('what was paid by "%s" goes back by %s', (payment_method, expected) => {
  const sale = { payment_method, subtotal: 300, total_amount: 300 }
  expect(payBackMethod(sale, billWorth(sale, []))).toBe(expected)
})
