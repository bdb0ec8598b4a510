import { beforeEach, expect, test } from 'vitest'
import { openShop } from '../../data/sales/testing'
import { commitLedgerChanges } from '../../storage/commits/ledger'
import { contents, fill, row, shop } from '../../storage/commits/testing'
import { applyServerRows } from './applyServerRows'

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

/** The server sends both holders, perhaps with the transaction. Gives their balances on this device. */
async function receive(account: number, customer: number, transaction?: object) {
  const change = (entity: string, id: number, data: object) => ({
    entity,
    entity_id: id,
    action: 'update',
    data: { id, ...shop, ...data },
  })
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
  expect(await receive(1000, 800)).toEqual([1500, 300])
  expect(await receive(1500, 300, income)).toEqual([1500, 300])
})

test('so do its corrections', async () => {
  const sent = row('transactions', 70, income)
  await fill({ tables: [sent] })
  for (const amount of [300, 200]) await commitLedgerChanges({ edits: [{ row: sent, patch: { amount } }] })
  expect(await receive(1500, 300)).toEqual([1200, 600])
  expect(await receive(1300, 500, { ...income, amount: 300 })).toEqual([1200, 600])
  await commitLedgerChanges({ edits: [{ row: sent, action: 'delete', patch: { deleted_at: '2026-03-01' } }] })
  expect(await receive(1300, 500)).toEqual([1000, 800])
})
