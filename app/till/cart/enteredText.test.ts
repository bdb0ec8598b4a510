/*
 * Checks what Enter means for a text, row by row. The recognisers are asked in order and the first
 * match decides, so many rows pin down which of two possible meanings wins.
 */
import { expect, test } from 'vitest'
import { type EntryContext, readEnteredText } from './enteredText'

const typed = { hasLines: true, hasCustomer: false, isScanned: false, hasFocusedResult: false }
/**
 * With a customer and an empty cart a bare number of up to seven digits is a payment, so "12,5"
 * pays while the thirteen digits are a code.
 */
const paying = { ...typed, hasLines: false, hasCustomer: true }
/**
 * The order of `lookUps` counts. A "#" with six characters after it may be a token number, with
 * eight it may not.
 */
const code = (...lookUps: string[]) => ({ kind: 'code', lookUps })

test.each<[string, Partial<EntryContext>, object]>([
  ['', {}, { kind: 'pay' }],
  ['', { hasLines: false }, { kind: 'nothing' }],
  ['12,5', paying, { kind: 'accountPayment' }],
  ['4791234567890', paying, code('product')],
  ['12345', { ...paying, isScanned: true }, code('product')],
  ['% 10', {}, { kind: 'billDiscount', discount: { percent: 10 } }],
  ['12,5 %', {}, { kind: 'billDiscount', discount: { percent: 12.5 } }],
  ['-50.25', {}, { kind: 'billDiscount', discount: { cents: 5025 } }],
  ['-1,000', {}, { kind: 'billDiscount', discount: { cents: 100_000 } }],
  ['-50', { isScanned: true }, code('product')],
  ['&abcdefghij123456789', {}, { kind: 'employeeCard' }],
  ['&Nimal', { hasFocusedResult: true }, { kind: 'employee', text: 'Nimal' }],
  ['soap', { hasFocusedResult: true }, { kind: 'focusedResult' }],
  ['soap', { hasFocusedResult: true, isScanned: true }, code('product')],
  ['@0771234567', { hasFocusedResult: true }, code('product', 'customer')],
  ['#123456', {}, code('bill', 'product', 'exchangeTokenNumber')],
  ['#12345678', {}, code('bill', 'product')],
  ['gv-aaaa-bbbb-cccc', {}, code('voucher', 'product')],
  ['exch-12', {}, code('product', 'exchangeTokenId')],
])('Enter on %j with %j', (text, context, meaning) => {
  // A row's context overrides `typed`, and fields it doesn't name, such as `code`, go unchecked.
  expect(readEnteredText(text, { ...typed, ...context })).toMatchObject(meaning)
})
