/*
 * Checks the shared product list against the browser's own IndexedDB. The tests store rows, which
 * marks their ids as stale, and then read through the till, the catalogue or the cache itself.
 * Many expectations use `toBe`, because screens draw by object identity: an unchanged product or
 * list must be the very same object after a read. The last test goes past the list to the lookups
 * by code and id.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { signIn } from '../../auth/testing'
import { setMeta } from '../../storage/database/meta'
import { writeTogether } from '../../storage/database/writeTogether'
import { withoutOfflineDB } from '../../storage/testing'
import * as catalogue from './catalogue'
import {
  getCachedProducts,
  invalidateProductsCache,
  onProductsChange,
  type ProductsChange,
} from './productCache'
import {
  findAllProductsByBarcode,
  findAllProductsByItemCode,
  findProductByItemCode,
  getLocalProductById,
} from './productLookups'
import { productRow, storeProducts } from './testing'
import * as till from './tillProducts'

const names = (products: readonly { product_name?: string | null }[]) =>
  products.map(product => product.product_name)

beforeEach(async () => {
  // The spy on `IDBIndex.prototype` would otherwise stay in place for the tests that follow.
  vi.restoreAllMocks()
  await withoutOfflineDB()
  signIn()
})

test('till and catalogue read one list, with the products of the branch that may be sold', async () => {
  // The same product a second time, as a local copy without a number. The shared `local_id` makes
  // them one, so `Product 1` is expected once.
  const copy = productRow(1, { pk: 'product:local:a', id: null, server_id: null, local_id: 'a' })
  await storeProducts(
    productRow(1, { local_id: 'a' }),
    copy,
    productRow(2, { is_active: 0 }),
    productRow(3, { branch_id: 3 }),
    productRow(4, { deleted_at: '2026-03-02T00:00:00.000Z' }),
    productRow(5),
  )
  const products = await till.getLocalProducts()
  expect(names(products)).toEqual(['Product 1', 'Product 5'])
  expect(products[0]).not.toHaveProperty('pk')
  expect(await catalogue.getLocalProducts()).toBe(products)

  // Takes product 5 off the list although its own row has not changed.
  await setMeta('barcode_dismissed_ids:2', ['5'])
  expect(names(await catalogue.getLocalProducts())).toEqual(['Product 1'])
  signIn({ branch_id: 3 })
  expect(names(await till.getLocalProducts())).toEqual(['Product 3'])
})

test('a new stock changes the product itself, everything else replaces it, and whoever follows is told', async () => {
  await storeProducts(productRow(1), productRow(2), productRow(3))
  const before = await getCachedProducts()
  const [first, second] = before
  const heard: ProductsChange[] = []
  const stop = onProductsChange(change => heard.push(change))

  // Both fields are in `STOCK_FIELDS`, so the patch writes into the object in place and the array
  // stays the same.
  await storeProducts(productRow(1, { stock: 4, updated_at: '2026-03-02' }))
  expect(await getCachedProducts()).toBe(before)
  expect(first?.stock).toBe(4)
  expect(heard).toMatchObject([{ stockOnly: true, changedIds: ['1'] }])

  await storeProducts(
    productRow(1, { selling_price: 11, item_code: undefined }),
    productRow(2, { is_active: 0 }),
    productRow(4, { product_name: 'Tea' }),
    productRow(6, { branch_id: 3 }),
  )
  const after = await getCachedProducts()
  // New products go in front and replaced ones keep their place: 4, 1, 2, 3 becomes 4, 1, 3, as 2
  // has no successor. Product 6 belongs to another branch and never enters.
  expect(names(after)).toEqual(['Tea', 'Product 1', 'Product 3'])
  expect(after[1]).toMatchObject({ selling_price: 11, item_code: undefined })
  expect(heard[1]?.replacements).toContainEqual({ previous: second, next: null })
  // The second batch of four rows is announced once, not row by row.
  expect(heard).toHaveLength(2)
  stop()
})

test('products that changed are read again alone, and those unchanged keep their objects', async () => {
  await storeProducts(productRow(1), productRow(2), productRow(3))
  const [first] = await getCachedProducts()
  await storeProducts(productRow(2, { product_name: 'Tea' }), productRow(3, { branch_id: 9 }))
  const reads = vi.spyOn(IDBIndex.prototype, 'getAll')
  const patched = await getCachedProducts()
  expect(names(patched)).toEqual(['Product 1', 'Tea'])
  // The spy records the key of each index read: 2 and 3 were stored again, 1 was not.
  expect(reads.mock.calls.map(([asked]) => asked)).toEqual([2, 3])

  invalidateProductsCache()
  const read = await getCachedProducts()
  expect(names(read)).toEqual(['Product 1', 'Tea'])
  // The full read builds new objects, but `isSameProduct` finds no difference and the known one is
  // kept.
  expect(read[0]).toBe(first)
  invalidateProductsCache()
  // With the same objects in the same order, even the array is kept.
  expect(await getCachedProducts()).toBe(read)
})

test('a product of this device stays once when its number comes, and goes when it is deleted', async () => {
  await storeProducts(productRow(1, { pk: 'product:local:a', id: null, server_id: null, local_id: 'a' }))
  await getCachedProducts()
  // The two keys leave the stale ids `1` and `a`. The numbered row also bears `a`, which leads to
  // the local product in the list, and takes its place there.
  await writeTogether(['products'], tx => {
    tx.put('products', productRow(1, { local_id: 'a' }))
    tx.delete('products', 'product:local:a')
  })
  expect(await getCachedProducts()).toMatchObject([{ id: 1, local_id: 'a' }])
  // A product that can no longer be read is patched in as a deleted one, which removes it from the
  // list.
  await writeTogether(['products'], tx => tx.delete('products', 'product:1'))
  expect(await getCachedProducts()).toEqual([])
})

test('products that share their name are all on the list, also before the server knows them', async () => {
  await storeProducts(productRow(1, { product_name: 'Soap', barcode: null, local_id: 'elsewhere' }))
  for (const selling_price of [20, 30]) await till.createLocalProduct({ product_name: 'Soap', selling_price })
  // `sort` without a comparer orders by text, which suits these prices of two digits.
  expect((await getCachedProducts()).map(product => product.selling_price).sort()).toEqual([10, 20, 30])
})

test('what changes while the list is read is in it', async () => {
  await storeProducts(productRow(1), productRow(2))
  // The second call finds the work begun by the first and waits for it, so both get one list.
  const reading = [getCachedProducts(), getCachedProducts()]
  // Gives the read a chance to begin, so that the next write can fall into it.
  await new Promise(resolve => setTimeout(resolve))
  await storeProducts(productRow(1, { stock: 3, product_name: 'Soap' }))
  const [one, other] = await Promise.all(reading)
  expect(other).toBe(one)
  expect((await getCachedProducts())[0]).toMatchObject({ product_name: 'Soap', stock: 3 })
})

test('codes are found straight from the database, in any case', async () => {
  await storeProducts(
    productRow(1, { barcode: 'ABC' }),
    productRow(2, { barcode: 'ABC', item_code: 'P1' }),
    productRow(3, { barcode: 'AbC', is_active: false }),
    productRow(4, { barcode: 'AbC-12x' }),
  )
  expect(names(await till.findProductsByCode('abc-12X'))).toEqual(['Product 4'])
  // Product 3 has the same barcode in another case but is not active, and product 4 only begins
  // with it.
  expect(names(await findAllProductsByBarcode(' abc '))).toEqual(['Product 1', 'Product 2'])
  expect(names(await findAllProductsByItemCode('p1'))).toEqual(['Product 1', 'Product 2'])
  // Two products answer to this code, so the lookup for a single one gives null instead of picking
  // one.
  expect(await findProductByItemCode('p1')).toBeNull()
  expect(names(await till.searchLocalProducts('abc'))).toHaveLength(2)
  expect(await getLocalProductById(3)).toBeNull()
  // The id is given as text and still finds the row whose id is a number.
  expect(await getLocalProductById('3', { includeInactive: true })).toMatchObject({ id: 3 })
})
