/*
 * Runs the ledger's writes against local storage, then reads back the tables and the outbox to see
 * what is stored and what waits to be sent. The tests start signed in and with nothing stored, and
 * put in what they need through the ledger's own functions or directly with `fill`. Rows returned
 * by one call are handed to the next as references, so the order of calls within a test matters.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { transactionFault } from '../../../common/ledger/transactionFault'
import { addDays, formatBusinessDateYmd } from '../../../common/time/time'
import { signIn } from '../../auth/testing'
import { contents, fill, row, shop } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import {
  createCustomerPayment,
  deleteCustomerPayment,
  updateCustomerPayment,
} from '../customers/customerPayments'
import { keepMoney, listLocalAccounts } from './accounts'
import {
  createLocalTransactions,
  deleteLocalTransaction,
  editLocalTransaction,
  findLocalTransaction,
  markLocalTransactionPaid,
  type TransactionFields,
  updateLocalTransaction,
} from './transactions'

/**
 * Valid as it stands, so a test changes just the field that it is about. Business and branch are
 * left out because booking takes them from the signed-in user.
 */
const payment = {
  type: 'Payment',
  amount: 100,
  date: '2026-08-01',
  status: 'Pending',
  payment_method: 'Cheque',
  from_account_id: 4,
  supplier_id: 7,
  cheque_print_status: 'printed',
}
/**
 * The paying account is emptied because a customer's payment may not have one.
 */
const income = { ...payment, type: 'Income', from_account_id: null, to_account_id: 4, customer_id: 9 }

beforeEach(async () => {
  await withoutOfflineDB()
  signIn()
})

// The first case has two faults and shows that the branch is reported before the amount. The last
// keeps the paying account of `payment`, which is what makes it faulty.
test.each<[TransactionFields, string]>([
  [{ branch_id: null, amount: 0 }, 'Select a business and branch'],
  [{ amount: 0 }, 'Amount must be greater than zero'],
  [{ status: '' }, 'Transaction type, date and status are required'],
  [{ from_account_id: null }, 'From account is required'],
  [{ type: 'Transfer' }, 'To account is required'],
  [{ supplier_id: null }, 'Supplier is required'],
  [
    { type: 'Income', to_account_id: 4, customer_id: 9 },
    'Customer payments must be incoming to the receiving account',
  ],
])('a transaction with %o is refused', (fault, message) => {
  expect(transactionFault({ ...payment, ...shop, ...fault })).toBe(message)
})

test('transactions of one call are one batch, or none is stored', async () => {
  // The first payment is valid, but all rows are checked before one is written, so the second
  // keeps both out.
  await expect(createLocalTransactions([payment, { ...payment, amount: 0 }])).rejects.toThrow('Amount')
  expect((await contents()).tables).toEqual([])
  await createLocalTransactions([payment, payment])
  const { outbox } = await contents()
  // Equal payments are not taken for duplicates: their local ids differ by the position in the
  // call.
  expect(new Set(outbox.map(entry => entry.ledger_batch_id)).size).toBe(1)
  expect(outbox).toHaveLength(2)
})

test('a cheque is cleared when it is paid, and waits again when it is not', async () => {
  const [made] = await createLocalTransactions([payment])
  if (!made) throw new Error('nothing was stored')
  // Only the status is given; that the bank has paid follows from the stored payment method.
  expect(await markLocalTransactionPaid(made)).toMatchObject({ status: 'Completed', cheq_status: 'Cleared' })
  const edited = await updateLocalTransaction(made, { status: 'Pending', amount: 90 })
  expect(edited).toMatchObject({ cheq_status: 'Pending', amount: 90, cheque_print_status: 'printed' })
  // This wording is that of the correction rules, which refuse before the merged transaction is
  // checked.
  await expect(updateLocalTransaction(made, { amount: 0 })).rejects.toThrow('greater than 0')
  expect(await editLocalTransaction(made, { payment_method: 'Cash' })).toMatchObject({ cheq_status: null })
})

