/*
 * Checks how a product made on this device gives way to the server's record of it, first as a
 * plain comparison of two rows, then in transactions on the stored tables. The collapse and the
 * sweep work on products whose creation is still queued, so a lookalike that waits to be sent has
 * to survive both. The last test needs no storage.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { signIn } from '../../auth/testing'
import { contents, fill } from '../../storage/commits/testing'
import type { TableRow } from '../../storage/database/schema'
import { writeTogether } from '../../storage/database/writeTogether'
import { withoutOfflineDB } from '../../storage/testing'
import {
  collapseProductLocalTwins,
  dedupeInitialStockMovementsForDisplay,
  isCopyOf,
  readLocalProducts,
  remapStockMovementsForProduct,
  sweepProductLocalOrphans,
} from './productLocalTwins'
import { productRow } from './testing'
import { createLocalProduct } from './tillProducts'

const soap = { product_name: 'Soap', barcode: '479', selling_price: 100 }
const stores = ['products', 'stock_movements', 'outbox'] as const

beforeEach(async () => {
  vi.restoreAllMocks()
  await withoutOfflineDB()
  signIn()
})

// Each case gives the unsent flag, the changes to the local row, the changes to the server's row
// and the expected answer. A local id on the server's row decides alone, so the first case matches
// despite another name and branch. Barcode, or name with price, counts when that id is missing and
// nothing waits to be sent.
test.each<[string, boolean, object, object, boolean]>([
  ['its local id came back', true, {}, { local_id: 'a', product_name: 'Renamed', branch_id: 9 }, true],
  ['alike, but still to be sent', true, {}, {}, false],
  ['alike, but made on another device', false, {}, { local_id: 'b' }, false],
  ['the same barcode', false, {}, { product_name: 'Soap bar' }, true],
  ['the same barcode in another branch', false, {}, { branch_id: 9 }, false],
  ['the same name and price', false, { barcode: null }, {}, true],
  ['the same name at another price', false, { barcode: null }, { selling_price: 90 }, false],
])('%s', (_name, isUnsent, local, synced, isCopy) => {
  const row = productRow(1, {
    ...soap,
    pk: 'product:local:a',
    id: null,
    server_id: null,
    local_id: 'a',
    ...local,
  })
  expect(isCopyOf({ row, isUnsent }, productRow(7, { ...soap, ...synced }))).toBe(isCopy)
})

test("the server's record takes the local one's place, with its stock movements", async () => {
  const { local_id } = await createLocalProduct({ ...soap, stock: 10 })
  // Equal in every given field but with its own local id, this one must stay, as the incoming
  // record names the first.
  await createLocalProduct(soap)
  const sold = { pk: 'stock_movement:local:m', product_id: local_id, movement_type: 'out', quantity: 1 }
  await fill({ stock_movements: [sold] })
  const incoming = productRow(7, { ...soap, local_id })
  const opening = { pk: 'stock_movement:5', id: 5, product_id: 7, quantity: 10, notes: 'Initial stock entry' }

  await writeTogether(stores, async tx => {
    const result = await collapseProductLocalTwins(tx, incoming, await readLocalProducts(tx))
    expect(result).toMatchObject({ collapsed: true, localIds: [local_id], row: incoming })
    tx.put('products', result.row)
    // The collapse had no server movement to compare with, so the local opening of 10 was just
    // moved to product 7. The arriving one has the same quantity and now replaces it.
    await remapStockMovementsForProduct(tx, 7, [String(local_id)], opening)
    tx.put('stock_movements', opening)
  })
  const { products, stock_movements } = await contents()
  expect(products).toHaveLength(2)
  expect(stock_movements).toEqual([opening, expect.objectContaining({ ...sold, product_id: 7 })])
})

test('the sweep removes what the server has, and nothing that waits to be sent', async () => {
  const first = await createLocalProduct(soap)
  await createLocalProduct(soap)
  await fill({ products: [productRow(7, { ...soap, local_id: first.local_id })] })
  // Both soaps share the barcode with the server's row, but its local id names the first, so one
  // is removed.
  expect(await sweepProductLocalOrphans()).toBe(1)
  expect((await contents()).products).toHaveLength(2)
})

test('a history shows one opening stock of each quantity', () => {
  const opening = (pk: string, quantity: number, id?: number): TableRow => ({
    pk,
    id,
    quantity,
    notes: 'Initial stock entry',
  })
  const sale = { pk: 'sale', quantity: 10 }
  // Despite its note and quantity of 10, an outgoing movement is no opening stock and stays among
  // the rest.
  const taken = { ...opening('taken', 10, 6), movement_type: 'out' }
  const history = [sale, opening('local', 10), opening('synced', 10, 5), opening('small', 5), taken]
  expect(dedupeInitialStockMovementsForDisplay(history).map(movement => movement.pk)).toEqual([
    'synced',
    'small',
    'sale',
    'taken',
  ])
})
