import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeServer, person } from '../../auth/testing'
import { openShop, syncedSale } from '../../data/sales/testing'
import { contents, fill } from '../../storage/commits/testing'
import { addOutboxChange } from '../../storage/outbox/testing'
import { ensureHeldBillsIntegrity } from './heldBills'
import { makeRoomFor } from './makeRoom'

beforeEach(openShop)
afterEach(() => vi.restoreAllMocks())

test('the data of one shop make room for another, but never for a colleague, and unsent work stays', async () => {
  await fill({ tables: [syncedSale(5)] })
  await addOutboxChange({ entity: 'customers', action: 'create', local_id: 'c', data: { phone: '1' } })
  const rows = async () => {
    const { tables, products, outbox } = await contents()
    return [tables.length, products.length, outbox.length]
  }
  await makeRoomFor(person({ id: 6, business_id: 1 }))
  await makeRoomFor(person({ id: 7, business_id: 1 }))
  expect(await rows()).toEqual([1, 2, 1])
  await makeRoomFor(person({ id: 8, business_id: 2 }))
  expect(await rows()).toEqual([0, 0, 1])
})

test('a held bill that this device has lost comes back, a closed one does not', async () => {
  const server = fakeServer()
  const bill = (id: number, cart_data: object[] = [{ product_id: 7, quantity: 1 }]) => ({
    ...{ id, business_id: 1, branch_id: 2, status: 'held', cart_data },
    updated_at: '2026-03-01T09:30:00.000Z',
  })
  const held_bills = [bill(1), bill(2), bill(3, [])]
  server.routes['sync/held_bills'] = () => ({ body: { held_bills } })
  const closed = { ...bill(2), pk: 'held_bill:2', table: 'held_bills', status: 'retrieved' }
  await fill({ tables: [closed] })
  expect(await ensureHeldBillsIntegrity({ force: true })).toEqual({
    ...{ checked: true, repaired: 1, server_count: 3 },
  })
  const { tables } = await contents()
  expect(tables.map(({ pk, status, items }) => [pk, status, Array.isArray(items)])).toEqual([
    ['held_bill:1', 'held', true],
    ['held_bill:2', 'retrieved', false],
  ])
  expect(await ensureHeldBillsIntegrity()).toMatchObject({ checked: false, reason: 'cooldown' })
})
