/*
 * Pins the method a refund goes back by: money due with the goods turns into cash once they are
 * delivered, and keeps its own name until then.
 */
import { expect, test } from 'vitest'
import { billWorth, payBackMethod } from './returnValue'

test.each([
  ['cash on delivery', 'cash', 'cash on delivery'],
  ['online order', 'cash', 'online order'],
  ['bank transfer', 'bank transfer', 'bank transfer'],
  ['cash', 'cash', 'cash'],
])('what was paid by "%s" goes back by %s, before the delivery by %s', (payment_method, expected, before) => {
  for (const [is_undelivered, method] of [
    [false, expected],
    [true, before],
  ] as const) {
    const sale = { payment_method, subtotal: 300, total_amount: 300, is_undelivered }
    expect(payBackMethod(sale, billWorth(sale, []))).toBe(method)
  }
})
