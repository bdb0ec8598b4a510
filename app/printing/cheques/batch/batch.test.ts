/*
 * Checks the batch logic without a desk or a screen: how ledger cheques merge into stored rows,
 * and which rows a choice sends to the printer. The tests share the rows built once below and work
 * on copies or views of them.
 */
import { expect, test } from 'vitest'
import { createChequePrintEntry } from '../../../../common/cheques/cheque'
import { type BatchChoice, chooseBatchBank, NO_CHOICE, viewBatch } from './batchView'
import { mergeReadyChequesIntoBatch } from './rows'

const banks = [
  { id: '1', name: 'Hill Bank (HB)' },
  { id: '2', name: 'Sea Bank' },
]
const form = createChequePrintEntry()
const cheque = (key: string, supplierName: string, bankName: string) => ({
  key,
  supplierName,
  bankName,
  amount: '100',
  date: '2026-03-05',
  notes: '',
})
const ready = [
  cheque('a', 'Soap', 'hill bank'),
  cheque('b', 'Soap', 'Sea Bank'),
  cheque('c', 'Rice', 'Sea Bank'),
  cheque('d', 'Tea', 'Far Bank'),
]
const rows = mergeReadyChequesIntoBatch([], ready, banks, form)

test('a print amount holds until the ledger is corrected, and a cheque that waits no more leaves', () => {
  // Though spelled "hill bank", cheque a finds layout 1. "Far Bank" has no layout, so its id is
  // made from its name.
  expect(rows.map(row => row.bankId)).toEqual(['1', '2', '2', 'bank-name:far bank'])
  const typed = { ...form, id: 5, bankId: '1', bankName: 'Hill Bank (HB)', transactionKey: '' }
  const batch = [typed, ...rows.map(row => ({ ...row, amount: '90.00', printAmountEdited: true }))]
  // Cheque a is unchanged, b is corrected from 100 to 250, and c and d no longer wait.
  const now = [
    cheque('a', 'Soap', 'hill bank'),
    { ...cheque('b', 'Soap', 'Sea Bank'), amount: '250', date: '2026-04-01' },
  ]
  // Cheque a keeps 90.00 because its source is still 100, and its own cross_cheque although the
  // form now says false. The correction of b discards its 90.00. The typed cheque stood first and
  // ends up last.
  expect(mergeReadyChequesIntoBatch(batch, now, banks, { ...form, cross_cheque: false })).toMatchObject([
    { id: 'tx-a', amount: '90.00', sourceAmount: '100', cross_cheque: true },
    { id: 'tx-b', amount: '250', date: '2026-04-01', printAmountEdited: false },
    typed,
  ])
})

// The last column joins the transaction keys of the printed rows in batch order. Soap has cheques
// at banks 1 and 2, so without an earlier choice no bank is taken and nothing is ticked.
test.each<[string, BatchChoice, boolean, string]>([
  ['of the ledger nothing is printed unticked', NO_CHOICE, true, ''],
  ['of typed cheques all are', NO_CHOICE, false, 'abcd'],
  ['a tick of a row that has left counts for nothing', { ...NO_CHOICE, ticked: ['gone'] }, false, 'abcd'],
  ['ticks of hidden rows do not print', { suppliers: [], bank: '2', ticked: ['tx-a', 'tx-c'] }, true, 'c'],
  ['the only bank of a supplier is taken', chooseBatchBank(rows, '1', ['Rice']), true, 'c'],
  ['one of two banks is not guessed', chooseBatchBank(rows, null, ['Soap']), true, ''],
  ['the chosen bank stays', chooseBatchBank(rows, '2', ['Soap', 'Rice']), true, 'bc'],
])('%s', (_, choice, isFromLedger, printed) => {
  expect(
    viewBatch(rows, choice, isFromLedger)
      .toPrint.map(row => row.transactionKey)
      .join(''),
  ).toBe(printed)
})
