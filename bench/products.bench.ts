/*
 * Compares the app's product look-ups, list, search and stock update with the least work IndexedDB
 * or a plain loop needs for the same result. The 50,000 rows are stored once before the test, and
 * every comparison runs on them in turn. The list comparison drops the cache in each round, while
 * the search works on one list fetched beforehand. The stock comparison comes last, as it changes
 * the rows.
 */
import { beforeAll, test, vi } from 'vitest'
import { authService } from '../app/auth/authService'
import { person } from '../app/auth/testing'
import { getCachedProducts, invalidateProductsCache } from '../app/data/products/productCache'
import { findAllProductsByBarcode, findAllProductsByItemCode } from '../app/data/products/productLookups'
import { filterProductsBySearchQuery } from '../app/data/products/productSearch'
import { bulkUpsert } from '../app/storage/database/bulk'
import { openOfflineDB } from '../app/storage/database/connection'
import { makePk, type TableRow } from '../app/storage/database/schema'
import { writeTogether } from '../app/storage/database/writeTogether'
import { compare } from './compare'

const COUNT = 50_000
const shop = { business_id: 1, branch_id: 2 }

beforeAll(async () => {
  vi.spyOn(authService, 'getUser').mockResolvedValue(person(shop))
  const rows = Array.from({ length: COUNT }, (_, index) => {
    const id = index + 1
    const names = {
      product_name: `Milk powder ${id}`,
      variant_name: '400 g',
      barcode: `479${id}`,
      item_code: `${id}`,
    }
    const times = { created_at: '2026-01-02T03:04:05.678Z', updated_at: '2026-01-02T03:04:05.678Z' }
    const figures = { selling_price: 1250.5, average_cost: 1100, stock: 12 }
    return {
      pk: makePk('product', id),
      table: 'products',
      server_id: id,
      id,
      ...shop,
      ...names,
      ...times,
      ...figures,
    }
  })
  await bulkUpsert('products', rows, { initialImport: true })
})

async function readBare(read: (store: IDBObjectStore) => IDBRequest<TableRow[]>): Promise<TableRow[]> {
  // The request is made in the same step as its transaction, because an IndexedDB transaction
  // closes by itself once it has nothing left to do.
  const request = read((await openOfflineDB()).transaction('products').objectStore('products'))
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = reject
  })
}

const storeStock = (round: number, stock: number) =>
  writeTogether(['products'], async tx => {
    // The row is read and put back in one transaction, with its other fields kept. Round 0 changes
    // product 1, round 1 product 2, so a round must stay below 50,000 to find a row.
    tx.put('products', { ...(await tx.get('products', makePk('product', 1 + round))), stock })
  })

test('50,000 products', async () => {
  const lookUps = { barcode: findAllProductsByBarcode, item_code: findAllProductsByItemCode }
  for (const [field, find] of Object.entries(lookUps)) {
    // 7919 shares no factor with 50,000, so the codes jump about and do not repeat for 50,000
    // rounds. Round 1 asks for product 7920: barcode 4797920 or item code 7920, as text like the
    // stored values.
    const code = (round: number) => `${field === 'barcode' ? '479' : ''}${1 + ((round * 7919) % COUNT)}`
    await compare(
      `Look-up by ${field}, against the bare index`,
      {
        ours: round => find(code(round)),
        bare: round => readBare(store => store.index(field).getAll(code(round))),
      },
      200,
    )
  }

  await compare(
    'The list of all products, against reading the bare store',
    {
      ours: async () => {
        invalidateProductsCache()
        await getCachedProducts()
      },
      bare: () => readBare(store => store.getAll()),
    },
    5,
  )

  const products = await getCachedProducts()
  await compare(
    'Search in the list, against a plain scan',
    {
      // Round 3 looks for "powder 39", which the plain scan finds in 39, 390 to 399, 3900 to 3999
      // and 39000 to 39999: 1,111 products. Round 0 looks for "powder 09" and finds none there,
      // since no number begins with a zero.
      ours: async round => filterProductsBySearchQuery(products, `powder ${round % 50}9`),
      bare: async round => {
        const query = `powder ${round % 50}9`
        return products.filter(({ product_name, variant_name, barcode, item_code }) =>
          [product_name, variant_name, barcode, item_code].some(text => text?.toLowerCase().includes(query)),
        )
      },
    },
    50,
  )
  await compare(
    'A new stock stored and in the list, against storing it',
    {
      // The cache is not dropped by hand here, so the time covers the write and whatever the list
      // needs after it. The two sides write different stocks, 1 and 2, so neither just repeats the
      // other's value for the same product.
      ours: async round => {
        await storeStock(round, 1)
        await getCachedProducts()
      },
      bare: round => storeStock(round, 2),
    },
    200,
  )
})
