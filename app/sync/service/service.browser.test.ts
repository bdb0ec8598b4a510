/*
 * Runs the sync's housekeeping against a real browser database and a fake server: clearing for
 * another shop, mending held bills, and repeating a pass. Each test fills tables or routes first,
 * calls the service, then compares the stored rows or the number of requests. `openShop` goes
 * before each test, and spies are restored after it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { authService } from '../../auth/authService'
import { fakeServer, newToken, person } from '../../auth/testing'
import { openShop, syncedSale } from '../../data/sales/testing'
import { contents, fill } from '../../storage/commits/testing'
import { addOutboxChange } from '../../storage/outbox/testing'
import { syncV3Client } from '../stream/client'
import { ensureHeldBillsIntegrity } from './heldBills'
import { makeRoomFor } from './makeRoom'
import { syncService } from './syncService'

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
  // Both colleagues are of business 1, so the sale, the two products and the unsent customer are
  // still there.
  expect(await rows()).toEqual([1, 2, 1])
  await makeRoomFor(person({ id: 8, business_id: 2 }))
  // Business 2 empties tables and products, while the outbox keeps its one change.
  expect(await rows()).toEqual([0, 0, 1])
})

test('a held bill that this device has lost comes back, a closed one does not, and one closed elsewhere goes', async () => {
  const server = fakeServer()
  const bill = (id: number, cart_data: object[] = [{ product_id: 7, quantity: 1 }]) => ({
    ...{ id, business_id: 1, branch_id: 2, status: 'held', cart_data },
    updated_at: '2026-03-01T09:30:00.000Z',
  })
  // Bill 3 has an empty cart, and the expected rows below do not contain it.
  const held_bills = [bill(1), bill(2), bill(3, [])]
  server.routes['sync/held_bills'] = () => ({ body: { held_bills } })
  // Bill 4 is stored here as held but is missing from the server's held list; its row from this
  // route says how it ended.
  server.routes['sync/records'] = () => {
    const data = { ...bill(4), status: 'retrieved', deleted_at: '2026-03-01T09:40:00.000Z' }
    return { body: { rows: [{ entity: 'held_bills', entity_id: 4, action: 'update', data }] } }
  }
  const stored = (id: number) => ({ ...bill(id), server_id: id, pk: `held_bill:${id}`, table: 'held_bills' })
  // Bill 2 is already retrieved here although the server still lists it as held: the local state
  // has to win.
  await fill({ tables: [{ ...stored(2), status: 'retrieved' }, stored(4)] })
  await ensureHeldBillsIntegrity({ force: true })
  const { tables } = await contents()
  // `items` is an array just on the rows that came from the server, 1 and 4, which shows that bill
  // 2 was left untouched.
  expect(tables.map(({ pk, status, items }) => [pk, status, Array.isArray(items)])).toEqual([
    ['held_bill:1', 'held', true],
    ['held_bill:2', 'retrieved', false],
    ['held_bill:4', 'retrieved', true],
  ])
  // Without `force` a call so soon after the last one asks nothing, so the count stays at 1.
  await ensureHeldBillsIntegrity()
  expect(server.count('sync/held_bills')).toBe(1)
})

test('calls during a pass make one more pass, which fetches the people that are missing', async () => {
  const server = fakeServer()
  server.routes['sync/offline_users'] = () => ({ body: { users: [{ id: 7, username: 'nimal' }] } })
  // With false the pass neither waits for the stream nor fetches history.
  const follow = vi.spyOn(syncV3Client, 'ensureRunning').mockResolvedValue(false)
  const { held } = await navigator.locks.query()
  // The first call starts the pass; the second and third only set `isAskedAgain` and get the same
  // promise. That gives two passes, not three, and the second is not awaited here.
  await Promise.all([1, 2, 3].map(() => syncService.syncNow()))
  expect((await contents()).tables).toMatchObject([{ pk: 'users:7', username: 'nimal' }])
  await expect.poll(() => follow.mock.calls.length).toBe(2)
  // The second pass has ended once its lock is free again. Counting before that could miss a pass
  // too many, as the poll above stops at the first 2.
  await expect.poll(async () => (await navigator.locks.query()).held).toEqual(held)
  expect(follow).toHaveBeenCalledTimes(2)
})

test('held bills that arrive after somebody else has signed in are not stored', async () => {
  const held_bills = [{ id: 1, business_id: 1, branch_id: 2, cart_data: [{ product_id: 7 }] }]
  fakeServer().routes['sync/held_bills'] = async () => {
    // Signing in inside the route puts the change of person between the request and its answer,
    // the moment that `watchScope` is for.
    await authService.signIn({ token: newToken(), user: person({ id: 8, business_id: 2, branch_id: 3 }) })
    return { body: { held_bills } }
  }
  await expect(ensureHeldBillsIntegrity({ force: true })).rejects.toThrow('scope changed')
  expect((await contents()).tables).toEqual([])
})
