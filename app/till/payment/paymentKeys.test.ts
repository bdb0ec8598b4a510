import { expect, test } from 'vitest'
import {
  customerPaymentTypeFor,
  DEFAULT_PAYMENT_METHODS,
  matchPaymentShortcut,
  shortcutKeyLabel,
} from './paymentKeys'

const methods = [
  ...DEFAULT_PAYMENT_METHODS,
  { method_code: 'closed', display_order: -1, shortcut: '/', is_active: '0' },
  { method_code: 'wallet', display_order: 4, shortcut: ' b. ' },
]

test.each([
  ['', '.', 'cash', ''],
  ['250', '/', 'card', '250'],
  ['12,5', '.', 'cash', '12.5'],
  ['1,000', '.', 'cash', '1000'],
  ['1,250,000.50', '/', 'card', '1250000.50'],
  ['12 ', '.', 'cash', '12'],
  ['0.5', '.', 'cash', '0.5'],
  ['500b', '.', 'wallet', '500'],
  ['0', '.', undefined, undefined],
  ['abc', '.', undefined, undefined],
  ['-5', '.', undefined, undefined],
  ['1.000,50', '.', undefined, undefined],
])('%j and the key %s pay by %s: %j', (buffer, key, methodCode, tender) => {
  const match = matchPaymentShortcut(buffer, key, methods, true)
  expect([match?.methodCode, match?.tenderOverride]).toEqual([methodCode, tender])
  expect(matchPaymentShortcut(buffer, key, methods, false)).toBeNull()
})

test.each([
  [{ method_code: 'CASH' }, 'Cash'],
  [{ method_code: 'Credit_Sale' }, null],
  [{ method_code: 'upi', method_name: 'Mobile UPI' }, 'Mobile Payment'],
  [{ method_code: 'gift_voucher', method_name: 'Gift Voucher' }, 'Other'],
  [{ method_code: 'other', method_name: 'Cash and Card' }, 'Cash'],
])('%j pays an account by %s', (method, type) => {
  expect(customerPaymentTypeFor(method)).toBe(type)
})

test('a long shortcut is cut to fit its key', () => {
  expect(['.', 'Ctrl+P', 'Ctrl+Shift+P', ' ', null].map(shortcutKeyLabel)).toEqual([
    '.',
    'Ctrl+P',
    'Ctrl+…',
    '',
    '',
  ])
})
