/*
 * Checks the account balances and the history's row building, filters, groups and texts against
 * one small set of records. The rows are built once for the first account and shared by several
 * tests, so changing a record can shift expected values in more than one place. The set holds a
 * transfer within one account, a pending cheque, a cancelled expense and customer payments with
 * and without a cheque status.
 */
import { expect, test } from 'vitest'
import { accountBalances } from '../../../../common/ledger/accountBalance'
import type { LedgerAccount, Money } from '../../../data/ledger/accounts'
import { buildAccountRows } from './accountRows'
import { FIRST_VIEW, filterRows, type HistoryView } from './rowFilters'
import { groupPendingRows, groupRowsByPeriod } from './rowGroups'
import { describeRow } from './rowTexts'

// Only the fields that the history reads.
const accounts = [
  { id: 4, local_id: 'cash', account_name: 'Cash', opening_balance: 1000, current_balance: 1 },
  { id: null, local_id: 'bank', account_name: 'Bank', opening_balance: 0 },
  { id: 6, account_name: 'Unused', opening_balance: 5, current_balance: 77 },
] as [LedgerAccount, LedgerAccount, LedgerAccount]
const done = { status: 'Completed', date: '2024-03-04', from_account_id: 4 }
const cheque = { payment_method: 'Check', bank_name: 'Sampath', paying_account_holder: 'Shop' }
const first_sum = { amount: 2000, payment_method: 'Card', changed_by_name: 'Asha' }
const changed = { payment_method: 'Cash', first_sum }
const received = { account_id: 4, payment_date: '2024-02-27', customer_name: 'Nimal' }
const money = {
  transactions: [
    { ...done, id: 1, type: 'Transfer', amount: 200.1, to_account_local_id: 'bank', payment_method: 'Cash' },
    { ...done, id: 2, type: 'Transfer', amount: 9, to_account_local_id: 'cash' },
    { ...done, id: 3, type: 'Payment', amount: 50, status: ' pending', supplier_name: 'Silva', ...cheque },
    {
      ...done,
      id: 4,
      type: 'Expense',
      amount: 7,
      status: 'Cancelled',
      notes: 'Tea',
      date: '2024-03-11',
      ...changed,
    },
  ],
  payments: [
    { ...received, id: 5, amount: 30, payment_method: 'Cash', sale_number: 'S-77' },
    { ...received, id: 6, amount: 400, payment_method: 'cheque' },
    { ...received, id: 7, amount: 5000, payment_method: 'Check', cheq_status: 'Cleared' },
    { ...received, id: 8, amount: 60_000, payment_method: 'Cash', cheq_status: 'BOUNCED' },
  ],
} as unknown as Money
/**
 * Transaction 2 names the same account once by id and once by local id, which makes it the neutral
 * row.
 */
const rows = buildAccountRows(accounts[0], money, accounts)

test('a balance counts what is completed or cleared, and without rows it is the stored one', () => {
  // Cash comes to 1000 - 200.1 + 30 + 5000 = 5829.9. The pending and cancelled transactions, the
  // cheque without a status and the bounced payment add nothing. The third account has no rows, so
  // its stored 77 is used and not its opening 5.
  expect([...accountBalances(accounts, money.transactions, money.payments).values()]).toEqual([
    5829.9, 200.1, 77,
  ])
  // The server knows no account by this local id.
  const income = { ...done, from_account_id: null, from_account_local_id: '4', to_account_id: 4, amount: 7 }
  // If the local id '4' were matched with the numeric id 4, the 7 would leave and enter the same
  // account and the first balance would stay at 1000.
  expect([...accountBalances(accounts, [income], []).values()]).toEqual([1007, 0, 77])
})

// Rows 3 and 7 are stored with 'Check' and are found as 'Cheque' through the label. '5000' finds
// nothing because sums are not among the searched words. Row 8 is BOUNCED and so does not pass as
// completed.
test.each<[Partial<HistoryView>, number[]]>([
  [{}, [4, 3, 2, 1, 8, 7, 6, 5]],
  [{ direction: 'neutral' }, [2]],
  [{ status: 'completed' }, [2, 1, 7, 6, 5]],
  [{ type: 'payment' }, [3]],
  [{ search: ' s-77' }, [5]],
  [{ search: 'Cheque' }, [3, 7, 6]],
  [{ search: '5000' }, []],
])('the rows that pass %o', (view, ids) => {
  expect(filterRows(rows, { ...FIRST_VIEW, ...view }).map(row => row.raw.id)).toEqual(ids)
})

test('a card names the other side once', () => {
  // Row 3 stands before row 1 in the sorted list, which decides the order of the two names here.
  const [payment, transfer] = rows.filter(row => row.raw.id === 3 || row.raw.id === 1).map(describeRow)
  expect(payment).toEqual({
    payee: 'Silva',
    bank: 'Sampath · Shop',
    details: 'Cheque',
    when: '04.03.2024 00:00',
  })
  expect(transfer?.details).toBe('Ref: Bank · Cash')
  // Only transaction 1 touches the bank account, where it is incoming and refers to Cash.
  expect(buildAccountRows(accounts[1], money, accounts).map(describeRow)[0]?.details).toBe(
    'Ref: Cash · Incoming · Cash',
  )
})

test('a card says what stood there before somebody changed its sum', () => {
  expect(rows.filter(row => row.raw.id === 4).map(row => describeRow(row).when)).toEqual([
    '11.03.2024 00:00 · was Rs. 2,000 by card · changed by Asha',
  ])
})

test('weeks are counted in the month of their Monday', () => {
  // 1 March 2024 lies in the week of Monday 26 February, and 11 March is 14 days after that
  // Monday: 14 / 7 + 1 = 3. The middle sum is 20,010 + 900 + 5,000 cents, with the pending payment
  // included.
  expect(groupRowsByPeriod(rows, 'none').map(({ label, totalCents }) => [label, totalCents])).toEqual([
    ['11.03.2024 - 17.03.2024 · Week 3', 700],
    ['04.03.2024 - 10.03.2024 · Week 2', 25_910],
    ['26.02.2024 - 03.03.2024 · Week 5', 6_543_000],
  ])
  expect(groupRowsByPeriod(rows, 'month').at(-1)?.label).toBe('01.02.2024 - 29.02.2024')
})

test('a payment planned for today is not past due', () => {
  // The day is passed in, so the expected groups do not depend on the clock.
  const { futureGroups, pastGroup } = groupPendingRows(rows, 'week', '2024-03-11')
  expect(futureGroups).toMatchObject([{ key: 'pending-w-2024-03-11', totalCents: 700 }])
  expect(pastGroup?.label).toBe('Past due · 27.02.2024 - 04.03.2024')
})
