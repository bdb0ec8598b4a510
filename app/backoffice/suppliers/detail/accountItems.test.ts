/*
 * Checks how a supplier's bills and payments are merged, searched, filtered and sorted. One small
 * account is built once and each row of the table arranges it anew, comparing only the keys in
 * their order.
 */
import { expect, test } from 'vitest'
import type { LedgerTransaction } from '../../../data/ledger/transactions'
import type { Bill } from '../../bills/billTexts'
import { arrangeItems, type ItemFilter, type ItemOrder, toAccountItems } from './accountItems'

/**
 * Bill 2 has no date of its own and is placed by its `created_at`, while payment 3 has neither and
 * comes last among the newest. Bill and payment ids overlap on purpose of the keys: both kinds
 * have a 1 and a 2.
 */
const items = toAccountItems(
  // Only the fields that the account reads.
  [
    { id: 1, bill_amount: 1500, bill_date: '2026-08-01', description: 'Soap' },
    { id: 2, bill_amount: 200, bill_date: '', created_at: '2026-08-05T08:00:00.000Z' },
  ] as Bill[],
  [
    { pk: '', id: 1, amount: '1500', date: '2026-08-03', status: ' PENDING', payment_method: 'check' },
    { pk: '', id: 2, amount: 50, date: '2026-08-02', status: 'Paid' },
    { pk: '', id: 3, amount: 70, status: 'Cancelled' },
  ] as LedgerTransaction[],
)

// Columns are search, filter, order and expected keys. "1500" finds a bill and a payment of equal
// amount, so the later day decides. The cancelled payment is neither pending nor completed.
test.each<[string, ItemFilter, ItemOrder, string]>([
  ['', 'all', 'newest', 'bill:2 transaction:1 transaction:2 bill:1 transaction:3'],
  ['1500', 'all', 'amount_desc', 'transaction:1 bill:1'],
  ['cheque', 'all', 'newest', 'transaction:1'],
  ['', 'bills', 'oldest', 'bill:1 bill:2'],
  ['', 'payments', 'amount_asc', 'transaction:2 transaction:3 transaction:1'],
  ['', 'pending', 'newest', 'transaction:1'],
  ['', 'completed', 'newest', 'transaction:2'],
])('searching "%s" among %s, by %s', (search, filter, order, keys) => {
  expect(arrangeItems(items, { search, filter, order }).map(({ key }) => key)).toEqual(keys.split(' '))
})
