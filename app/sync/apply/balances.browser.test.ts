/*
 * Checks that the balances of an account and a customer stay right while the server's figures and
 * this device's own unsent entries overlap. Each test starts with the account at 1000 and the
 * customer at 800. Entries are made here through ledger commits or a sale, and server rows go
 * through `applyServerRows`, after which stored balances or computed dues are read back. The steps
 * inside a test build on each other: what waits in the outbox after one step decides what the next
 * server figure becomes.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { getCustomerDue, loadCustomerListStats } from '../../data/customers/balances'
import { listCustomers } from '../../data/customers/findCustomers'
import { createSale } from '../../data/sales/createSale'
import { openShop } from '../../data/sales/testing'
import { commitLedgerChanges } from '../../storage/commits/ledger'
import { contents, fill, row, shop } from '../../storage/commits/testing'
import { setComingSource } from '../../storage/live/useRecordsComing'
import { applyServerRows } from './applyServerRows'

/**
 * The same `local_id` is in the record made here and in the server's copy of it, which is how the
 * waiting create is found to have arrived.
 */
const income = {
  type: 'Income',
  status: 'Completed',
  amount: 500,
  to_account_id: 4,
  customer_id: 9,
  local_id: 't',
}

beforeEach(async () => {
  await openShop()
  await fill({
    tables: [row('accounts', 4, { current_balance: 1000 }), row('customers', 9, { current_balance: 800 })],
  })
})

afterEach(() => setComingSource(async () => false))

/** The server sends both holders, perhaps with the transaction. Gives their balances on this device. */
async function receive(account: number, customer: number, transaction?: object) {
  const change = (entity: string, id: number, data: object) => ({
    entity,
    entity_id: id,
    action: 'update',
    data: { id, ...shop, ...data },
  })
  // The transaction comes last, but all rows fit into one portion, and its arrival is noted in the
  // outbox before the balances are merged.
  const rows = [
    change('accounts', 4, { account_name: 'Renamed', current_balance: account }),
    change('customers', 9, { current_balance: customer }),
    ...(transaction ? [change('transactions', 70, transaction)] : []),
  ]
  await applyServerRows(rows, { road: 'server' })
  const { tables } = await contents()
  return ['accounts', 'customers'].map(kind => tables.find(({ table }) => table === kind)?.current_balance)
}

test('a payment that waits stays in the balances, and counts once when the server has it', async () => {
  await commitLedgerChanges({
    creates: [{ pk: 'transactions:local:t', table: 'transactions', ...shop, ...income }],
  })
  // The server does not count the payment yet, so 500 goes on top of its figures: 1000 + 500 and
  // 800 - 500.
  expect(await receive(1000, 800)).toEqual([1500, 300])
  expect(await receive(1500, 300, income)).toEqual([1500, 300])
})

test('so do its corrections', async () => {
  const sent = row('transactions', 70, income)
  await fill({ tables: [sent] })
  for (const amount of [300, 200]) await commitLedgerChanges({ edits: [{ row: sent, patch: { amount } }] })
  // The server still counts 500 while 200 is wanted here: 1500 - 300 and 300 + 300.
  expect(await receive(1500, 300)).toEqual([1200, 600])
  // The server has the first correction now, so only the step from 300 to 200 is still to be
  // added: 1300 - 100 and 500 + 100.
  expect(await receive(1300, 500, { ...income, amount: 300 })).toEqual([1200, 600])
  await commitLedgerChanges({ edits: [{ row: sent, action: 'delete', patch: { deleted_at: '2026-03-01' } }] })
  // The deletion takes back the 300 that the server counts, not the 500 or 200 from before.
  expect(await receive(1300, 500)).toEqual([1000, 800])
})

test('until the bills of years are here, a customer owes what the server says and what was bought and paid since', async () => {
  setComingSource(async records => records === 'bills')
  const known = { status: 'Completed', amount: 500, customer_id: 9, deleted_at: null }
  // This payment has a server id and is in the 800 already; subtracting it again would give 300.
  await fill({ tables: [row('customer_payments', 5, known)] })
  const dues = async () => {
    const customers = await listCustomers()
    const balanceOf = await loadCustomerListStats(customers)
    return [await getCustomerDue(9), ...customers.map(customer => balanceOf(customer).currentBalance)]
  }
  expect(await dues()).toEqual([800, 800])

  const items = [{ is_charge: true, product_name: 'Delivery', quantity: 1, unit_price: 30, line_total: 30 }]
  const { local_id, customer_due_before } = await createSale({
    items,
    payment_method: 'credit_sale',
    customer_id: 9,
  })
  expect([customer_due_before, ...(await dues())]).toEqual([800, 830, 830])
  const sent = { entity: 'sales', entity_id: 50, action: 'create' }
  // The answer gives the bill its number, but the customer's balance has not come anew, so the 30
  // must still be added to the old 800.
  await applyServerRows([{ ...sent, data: { local_id } }], { road: 'answer' })
  expect(await dues()).toEqual([830, 830])

  const paid = { ...shop, status: 'Completed', amount: 100, customer_id: 9, deleted_at: null }
  const bill = { ...shop, id: 50, local_id, deleted_at: null }
  const customer = { ...shop, id: 9, current_balance: 730 }
  await applyServerRows(
    [
      { ...sent, data: bill },
      { entity: 'customer_payments', entity_id: 6, action: 'create', data: paid },
      { entity: 'customers', entity_id: 9, action: 'update', data: customer },
    ],
    { road: 'server' },
  )
  // The new balance holds both the bill and the payment: 800 + 30 - 100. Neither may be counted
  // again.
  expect(await dues()).toEqual([730, 730])
})

test('until a device that was away for long has what it missed, no due is told, and none is noted on a bill', async () => {
  setComingSource(async records => records !== 'goods')
  const items = [{ is_charge: true, product_name: 'Delivery', quantity: 1, unit_price: 30, line_total: 30 }]
  const sale = await createSale({ items, payment_method: 'credit_sale', customer_id: 9 })
  expect([await getCustomerDue(9), sale.customer_due_before]).toEqual([null, null])
})
