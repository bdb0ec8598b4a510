/*
 * Sends small batches of changes through the sync push and compares what is stored afterwards with
 * expected balances, refusals and cheque marks. Each test gets its own shop from `pushingShop`,
 * and records name each other by local id, so that a reference can arrive before what it points
 * to. Order matters within a test, since later changes build on what earlier ones have stored.
 */
import { expect, test } from 'vitest'
import { accountBalances } from '../../../common/ledger/accountBalance'
import { pushingShop, type Sent } from '../../sync/push/testing'

type Data = Record<string, unknown>
const change = (action: Sent['action']) => (entity: string, local_id: string, data?: Data) => ({
  entity,
  action,
  local_id,
  data,
})
const [create, update, remove] = [change('create'), change('update'), change('delete')]
const rent = {
  type: 'Expense',
  date: '2026-01-02',
  status: 'Completed',
  amount: 100.1,
  from_account_local_id: 'safe',
}

test('balances follow every change, also of money that came before its account', async () => {
  const { push, stored } = await pushingShop()
  // Each step gives the balances expected after it, undefined while the account is missing. The
  // safe opens with 1000, of which the rent already sent takes 100.1, leaving 899.9; the sent
  // `current_balance` of 5 has no effect. Sending the rent twice takes it once, and the check adds
  // its 30 only when cleared. With the rent turned into a transfer of 200 it is 1000 + 30 - 200 =
  // 830, and the bank finds its 200 when it is created.
  const steps: [Sent, safe: number | undefined, bank?: number][] = [
    [create('transaction', 'rent', rent), undefined],
    [
      create('customer_payments', 'paid', { amount: 30, payment_method: 'Check', account_local_id: 'safe' }),
      undefined,
    ],
    [create('account', 'safe', { opening_balance: 1000, current_balance: 5 }), 899.9],
    [create('transaction', 'rent', rent), 899.9],
    [update('customer_payments', 'paid', { cheq_status: 'Cleared' }), 929.9],
    [update('transaction', 'rent', { type: 'Transfer', amount: 200, to_account_local_id: 'bank' }), 830],
    [create('account', 'bank', { opening_balance: 0 }), 830, 200],
    [update('account', 'safe', { opening_balance: 1500, current_balance: 5 }), 1330, 200],
    [update('transaction', 'rent', { status: 'Pending' }), 1530, 0],
    [remove('customer_payments', 'paid'), 1500, 0],
  ]
  for (const [sent, safe, bank] of steps) {
    expect((await push([sent])).errors).toEqual([])
    const accounts = await stored('accounts')
    const balanceOf = (name: string) => accounts.find(({ local_id }) => local_id === name)?.current_balance
    expect([balanceOf('safe'), balanceOf('bank')]).toEqual([safe, bank])
    // The balances kept step by step must equal those summed afresh from all stored records, in
    // the same order of accounts.
    const onDevice = accountBalances(
      accounts,
      await stored('transactions'),
      await stored('customer_payments'),
    )
    expect([...onDevice.values()]).toEqual(accounts.map(account => account.current_balance))
  }
})

test('an unsound transaction is refused, and so is an edit that would make one', async () => {
  const { push, stored } = await pushingShop()
  // Amount, date and status come from `rent` and are sound, so that only the unknown account is
  // left to refuse.
  const paid = { ...rent, type: 'Income', customer_local_id: 'asha', from_account_local_id: null }
  const { errors } = await push([
    create('transaction', 'minus', { ...rent, amount: -5 }),
    create('transaction', 'paid to nobody', { ...paid, to_account_id: 999_999_999 }),
    create('transaction', 'rent', rent),
    update('transaction', 'rent', { type: 'Payment' }),
  ])
  // The edit to a payment is judged together with the stored fields, which name no supplier. The
  // rent itself was accepted and stays an expense.
  expect(errors).toMatchObject([
    { error: 'Amount must be greater than zero' },
    { error: 'The receiving account does not exist' },
    { error: 'Supplier is required' },
  ])
  expect(await stored('transactions')).toMatchObject([{ type: 'Expense' }])
})

