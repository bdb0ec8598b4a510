/*
 * Runs the catalogue against stored product rows and checks what its lookups by code and id, its
 * text search and its version counter answer. Each test begins with the same five products,
 * already read into memory, and then stores further or changed rows. The catalogue follows those
 * in the background, so a test either waits with `comes` or reads the products itself before it
 * looks.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { shop, signIn } from '../../auth/testing'
import { getCachedProducts } from '../../data/products/productCache'
import { productRow, storeProducts } from '../../data/products/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { catalogue } from './catalogue'

const names = (text: string) => catalogue.search(text).map(product => product.product_name)
/**
 * The match type leads the ids, so one comparison covers the kind of code and the order: item
 * codes stand before barcodes.
 */
const codes = (code: string) => {
  const { matches, matchType } = catalogue.byCode(code)
  return [matchType, ...matches.map(({ id }) => id)]
}
/**
 * Tried again for up to ten seconds, as the catalogue holds back a new reading of the whole list
 * while the till is in use.
 */
const comes = (expected: () => void) => vi.waitFor(expected, { timeout: 10_000 })

beforeEach(async () => {
  vi.restoreAllMocks()
  await withoutOfflineDB()
  signIn()
  // "ab1" is the barcode of two products and the item code of a third. "77" is an item code, the
  // beginning of a barcode and a part of two names, so that one search meets several ranks.
  await storeProducts(
    productRow(1, { product_name: 'Soap', barcode: 'AB1', item_code: 'x' }),
    productRow(2, { product_name: 'Rice', barcode: 'ab1', item_code: '77' }),
    productRow(3, { product_name: 'Tea 77', barcode: '900', item_code: 'AB1' }),
    productRow(4, { product_name: 'Apple 77', barcode: '901', item_code: '' }),
    productRow(5, { product_name: 'Bread', barcode: '770', item_code: '' }),
  )
  // `start` returns what ends the following. The index belongs to the module and outlives a test,
  // so each one stops its own.
  onTestFinished(catalogue.start(shop))
  await comes(() => expect([catalogue.all().length, catalogue.isRead()]).toEqual([5, true]))
})

test('codes are found in any case, and exact codes lead the search', () => {
  expect(codes(' aB1 ')).toEqual(['both', 3, 1, 2])
  expect(codes('')).toEqual(['barcode'])
  expect(names('77')).toEqual(['Rice', 'Bread', 'Apple 77', 'Tea 77'])
  for (const text of [' ', '@rice', '&rice']) expect(names(text)).toEqual([])
})

test('of products with one name, those in stock come first', async () => {
  await storeProducts(
    productRow(6, { product_name: 'Milk', item_code: 'old', stock: -1, allow_sale_out_of_stock: true }),
    productRow(7, { product_name: 'milk', item_code: 'new', stock: 10 }),
  )
  await comes(() => expect(names('milk')).toEqual(['milk', 'Milk']))
})

test('what is called just so comes first, also behind many that only contain the word', async () => {
  // Sixty names contain the word, more than the 50 that a search returns. With Milk and the five
  // from the start that makes 66.
  const powders = Array.from({ length: 60 }, (_, index) =>
    productRow(100 + index, { product_name: `Item ${index} milk powder`, item_code: `P${index}` }),
  )
  await storeProducts(...powders, productRow(200, { product_name: 'Milk', item_code: 'M' }))
  await comes(() => expect(catalogue.all().length).toBe(66))
  expect(names('milk ')).toHaveLength(50)
  expect(names('milk ')[0]).toBe('Milk')
})

test('a changed product is found by its new code alone, and a new stock is heard', async () => {
  const version = catalogue.version()
  const change = async (fields: object) => {
    await storeProducts(productRow(5, { product_name: 'Bread', barcode: '555', item_code: '', ...fields }))
    // Reads the change now, so that the checks after it need no waiting.
    await getCachedProducts()
  }
  await change({})
  expect([codes('770'), codes('555')]).toEqual([['barcode'], ['barcode', 5]])
  await change({ stock: 3 })
  // Two steps: one for the new barcode, one for the stock.
  expect([catalogue.byId('5')?.stock, catalogue.version()]).toEqual([3, version + 2])
  await change({ is_active: 0 })
  expect([codes('555'), names('bread')]).toEqual([['barcode'], []])
})

test('changes from elsewhere arrive by themselves, and a code that is not here yet is asked for', async () => {
  await storeProducts(productRow(6, { product_name: 'Milk', barcode: '600' }))
  // Not awaited in the list first: the answer may come from the database before the index knows
  // product 6.
  expect((await catalogue.resolveExactProductMatches('600')).matches).toMatchObject([{ id: 6 }])
  await comes(() => expect(names('milk')).toEqual(['Milk']))
})