test('a payment that is corrected to a later day is planned again, unless it was called off', async () => {
  const today = formatBusinessDateYmd()
  const paid = { ...payment, date: today, status: 'Completed', payment_method: 'Cash' }
  const [made, cancelled] = await createLocalTransactions([paid, { ...paid, status: 'Cancelled' }])
  if (!made || !cancelled) throw new Error('nothing was stored')
  // Today gives "Completed" and nine days later gives "Pending", so a status that matches its old
  // day follows the new one. "Cancelled" matches neither and stays.
  const date = addDays(today, 9)
  expect(await updateLocalTransaction(made, { date })).toMatchObject({ status: 'Pending' })
  expect(await updateLocalTransaction(made, { date: today })).toMatchObject({ status: 'Completed' })
  expect(await updateLocalTransaction(cancelled, { date })).toMatchObject({ status: 'Cancelled' })
})

test("a customer's cheque moves its account when it clears, and back when it is deleted", async () => {
  await fill({
    tables: [
      row('customers', 9, { customer_name: 'Nimal' }),
      row('accounts', 4, { status: 'active', current_balance: 300 }),
    ],
  })
  // Opened before the payment exists, so the reads below have to notice each later change. It is
  // dropped at the end even if an expectation fails.
  const money = keepMoney()
  onTestFinished(money.drop)
  /** The stored balance, and the payments that an open page lists. */
  const seen = async () => [
    (await listLocalAccounts())[0]?.current_balance,
    (await money.read()).payments.map(({ cheq_status }) => cheq_status),
  ]
  const cheque = await createCustomerPayment({
    customer_id: 9,
    account_id: 4,
    amount: 100,
    payment_method: 'Check',
  })
  // A cheque that waits is listed but moves nothing; clearing it makes 300 + 100 = 400, and
  // deleting it takes the 100 back.
  expect(await seen()).toEqual([300, ['Pending']])
  await updateCustomerPayment(cheque, { cheq_status: 'Cleared' })
  expect(await seen()).toEqual([400, ['Cleared']])
  await deleteCustomerPayment(cheque)
  expect(await seen()).toEqual([300, []])
})

test('a correction of a cheque that still waits says that nobody has heard of a print', async () => {
  const stored = { ...payment, cheque_print_status: 'ready_to_print' }
  await fill({ tables: [row('transactions', 5, stored), row('transactions', 6, payment)] })
  // One after the other, since the expectation below relies on the order in the outbox. Cheque 5
  // is ready to print and sends a null batch; cheque 6 is printed already and doesn't send the
  // field.
  for (const id of [5, 6]) await updateLocalTransaction({ id }, { amount: 90 })
  const { outbox } = await contents()
  expect(outbox.map(({ data }) => Object(data).cheque_print_batch)).toEqual([null, undefined])
})

test('a payment of a customer stays his, and its cheque is not ours to print', async () => {
  const [made] = await createLocalTransactions([income])
  if (!made) throw new Error('nothing was stored')
  expect(made.cheque_print_status).toBeNull()
  // The stored customer is laid over the changes, so 12 is dropped while the note goes through.
  const edited = await editLocalTransaction(made, { customer_id: 12, notes: 'late' })
  expect(edited).toMatchObject({ customer_id: 9, notes: 'late', edited_by: 7 })
  // The branch is compared before anything else, so even an edit without changes is refused.
  await expect(editLocalTransaction({ ...made, branch_id: 99 }, {})).rejects.toThrow('another branch')
})

test('a transaction that was never sent is deleted without a word to the server', async () => {
  const [made] = await createLocalTransactions([payment])
  if (!made) throw new Error('nothing was stored')
  await deleteLocalTransaction(made)
  const { outbox, tables } = await contents()
  // The waiting creation is withdrawn from the outbox, while the row stays in the table, marked as
  // deleted and no longer found.
  expect(outbox).toEqual([])
  expect(tables[0]?.deleted_at).toBeTruthy()
  await expect(findLocalTransaction(made)).rejects.toThrow('Payment not found')
})

test('a form that is sent twice pays once, and equal payments of two forms or one schedule are all meant', async () => {
  const [fare] = await createLocalTransactions([payment], 'form')
  // The form's id becomes the local id of the first row, and a row that is stored under it already
  // is left out.
  await createLocalTransactions([payment], 'form')
  expect((await contents()).outbox).toMatchObject([{ local_id: fare?.local_id }])
  await createLocalTransactions([payment])
  await createLocalTransactions([payment, payment])
  // One from the form, one from the single call and two from the pair: without a form id each call
  // gets a new one.
  expect((await contents()).outbox).toHaveLength(4)
})
