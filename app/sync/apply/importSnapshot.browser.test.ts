/*
 * Checks how a snapshot is imported into a device that may already hold records of its own. Frames
 * are built by hand and passed to `importSnapshotFrames` with an epoch, then the database is read
 * back. Some tests first make a sale or store a local record, so that the rows have to be merged
 * instead of written in bulk.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createSale } from '../../data/sales/createSale'
import { getLocalSaleById } from '../../data/sales/saleLines'
import { openShop } from '../../data/sales/testing'
import { contents, fill, shop } from '../../storage/commits/testing'
import { makePk } from '../../storage/database/schema'
import { getById } from '../../storage/reads/queries'
import { matchesSnapshotReceipt } from '../../storage/upkeep/receipts'
import { importSnapshotFrames, type SnapshotFrame } from './importSnapshot'

const at = '2026-03-01T09:30:00.000Z'

beforeEach(openShop)

const frame = (table: string, ids: number[], fields: object = {}): SnapshotFrame => ({
  table,
  rows: ids.map(id => ({ id, ...shop, local_id: null, created_at: at, updated_at: at, ...fields })),
})

test('a snapshot is stored in order, and what it leaves unchanged is not written again', async () => {
  const saved: SnapshotFrame[] = []
  const many = Array.from({ length: 1000 }, (_, i) => i + 1)
  // The two customer frames form one group, so `onSaved` is called twice for three frames. The
  // import empties the rows of its frames, which is why the second run needs new ones.
  const frames = () => [frame('customers', many), frame('customers', [1001]), frame('suppliers', [1])]
  const first = frames()
  await importSnapshotFrames(first, 1, { onSaved: last => saved.push(last) })
  expect(saved).toEqual([first[1], first[2]])
  expect((await contents()).tables).toHaveLength(1002)

  const put = vi.spyOn(IDBObjectStore.prototype, 'put')
  // Of 1003 rows only the supplier with a phone number differs from what is stored, hence the
  // single write to `tables`.
  await importSnapshotFrames([...frames(), frame('suppliers', [1], { phone: '1' })], 2)
  expect(
    put.mock.contexts.filter(store => store instanceof IDBObjectStore && store.name === 'tables'),
  ).toHaveLength(1)
  put.mockRestore()
  const customer = await getById('tables', 'customers:5')
  // The customer was not written again, yet counts as part of snapshot 2 through its receipt.
  expect(customer && matchesSnapshotReceipt(customer, 'customers', 2)).toBe(true)
})

test('a new snapshot does not give back what was sold meanwhile', async () => {
  await createSale({
    items: [{ product_id: 7, product_name: 'Soap', quantity: 3, unit_price: 100 }],
    payments: [],
  })
  await importSnapshotFrames([frame('products', [7], { product_name: 'Soap', stock: 10 })], 2)
  // The snapshot's 10 does not include the waiting sale of 3, so 7 are left.
  expect((await contents()).products[0]).toMatchObject({ stock: 7, snapshot_epoch: 2 })
})

test('the first goods of a product that was made here are in its history once', async () => {
  const opening = { product_id: 7, movement_type: 'in', quantity: 10, notes: 'Initial stock entry' }
  const pk = makePk('stock_movement', null, 'opening')
  await fill({
    stock_movements: [{ ...opening, ...shop, pk, local_id: 'opening', table: 'stock_movements' }],
  })
  // The server's movement comes without a local id; only its product and its being opening stock
  // tie it to the one stored here. Written as a new row, it would stand beside that one and count
  // the 10 twice.
  await importSnapshotFrames([frame('stock_movements', [5], opening)], 2)
  expect((await contents()).stock_movements).toMatchObject([{ id: 5, quantity: 10 }])
})

test('a snapshot ends with the session that asked for it', async () => {
  let isCurrent = true
  const frames = [frame('customers', [1]), frame('suppliers', [1])]
  // The session ends after the customers are stored but before the resume point is saved, so the
  // import must stop between these two steps.
  const onApplied = () => {
    isCurrent = false
  }
  const onSaved = vi.fn()
  const work = importSnapshotFrames(frames, 1, { isCurrent: () => isCurrent, onApplied, onSaved })
  await expect(work).rejects.toThrow('Snapshot scope changed before resume save')
  expect(onSaved).not.toHaveBeenCalled()
})

test('a line that an edit has taken off its bill elsewhere stays off it', async () => {
  const { local_id, items } = await createSale({
    items: [{ product_id: 7, product_name: 'Soap', quantity: 3, unit_price: 100 }],
    payments: [],
  })
  const frames = [
    frame('sales', [50], { local_id, sale_number: 'A1' }),
    frame('sale_items', [60], { sale_id: 50, local_id: items[0]?.local_id, deleted_at: at }),
    frame('sale_items', [61], { sale_id: 50, local_id: 'new', product_id: 8, product_name: 'Rice' }),
  ]
  await importSnapshotFrames(frames, 2)
  expect((await getLocalSaleById(50))?.items).toMatchObject([{ product_name: 'Rice' }])
})
