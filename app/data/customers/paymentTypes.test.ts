import { expect, test } from 'vitest'
import { customerPaymentTypeFor } from './paymentTypes'

test.each([
  [{ method_code: 'CASH' }, 'Cash'],
  [{ method_code: 'Credit_Sale' }, null],
  [{ method_code: 'upi', method_name: 'Mobile UPI' }, 'Mobile Payment'],
  [{ method_code: 'gift_voucher', method_name: 'Gift Voucher' }, 'Other'],
  [{ method_code: 'other', method_name: 'Cash and Card' }, 'Cash'],
])('%j pays an account by %s', (method, type) => {
  expect(customerPaymentTypeFor(method)).toBe(type)
})
