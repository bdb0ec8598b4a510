/*
 * Exercises the repair of sales whose other half is absent: lines not stored for a bill, an outbox
 * entry that is gone, and a local sale not yet tied to its server id. Tests book bills with
 * createSale or fill the tables directly, then check the result counts and the outbox. The server
 * side is faked, so what would be applied is only recorded.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeServer } from '../../auth/testing'
import { contents, fill } from '../../storage/commits/testing'
import { clearStore } from '../../storage/testing'
import { createSale } from './createSale'
import { ensureSaleItemsForSaleIds } from './missingSaleLines'
import { reconcileOrphanedSales, requeueOrphanedSales, type SaleUploads } from './orphanedSales'
import { openShop, syncedLine, syncedSale } from './testing'

beforeEach(openShop)
afterEach(() => vi.restoreAllMocks())

test('lines are asked for only where none are stored', async () => {
  const server = fakeServer()
  server.routes['sync/sale_items'] = () => ({ body: { sale_items: [{ id: 61, sale_id: 6 }] } })
  await fill({ tables: [syncedLine(50, 5)] })
  const apply = vi.fn()
  expect(await ensureSaleItemsForSaleIds([5, '6', 6, 0, 'x'], { apply })).toEqual({
    checked: 2,
    missing: 1,
    applied: 1,
  })
  expect(apply).toHaveBeenCalledWith([expect.objectContaining({ entity: 'sale_item', entity_id: 61 })])
  server.isOnline = false
  // The mocked apply stored nothing, so 6 is still missing; offline, the call reports that instead
  // of throwing.
  expect(await ensureSaleItemsForSaleIds([6], { apply })).toEqual({ checked: 1, missing: 1, applied: 0 })
})

const bill = {
  _local_id: 'lost',
  sale_number: 'AB12CD',
  items: [{ product_id: 7, quantity: 1, unit_price: 100 }],
  payments: [{ method: 'gift_voucher', amount: 100, voucher_code: 'GV1' }],
}
/**
 * `known` maps local ids to server ids, and `applied` collects the arguments of each applyServerId
 * call.
 */
const uploads = (known: Record<string, number> = {}): SaleUploads & { applied: unknown[] } => {
  const applied: unknown[] = []
  return {
    applied,
    findOnServer: async () => new Map(Object.entries(known)),
    applyServerId: async (...ids) => applied.push(ids),
  }
}

test('a sale whose entry is lost is queued again as it was, once', async () => {
  await createSale(bill)
  const [entry] = (await contents()).outbox
  // The entry from createSale is still in the outbox, so there is nothing to repair yet.
  expect(await requeueOrphanedSales(uploads())).toEqual({ requeued: 0, cleaned: 0, mapped: 0 })

  await clearStore('outbox')
  expect(await requeueOrphanedSales(uploads())).toEqual({ requeued: 1, cleaned: 0, mapped: 0 })
  // The entry queued by the run before counts as present, which keeps a repeated run from queueing
  // the sale twice.
  expect(await requeueOrphanedSales(uploads())).toEqual({ requeued: 0, cleaned: 0, mapped: 0 })
  const { outbox } = await contents()
  expect(outbox).toHaveLength(1)
  expect(outbox[0]?.data).toEqual(entry?.data)
  expect(outbox[0]?.data).toMatchObject({ gift_vouchers: [{ code: 'GV1', amount: 100 }] })
})

test('held sales and those of other tills are never queued', async () => {
  // Without a product_id the sale is held, and createSale then commits it with no change for the
  // server.
  await createSale({ ...bill, items: [{ quantity: 1, unit_price: 100 }] })
  await fill({
    tables: [syncedSale(5, { pk: 'sales:local:peer', local_id: 'peer', server_id: null, id: null })],
  })
  expect(await requeueOrphanedSales(uploads())).toMatchObject({ requeued: 0 })
  expect((await contents()).outbox).toEqual([])
})

// Columns after the title: stored rows, what the server knows, the expected mapped count and the
// server id. In the last case the stored bill keeps a local id of its own, so an equal number is
// not enough.
test.each([
  ['the server knows it', [], { lost: 44 }, 1, 44],
  ['its copy is stored', [syncedSale(44, { local_id: 'lost' })], {}, 1, 44],
  [
    'a copy without local id has its number',
    [syncedSale(44, { local_id: null, sale_number: '#ab12cd' })],
    {},
    1,
    44,
  ],
  ['another sale has its number', [syncedSale(44, { sale_number: 'AB12CD' })], {}, 0, null],
])('a sale is tied to the server when %s', async (_, stored, known, mapped, serverId) => {
  await createSale(bill)
  await fill({ tables: stored })
  const service = uploads(known)
  expect(await reconcileOrphanedSales(service)).toMatchObject({ mapped })
  expect(service.applied).toEqual(serverId ? [['lost', serverId]] : [])
  const [entry] = (await contents()).outbox
  // The fake applyServerId only records its arguments, so the status is not its doing.
  expect(entry?.status).toBe(serverId ? 'applied' : 'pending')
})
