/*
 * Checks the text, tone and validity of the stock note for one line of the bill.
 */
import { expect, test } from 'vitest'
import { stockNote } from './stockNote'

// Stock 6 less 1 shows 5 without a tone, stock 5 less 1 warns: the limit is held against the stock
// before the sale.
test.each([
  ['unknown', 1, null, false, null],
  ['enough', 1, 6, false, { text: 'Balance: 5' }],
  ['little', 1, 5, false, { text: 'Balance: 4', tone: 'warn' }],
  ['too little', 5, 2, false, { text: 'EXCEEDS', tone: 'bad', isInvalid: true }],
  ['none', 1, 0, false, { text: 'OUT', tone: 'bad', isInvalid: true }],
  ['too little, and sold all the same', 5, 2, true, { text: 'Balance: -3', tone: 'warn' }],
])('stock that is %s', (_, quantity, stock, isSoldBeyondStock, note) => {
  expect(stockNote(quantity, stock, isSoldBeyondStock)).toEqual(note)
})
