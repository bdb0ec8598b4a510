/*
 * Checks what becomes of records that another device relayed but the server never confirmed. Four
 * are stored by way of the relay, a sale of this till waits in the outbox, and the cleanup runs
 * twice: once while they are fresh and once after the clock has moved on. Only the second run may
 * remove anything.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeServer } from '../../auth/testing'
import { getCachedProducts } from '../../data/products/productCache'
import { openShop } from '../../data/sales/testing'
import { contents, shop } from '../../storage/commits/testing'
import { addOutboxChange } from '../../storage/outbox/testing'
import { applyServerRows, type ServerRow } from '../apply/applyServerRows'
import { dropUnconfirmed } from './dropUnconfirmed'

beforeEach(openShop)
afterEach(() => vi.restoreAllMocks())

test('what another device told of and never sent goes, unless something here builds on it', async () => {
  const server = fakeServer()
  const heard = (entity: string, local_id: string, fields = {}): ServerRow => {
    const data = {
      ...shop,
      local_id,
      _p2p_provisional: true,
      created_at: new Date().toISOString(),
      ...fields,
    }
    return { entity, entity_id: local_id, action: 'create', data }
  }
  const known = (entity: string, id: number, fields: object): ServerRow => ({
    entity,
    entity_id: id,
    action: 'update',
    data: { id, ...shop, ...fields },
  })
  // The relayed sale takes 4 of 10 and leaves 6, so the stock must be back at 10 once the sale is
  // gone.
  const items = [{ local_id: 'ghost-item-0', product_id: 7, quantity: 4, stock_after: 6 }]
  await applyServerRows(
    [
      heard('sale', 'ghost', { total_amount: 99_999, items }),
      heard('cash_register', 'drawer', { status: 'open', opening_balance: 77_777 }),
      heard('expense', 'sent', { amount: 5 }),
      heard('customer', 'needed', { customer_name: 'Nimal' }),
    ],
    { road: 'relay' },
  )
  // The waiting sale names the customer's local id, and that mention in the outbox is what keeps
  // the customer.
  await addOutboxChange({
    entity: 'sales',
    action: 'create',
    local_id: 'own',
    data: { customer_local_id: 'needed' },
  })
  const soap = known('products', 7, { product_name: 'Soap', stock: 10 })
  // The expense comes back under id 3 with its local id, so it stays under its server key, while
  // the sale and the drawer are not in the answer and go.
  server.routes['sync/records'] = () => ({
    body: { rows: [soap, known('expenses', 3, { local_id: 'sent' })] },
  })
  const names = async () => (await contents()).tables.map(({ pk }) => pk).sort()

  await dropUnconfirmed(() => true)
  expect(await names()).toHaveLength(5)
  const now = Date.now()
  // 11 minutes exceed the 10 that a relayed record is given to reach the server.
  vi.spyOn(Date, 'now').mockReturnValue(now + 11 * 60_000)
  await dropUnconfirmed(() => true)
  expect(await names()).toEqual(['customers:local:needed', 'expenses:3'])
  expect((await getCachedProducts()).find(({ id }) => id === 7)).toMatchObject({ stock: 10 })
})
