/*
 * Checks which type of account payment a payment method is recorded as.
 */
import { expect, test } from 'vitest'
import { customerPaymentTypeFor } from './paymentTypes'

// "upi" is no known code, so the word "mobile" in its name decides.
test.each([
  [{ method_code: 'CASH' }, 'Cash'],
  [{ method_code: 'Credit_Sale' }, null],
  [{ method_code: 'upi', method_name: 'Mobile UPI' }, 'Mobile Payment'],
  [{ method_code: 'gift_voucher', method_name: 'Gift Voucher' }, 'Other'],
  // No drawer has its money.
  [{ method_code: 'ezcash', method_name: 'eZ Cash' }, 'Other'],
])('%j pays an account by %s', (method, type) => {
  expect(customerPaymentTypeFor(method)).toBe(type)
})
