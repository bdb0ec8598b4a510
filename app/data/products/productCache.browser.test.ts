import { beforeEach, expect, test, vi } from 'vitest'
import { setMeta } from '../../storage/database/meta'
import { withoutOfflineDB } from '../../storage/testing'
import * as catalogue from './catalogue'
import {
  getCachedProducts,
  invalidateProductsCache,
  onProductsChange,
  type ProductsChange,
  patchCachedProducts,
} from './productCache'
import { findAllProductsByBarcode, findProductByItemCode, getLocalProductById } from './productLookups'
import { productRow, signIn, storeProducts } from './testing'
import * as till from './tillProducts'

const names = (products: readonly { product_name?: string | null }[]) =>
  products.map(product => product.product_name)

beforeEach(async () => {
  vi.restoreAllMocks()
  await withoutOfflineDB()
  signIn()
  invalidateProductsCache()
})

test('till and catalogue read one list, with the products of the branch that may be sold', async () => {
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

  expect(patchCachedProducts([{ id: '1', stock: 4, updated_at: '2026-03-02' }])).toMatchObject({
    rows: before,
    stockOnly: true,
    changedIds: ['1'],
  })
  expect(await getCachedProducts()).toBe(before)
  expect(first?.stock).toBe(4)

  const result = patchCachedProducts([
    { id: 1, selling_price: 11 },
    { id: 1, item_code: 'X' },
    { id: 2, is_active: 0 },
    { id: 4, product_name: 'Tea' },
    { id: 5, stock: 3 },
    { id: 6, product_name: 'Elsewhere', business_id: 1, branch_id: 3 },
  ])
  expect(names(result?.rows ?? [])).toEqual(['Tea', 'Product 1', 'Product 3'])
  expect(result?.rows[1]).toMatchObject({ stock: 4, selling_price: 11, item_code: 'X' })
  expect(result?.replacements).toContainEqual({ previous: second, next: null })
  expect(heard).toHaveLength(2)
  stop()
})

test('products that changed are read again alone, and those unchanged keep their objects', async () => {
  await storeProducts(productRow(1), productRow(2), productRow(3))
  const [first] = await getCachedProducts()
  await storeProducts(productRow(2, { product_name: 'Tea' }), productRow(3, { branch_id: 9 }), productRow(4))
  invalidateProductsCache([2, 3])
  const patched = await getCachedProducts()
  expect(names(patched)).toEqual(['Product 1', 'Tea'])

  invalidateProductsCache()
  const read = await getCachedProducts()
  expect(names(read)).toEqual(['Product 1', 'Tea', 'Product 4'])
  expect(read[0]).toBe(first)
  invalidateProductsCache()
  expect(await getCachedProducts()).toBe(read)
})

test('what changes while the list is read is in it', async () => {
  await storeProducts(productRow(1), productRow(2))
  const reading = [getCachedProducts(), getCachedProducts()]
  await new Promise(resolve => setTimeout(resolve))
  patchCachedProducts([{ id: 1, stock: 3, product_name: 'Soap' }])
  const [one, other] = await Promise.all(reading)
  expect(other).toBe(one)
  expect((await getCachedProducts())[0]).toMatchObject({ product_name: 'Soap', stock: 3 })
})

test('codes are found straight from the database, in any case of a plain code', async () => {
  await storeProducts(
    productRow(1, { barcode: 'ABC' }),
    productRow(2, { barcode: 'ABC', item_code: 'P1' }),
    productRow(3, { barcode: 'AbC', is_active: false }),
  )
  expect(names(await findAllProductsByBarcode(' abc '))).toEqual(['Product 1', 'Product 2'])
  expect(await findProductByItemCode('p1')).toBeNull()
  expect(names(await till.searchLocalProducts('abc'))).toHaveLength(2)
  expect(await getLocalProductById(3)).toBeNull()
  expect(await getLocalProductById('3', { includeInactive: true })).toMatchObject({ id: 3 })
})
