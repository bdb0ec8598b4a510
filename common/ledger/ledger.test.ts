/*
 * Gives `balanceMoves` a transaction's states before and after a change and compares the summed
 * cents per table. Money received raises the account's figure and lowers the customer's, which is
 * what he owes.
 */
import { expect, test } from 'vitest'
import { balanceMoves, type LedgerEntry } from './ledger'

const received: LedgerEntry = {
  type: 'Income',
  status: 'Completed',
  amount: 250.1,
  to_account_id: 4,
  customer_id: 9,
}

const spent = { ...received, type: 'Expense', from_account_id: 4, to_account_id: null, customer_id: null }

// The last two columns are cents. Correcting 250.10 to 200 takes 25010 back and adds 20000 to the
// account, hence -5010, and the reverse for the customer.
test.each<[string, LedgerEntry | null, LedgerEntry | null, account: number, customer: number]>([
  ['received from a customer', null, received, 25010, -25010],
  ['the same in small letters', null, { ...received, status: 'completed' }, 25010, -25010],
  ['its amount is corrected', received, { ...received, amount: 200 }, -5010, 5010],
  ['it is deleted', received, { ...received, deleted_at: '2026-01-01T00:00:00.000Z' }, -25010, 25010],
  ['its cheque is returned', received, { ...received, status: 'Pending' }, -25010, 25010],
  ['an expense', null, spent, -25010, 0],
  ['a transfer to the same account', null, { ...spent, type: 'Transfer', to_account_id: 4 }, 0, 0],
  ['income from nobody in particular', null, { ...received, customer_id: null }, 25010, 0],
])('%s', (_, before, after, accounts, customers) => {
  const cents = { accounts: 0, customers: 0 }
  // One change can give several moves for a table: a transfer within one account gives -25010 and
  // 25010, together 0.
  for (const move of balanceMoves(before, after)) cents[move.table] += move.cents
  expect(cents).toEqual({ accounts, customers })
})
