/*
 * Follows products through creation, edits, deletion, import and clearing, and compares the stored
 * rows with the outbox after each write. What is queued depends on how far the product has come:
 * an unsent one has its waiting create changed or dropped, while one that the server knows, or may
 * be learning of, gets an entry of its own. Several tests also read the cached list, which has to
 * follow the writes. Each test starts signed in again, because some of them switch the branch.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { shop, signIn } from '../../auth/testing'
import { contents, expectAllOrNothing } from '../../storage/commits/testing'
import { markOutboxSendAttempt } from '../../storage/outbox/outbox'
import { withoutOfflineDB } from '../../storage/testing'
import * as catalogue from './catalogue'
import { bulkImportProductsDirect, clearProductsForBranch } from './productBulk'
import { getCachedProducts } from './productCache'
import { persistProductStickerFields, updateLocalProduct } from './productWrites'
import { productRow, storeProducts } from './testing'
import * as till from './tillProducts'

beforeEach(async () => {
  vi.restoreAllMocks()
  await withoutOfflineDB()
  signIn()
})

const soap = { product_name: 'Soap', selling_price: 100, average_cost: 60 }

test('a new product comes with its opening stock, which the server books by itself', async () => {
  // Reading the list before the write means that the same read further down must give the new
  // product, not the empty list from before.
  await getCachedProducts()
  const bill = { supplier_id: 3, supplier_bill_id: 'SB-1', supplier_bill_numeric_id: 9 }
  const product = await catalogue.createLocalProduct({ ...soap, ...bill, stock: 5 })
  const { products, stock_movements, outbox } = await contents()
  const { local_id } = product
  expect(products).toMatchObject([
    { ...soap, ...shop, local_id, stock: 5, initial_stock: 5, need_to_purchase: 'purchased' },
  ])
  const notes = 'Initial stock entry - Bill: SB-1'
  expect(stock_movements).toMatchObject([
    { product_id: local_id, quantity: 5, cost: 60, stock_after: 5, bill_id: 9, notes },
  ])
  // A single entry is expected here: the opening stock travels as initial_stock inside the create,
  // and its movement is not queued, else the server would book the 5 twice.
  expect(outbox).toMatchObject([
    {
      entity: 'product',
      action: 'create',
      local_id,
      data: { ...soap, ...shop, initial_stock: 5, created_by: 7 },
    },
  ])
  expect(await getCachedProducts()).toEqual([product])
  // Without a stock there is no opening movement, so the count stays at one.
  await till.createLocalProduct({ product_name: 'Tea' })
  expect((await contents()).stock_movements).toHaveLength(1)
})

// Both ways of creating take the scope in which the form or the import was opened. Branch 3 is no
// longer the signed-in one, so each refuses before anything is stored.
test('nothing is created for a shop that was left meanwhile', async () => {
  const _scope = { id: 7, business_id: 1, branch_id: 3 }
  await expect(till.createLocalProduct({ ...soap, _scope })).rejects.toThrow('Reopen POS before saving.')
  const expected = { user_id: 7, business_id: 1, branch_id: 3 }
  await expect(catalogue.createLocalProduct(soap, expected)).rejects.toThrow(
    'Reopen the import before saving.',
  )
  expect((await contents()).products).toEqual([])
})

test('an edit is stored and queued together, and leaves product and shop what they are', async () => {
  await storeProducts(productRow(7))
  await getCachedProducts()
  // The id is given as text and a foreign branch is slipped in: the entry must still carry the
  // number 7, and both row and entry keep branch 2.
  await expectAllOrNothing(() => updateLocalProduct('7', { selling_price: 80, branch_id: 9 }), 2)
  const { products, outbox } = await contents()
  expect(products).toMatchObject([{ ...productRow(7), selling_price: 80 }])
  expect(outbox).toMatchObject([
    { action: 'update', entity_id: 7, data: { selling_price: 80, branch_id: 2 } },
  ])
  expect(await getCachedProducts()).toMatchObject([{ id: 7, selling_price: 80, branch_id: 2 }])
  // The row is still stored, but from branch 3 it counts as not found.
  signIn({ branch_id: 3 })
  await expect(updateLocalProduct(7, { selling_price: 1 })).rejects.toThrow('Product not found locally')
})

test('a product that moves to another category leaves the name that a batch edit gave it', async () => {
  await storeProducts(productRow(7, { category_id: 5, category_name: 'Tea' }))
  await updateLocalProduct(7, { category_id: 6 })
  const { products, outbox } = await contents()
  // The name has to be cleared in the row and in the queued change alike, or "Tea" would go on
  // standing beside category 6.
  const moved = { category_id: 6, category_name: null }
  expect([products[0], outbox[0]?.data]).toMatchObject([moved, moved])
})

test('stickers that are ordered by hand do not count as left over from the last print', async () => {
  await storeProducts(
    productRow(7, { barcode_sticker_status: 'printed', barcode_sticker_batch: 'B1' }),
    productRow(8, { barcode_sticker_status: 'pending', barcode_sticker_batch: 'B2' }),
  )
  const fields = { barcode_sticker_count: 3, barcode_sticker_status: 'pending' }
  // Product 7 goes from printed to pending, a new order, so its old batch is dropped. Product 8
  // was pending already and keeps B2.
  for (const id of [7, 8]) await persistProductStickerFields({ id }, fields)
  const { products } = await contents()
  expect(products.map(product => product.barcode_sticker_batch)).toEqual([null, 'B2'])
})

test('an edit before the first push goes with the product; one behind a push on its way waits for it', async () => {
  const product = await till.createLocalProduct(soap)
  await persistProductStickerFields(product, { barcode_sticker_status: 'pending' })
  await updateLocalProduct(product.local_id, { selling_price: 80 })
  // Both edits were merged into the waiting create, which keeps its other data such as created_by,
  // so no second entry exists.
  const [create, ...others] = (await contents()).outbox
  expect(others).toEqual([])
  expect(create).toMatchObject({
    action: 'create',
    data: { selling_price: 80, barcode_sticker_status: 'pending', created_by: 7 },
  })

  // Once a send has been tried, the server may already have the create as it was. A later edit
  // can't be merged into it any more and is queued behind it, under a temporary id made from the
  // local one.
  await markOutboxSendAttempt([Number(create?.id)])
  await updateLocalProduct(product.local_id, { selling_price: 70 })
  expect((await contents()).outbox[1]).toMatchObject({
    action: 'update',
    entity_id: `temp-${product.local_id}`,
  })
})

test('the edit of a product that another till has just made waits until the server knows the product', async () => {
  // The row is stored directly, so this outbox holds no create into which the edit could be
  // merged.
  await storeProducts(productRow(7, { pk: 'product:local:new', id: null, server_id: null, local_id: 'new' }))
  await updateLocalProduct('new', { selling_price: 80 })
  expect((await contents()).outbox).toMatchObject([
    { action: 'update', entity_id: 'temp-new', local_id: 'new', data: { selling_price: 80 } },
  ])
})

test('a product deleted before the first push was never there', async () => {
  const product = await till.createLocalProduct({ ...soap, stock: 5 })
  const deleted_at = new Date().toISOString()
  // These are the fields that removeProduct passes. The server never heard of the product, so
  // instead of a queued delete, the row, its opening movement and the waiting create all vanish
  // together.
  await expectAllOrNothing(() => updateLocalProduct(product.local_id, { deleted_at, is_active: false }), 4)
  expect(await contents()).toMatchObject({ products: [], stock_movements: [], outbox: [] })
})

test('many products are imported and cleared as one', async () => {
  expect(await bulkImportProductsDirect([])).toBe(0)
  const given = [
    { product_name: 'A' },
    { product_name: 'B', initial_stock: 4, cost_price: 2 },
    { product_name: 'C' },
  ]
  await expectAllOrNothing(() => bulkImportProductsDirect(given), 8)
  const { products, stock_movements, outbox } = await contents()
  expect(products.map(product => product.stock).sort()).toEqual([0, 0, 4])
  // Unlike a single creation, the import queues the opening stock as a movement of its own, behind
  // the products. Only B has one, which makes four entries for three products.
  expect(outbox.map(change => change.entity)).toEqual(['product', 'product', 'product', 'stock_movement'])
  // The note carries the local id of the stored movement, so the queued entry and the row can be
  // matched.
  const reference = `Initial stock (Excel import) [pos-ref:${stock_movements[0]?.local_id}]`
  expect(outbox[3]).toMatchObject({ data: { quantity: 4, cost: 2, notes: reference } })

  await storeProducts(productRow(7), productRow(8, { branch_id: 3 }))
  // Counts the three imported products and product 7; product 8 belongs to branch 3 and stays.
  expect(await clearProductsForBranch()).toBe(4)
  const cleared = await contents()
  expect(cleared).toMatchObject({ products: [{ id: 8 }], stock_movements: [] })
  // The imported products were never sent, so their entries go without a trace and just product 7
  // needs a delete.
  expect(cleared.outbox).toMatchObject([{ entity: 'product', action: 'delete', entity_id: 7 }])
  signIn({ branch_id: null })
  await expect(clearProductsForBranch()).rejects.toThrow('No branch selected')
})
