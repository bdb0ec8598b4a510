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
  const { errors } = await push([
    create('transaction', 'minus', { ...rent, amount: -5 }),
    create('transaction', 'rent', rent),
    update('transaction', 'rent', { type: 'Payment' }),
  ])
  expect(errors).toMatchObject([
    { error: 'Amount must be greater than zero' },
    { error: 'Supplier is required' },
  ])
  expect(await stored('transactions')).toMatchObject([{ type: 'Expense' }])
})

test('of two devices that print one cheque, the mark of the first stays until it waits again', async () => {
  const { push, stored } = await pushingShop()
  const printedBy = (cheque_print_batch: string) => ({ cheque_print_status: 'printed', cheque_print_batch })
  await push([create('transaction', 'rent', { ...rent, cheque_print_status: 'ready_to_print' })])
  await push([update('transaction', 'rent', printedBy('first'))])
  await push([update('transaction', 'rent', printedBy('second'))])
  const notPrinted = { cheque_print_status: 'ready_to_print', cheque_print_batch: 'second' }
  await push([update('transaction', 'rent', notPrinted)])
  expect(await stored('transactions')).toMatchObject([printedBy('first')])
  await push([update('transaction', 'rent', { cheque_print_status: 'ready_to_print' })])
  await push([update('transaction', 'rent', printedBy('third'))])
  expect(await stored('transactions')).toMatchObject([printedBy('third')])
  await push([update('transaction', 'rent', { cheque_print_status: 'printed' })])
  // Whoever wrote it by hand comes first, too.
  await push([update('transaction', 'rent', printedBy('fourth'))])
  await push([update('transaction', 'rent', { ...notPrinted, cheque_print_batch: 'fourth' })])
  expect(await stored('transactions')).toMatchObject([
    { cheque_print_status: 'printed', cheque_print_batch: null },
  ])
})
