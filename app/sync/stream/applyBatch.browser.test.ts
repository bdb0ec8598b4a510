/*
 * Runs applyBatch on an opened shop with a faked server, then checks both what was asked of the
 * server and what ended up stored.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeServer } from '../../auth/testing'
import { openShop, syncedLine, syncedSale } from '../../data/sales/testing'
import { contents, fill } from '../../storage/commits/testing'
import type { TableRow } from '../../storage/database/schema'
import { applyBatch } from './applyBatch'

beforeEach(openShop)
afterEach(() => vi.restoreAllMocks())

const change = (data: TableRow) => ({
  entity: String(data.table),
  entity_id: Number(data.id),
  action: 'update',
  data,
})

test('the lines of bills that came without are fetched, however many bills they are', async () => {
  fakeServer().routes['sync/sale_items'] = () => ({ body: { sale_items: [syncedLine(30, 3)] } })
  await fill({ tables: [syncedLine(10, 1)] })
  const sales = Array.from({ length: 203 }, (_, index) => syncedSale(index + 1))
  await applyBatch([...sales, syncedLine(20, 2)].map(change), () => true)

  const asked = vi.mocked(fetch).mock.calls.map(([url]) => new URL(String(url), location.href))
  // The bills are asked for in slices of SALES_PER_REQUEST, so the ids of all requests are joined;
  // a call without sale_ids adds none.
  const ids = asked.flatMap(url => url.searchParams.get('sale_ids')?.split(',').map(Number) ?? [])
  expect(ids).toEqual(sales.slice(2).map(({ id }) => id))
  expect((await contents()).tables).toContainEqual(expect.objectContaining({ pk: 'sale_items:30' }))
})
