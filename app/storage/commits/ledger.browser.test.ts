/*
 * Follows one payment of 250 from a customer through creation, edits, deletion and the arrival of
 * its server id. The tests watch three things together: the stored transaction, the balances of
 * account and customer, and the outbox entries. They show above all when an edit may still be
 * folded into a waiting create and when it must be queued behind it.
 */
import { beforeEach, expect, test } from 'vitest'
import type { OutboxEntry, TableRow } from '../database/schema'
import { withoutOfflineDB } from '../testing'
import { commitLedgerChanges } from './ledger'
import { mapLedgerServerIds } from './ledgerIds'
import { contents, expectAllOrNothing, fill, row, shop } from './testing'

/**
 * It has no server id yet and names its customer by the local id alone, so the customer's balance
 * must be found through that.
 */
const income: TableRow = {
  pk: 'transactions:local:t1',
  table: 'transactions',
  local_id: 't1',
  type: 'Income',
  status: 'Completed',
  amount: 250,
  to_account_id: 4,
  customer_local_id: 'c1',
  ...shop,
}
const mapping = { localId: 't1', serverId: 70, businessId: 1, branchId: 2 }

beforeEach(async () => {
  await withoutOfflineDB()
  // The opening balance is the starting point of the first move: 1000 + 250 = 1250.
  const account = row('accounts', 4, { opening_balance: 1000, branch_id: null })
  // Of another branch: he pays in any.
  const customer = row('customers', 9, { local_id: 'c1', current_balance: 400, branch_id: 3 })
  await fill({ tables: [account, customer] })
})

async function balances() {
  const { tables } = await contents()
  return ['accounts:4', 'customers:9'].map(pk => tables.find(row => row.pk === pk)?.current_balance)
}

async function queue() {
  return (await contents()).outbox as unknown as OutboxEntry[] // the store holds nothing else
}

/**
 * The row passed is the payment as first entered, even after earlier edits, like a form opened
 * long ago. The stored copy has to be the basis for the balances.
 */
function edit(patch: object, action?: 'delete') {
  return commitLedgerChanges({ edits: [{ row: income, patch: { ...patch }, action }] })
}

/** What the push leaves in the create: where it stands, and whether it was ever sent. */
async function createIs(state: Partial<OutboxEntry>) {
  // The create was queued first, so it is the first entry. Its id is kept, and the altered entry
  // replaces it.
  const [create] = await queue()
  await fill({ outbox: [{ ...create, ...state }] })
}

test('money received moves both balances, with every edit and its deletion', async () => {
  await expectAllOrNothing(() => commitLedgerChanges({ creates: [income], batchId: 'b1' }), 6)
  // The account gains 250, and the customer's balance falls from 400 to 150.
  expect(await balances()).toEqual([1250, 150])
  await edit({ amount: 200 })
  // Just the difference moves: the account loses 50 and the customer's balance rises by 50.
  expect(await balances()).toEqual([1200, 200])
  await edit({ deleted_at: '2026-03-01T10:00:00.000Z' }, 'delete')
  // The deletion takes back the edited 200, not the original 250, which returns both balances to
  // their start.
  expect(await balances()).toEqual([1000, 400])
  await expect(edit({ amount: 1 })).rejects.toThrow('Transaction is unavailable')
})

test('a batch with one transaction that exists already stores none', async () => {
  const second = { ...income, pk: 'transactions:local:t2', local_id: 't2' }
  await commitLedgerChanges({ creates: [second] })
  const before = await contents()
  // The first of the two is new and is written before the second is found to exist, so this also
  // proves that the write is undone.
  await expect(commitLedgerChanges({ creates: [income, second] })).rejects.toThrow(
    'Transaction already exists',
  )
  expect(await contents()).toEqual(before)
})

const refused = { error: 'Account is closed' }
// The last column says whether the edit is folded. An error status alone does not allow it: there
// must be an answer that shows the server did not take the transaction. A duplicate key shows the
// opposite.
test.each<[string, Partial<OutboxEntry>, boolean]>([
  ['never sent', {}, true],
  ['refused by the server', { status: 'error', last_sent_at: 'x', server_result: { error: refused } }, true],
  ['sent, its answer lost', { last_sent_at: 'x' }, false],
  [
    'given up without an answer',
    { status: 'error', last_sent_at: 'x', server_result: { success: true } },
    false,
  ],
  [
    'known to the server already',
    { status: 'error', last_sent_at: 'x', server_result: { error: 'duplicate key' } },
    false,
  ],
  ['under way', { status: 'syncing' }, false],
  ['applied, its id not written back yet', { status: 'applied', last_sent_at: 'x' }, false],
])('an edit goes into its create only while the server cannot know it: %s', async (_, state, isFolded) => {
  await commitLedgerChanges({ creates: [income] })
  await createIs(state)
  await edit({ amount: 200 })
  if (isFolded) {
    expect(await queue()).toMatchObject([{ action: 'create', status: 'pending', data: { amount: 200 } }])
    // The server has never known this payment, so deleting it removes the create and leaves
    // nothing to send.
    await edit({ deleted_at: 'x' }, 'delete')
    expect(await queue()).toEqual([])
  } else {
    await edit({ deleted_at: 'x' }, 'delete')
    // Until the create has its answer, later changes carry a temporary id and name the create they
    // depend on.
    const waiting = { entity_id: 'temp-t1', _depends_on_local_id: 't1', status: 'pending' }
    expect(await queue()).toMatchObject([
      { action: 'create', data: { amount: 250 } },
      { ...waiting, action: 'update', data: { amount: 200 } },
      { ...waiting, action: 'delete', data: { deleted_at: 'x' } },
    ])
    // Once the server id is known, both waiting changes get 70 in place of the temporary id.
    await mapLedgerServerIds([mapping])
    expect((await queue()).slice(1)).toMatchObject([{ entity_id: 70 }, { entity_id: 70 }])
  }
})

test('edits that waited behind a create go into it, in order, once the server has refused it', async () => {
  await commitLedgerChanges({ creates: [income] })
  await createIs({ last_sent_at: 'x' })
  await edit({ amount: 200, notes: 'cheque' })
  // The refusal proves that the server has no such transaction, so the next edit may gather
  // everything into the create.
  await createIs({ status: 'error', server_result: { error: refused } })
  await edit({ amount: 180 })
  // The later amount of 180 wins over 200, while the note from the earlier edit is kept.
  expect(await queue()).toMatchObject([{ action: 'create', data: { amount: 180, notes: 'cheque' } }])
})

test('a transaction moves to its server id, and a copy left under the local key goes with the next edit', async () => {
  await commitLedgerChanges({ creates: [income] })
  await mapLedgerServerIds([mapping])
  const transactions = async () => (await contents()).tables.filter(row => row.table === 'transactions')
  expect(await transactions()).toMatchObject([{ pk: 'transactions:70', id: 70, server_id: 70, amount: 250 }])

  // Puts the row back under its local key beside the one under the server's, as two copies of one
  // payment.
  await fill({ tables: [income] })
  await edit({ amount: 200 })
  expect(await transactions()).toMatchObject([{ pk: 'transactions:70', amount: 200 }])
  expect((await queue()).at(-1)).toMatchObject({
    action: 'update',
    entity_id: 70,
    data: { amount: 200, ...shop },
  })
  // The edit is reckoned from the synced copy, 250 to 200, and counted once although two copies
  // were stored.
  expect(await balances()).toEqual([1200, 200])
})