test('a cheque is printed as long as one mark stands on it, in whatever order they come', async () => {
  const { push, stored } = await pushingShop()
  const printed = (cheque_print_batch?: string) => ({ cheque_print_status: 'printed', cheque_print_batch })
  const waiting = (cheque_print_batch?: string) => ({
    cheque_print_status: 'ready_to_print',
    cheque_print_batch,
  })
  // The mark sent as `A?` is stored as `A`, so `-A` can take it back. Steps without a batch stand
  // for a status set by hand, which replaces all marks.
  const steps: Record<string, Data> = {
    ...{ A: printed('A?'), B: printed('B'), '-A': waiting('A'), '-B': waiting('B') },
    ...{ written: printed(), again: waiting(), never: { cheque_print_status: 'not_printed' } },
    // By a device that has not heard of any mark.
    corrected: { amount: 90, cheque_print_batch: null },
  }
  // Each key is both the local id of a cheque and the steps it goes through; the value is its
  // final status, followed by its marks. In `A never -A` no mark is left to take back, so the
  // status set by hand stays.
  const orders = {
    'A B': 'printed A B',
    'A B -B': 'printed A',
    'A B -A': 'printed B',
    'A B -A -B': 'ready_to_print',
    'A A -A': 'ready_to_print',
    'A -B': 'printed A',
    'A -A B -A': 'printed B',
    'A written -A': 'printed by_hand',
    'written A -A': 'printed by_hand',
    'A again B -A': 'printed B',
    'A never -A': 'not_printed',
    'A corrected': 'printed A',
    'A corrected -A': 'ready_to_print',
  }
  const { errors, conflicts } = await push([
    ...Object.keys(orders).flatMap(order => [
      create('transaction', order, { ...rent, ...waiting() }),
      ...order.split(' ').map(step => update('transaction', order, steps[step])),
    ]),
    create('transaction', 'printed before it was sent', { ...rent, ...steps.A }),
  ])
  expect(errors).toEqual([])
  // A clash is reported beside the edit and not as an error: the correction is still stored, and
  // the mark stays until its own device takes it back.
  expect(conflicts).toMatchObject(
    ['A corrected', 'A corrected -A'].map(() => ({ message: expect.stringContaining('was printed') })),
  )
  const ended = (await stored('transactions')).map(
    ({ local_id, cheque_print_status, cheque_print_batch }) => [
      local_id,
      [cheque_print_status, cheque_print_batch].filter(Boolean).join(' '),
    ],
  )
  expect(Object.fromEntries(ended)).toEqual({ ...orders, 'printed before it was sent': 'printed A' })
})

test('no expense takes an entry along that its own drawer has not booked', async () => {
  const { push, stored } = await pushingShop()
  const entry = { date: '2026-01-02', status: 'Completed', to_account_local_id: 'safe' }
  const marks = { closed_stretch: 'REG-1@opening', register_number: 'REG-1', posting_key: 'exp:tea' }
  const income = { ...entry, type: 'Income', customer_local_id: 'asha' }
  const payment = { ...entry, type: 'Payment', supplier_id: 7, from_account_local_id: 'safe' }
  const paid = { category: 'Supplier Payment', amount: 5000, supplier_id: 7 }
  await push([
    create('account', 'safe', { opening_balance: 0 }),
    create('customer', 'asha', { customer_name: 'Asha', opening_balance: 900 }),
    create('expense', 'tea', { ...paid, cash_register_id: 'REG-1' }),
    create('expense', 'old', paid),
    create('transaction', 'by hand', { ...income, amount: 600 }),
    create('transaction', 'marked', { ...income, ...marks, amount: 10 }),
    create('transaction', 'of no drawer', { ...payment, ...marks, posting_key: 'exp:old', amount: 20 }),
  ])
  // An entry can also get the marks of a posting by a later edit, not only when it is created.
  await push([update('transaction', 'by hand', { ...marks, notes: 'exp:tea' })])
  await push([update('expense', 'tea', { amount: 4000 }), remove('expense', 'tea'), remove('expense', 'old')])
  expect((await stored('transactions')).map(({ amount }) => amount)).toEqual([600, 10, 20])
  // Both incomes still count: 900 - 600 - 10 = 290.
  expect(await stored('customers')).toMatchObject([{ current_balance: 290 }])
})
