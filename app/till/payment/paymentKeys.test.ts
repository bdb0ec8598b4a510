/*
 * Checks how typed text and a key are split into a payment method and an amount, and how a
 * shortcut is shortened for its button. The functions take plain values, so a case is text, key
 * and expected result.
 */
import { expect, test } from 'vitest'
import { FALLBACK_METHODS } from '../../data/registers/methodRules'
import { matchPaymentShortcut, shortcutKeyLabel } from './paymentKeys'

const wallet = { method_code: 'wallet', method_name: 'Wallet', method_icon: '📱', display_order: 4 }
/**
 * The spaces around the shortcut are ignored. It ends with the cash key: for "500b." cash is tried
 * first, but "500b" is no amount, so the wallet gets 500.
 */
const methods = [...FALLBACK_METHODS, { ...wallet, is_active: true, shortcut: ' b. ' }]

test.each([
  ['', '.', 'cash', ''],
  // Pressed once too soon.
  ['.', '.', 'cash', ''],
  ['250', '/', 'card', '250'],
  ['12,5', '.', 'cash', '12.5'],
  ['1,000', '.', 'cash', '1000'],
  ['1,250,000.50', '/', 'card', '1250000.50'],
  ['12 ', '.', 'cash', '12'],
  ['0.5', '.', 'cash', '0.5'],
  ['500b', '.', 'wallet', '500'],
  ['b', '.', undefined, undefined],
  ['0', '.', undefined, undefined],
  ['abc', '.', undefined, undefined],
  ['-5', '.', undefined, undefined],
  ['1.000,50', '.', undefined, undefined],
  ['0771234567', '.', undefined, undefined],
  ['12,500,000', '.', 'cash', '12500000'],
])('%j and the key %s pay by %s: %j', (buffer, key, methodCode, tender) => {
  const match = matchPaymentShortcut(buffer, key, methods, true)
  expect([match?.method.method_code, match?.tenderOverride]).toEqual([methodCode, tender])
  expect(matchPaymentShortcut(buffer, key, methods, false)).toBeNull()
})

test('digits and the signs of commands never pay, whatever is stored', () => {
  for (const shortcut of ['2', '25', '+', '-', '%', '@'])
    expect(matchPaymentShortcut('', shortcut, [{ ...wallet, is_active: true, shortcut }], true)).toBeNull()
})

test('a long shortcut is cut to fit its key, and one that pays nothing is not named', () => {
  // Ctrl+P has six characters and just fits; the longer one keeps five and an ellipsis.
  expect(['.', 'Ctrl+P', 'Ctrl+Shift+P', ' ', null, '2'].map(shortcutKeyLabel)).toEqual([
    '.',
    'Ctrl+P',
    'Ctrl+…',
    '',
    '',
    '',
  ])
})
