/*
 * Pins down which ledger entries count as a customer's income and which cheques are ready for the
 * printer, whatever the case of the stored words.
 */
import { expect, test } from 'vitest'
import { customerIncomeLabel, isChequeReadyToPrint, isCustomerIncome } from './customerIncome'

test('income is a customer’s when it names him, if only by name', () => {
  expect(isCustomerIncome({ type: 'Income' })).toBe(false)
  const given = { type: ' income ', customer_name: 'Nimal', payment_method: 'CHEQUE' }
  expect(customerIncomeLabel(given)).toBe('Customer payment · Cheque income')
})

// Each row changes at most one field of a printable cheque, so a false result comes from that
// field alone.
test.each([
  [{}, true],
  [{ deleted_at: '2026-01-01' }, false],
  [{ status: 'Cancelled' }, false],
  [{ type: 'Income' }, false],
  [{ payment_method: 'Cash' }, false],
  [{ cheque_print_status: 'printed' }, false],
])('a cheque with %o is ready to print: %s', (fields, isReady) => {
  const cheque = { type: 'Payment', payment_method: 'Cheque', cheque_print_status: 'READY_TO_PRINT' }
  expect(isChequeReadyToPrint({ ...cheque, ...fields })).toBe(isReady)
})
