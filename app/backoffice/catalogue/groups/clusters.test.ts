/*
 * Checks how rows are joined into clusters and names, and how groups are filtered and limited.
 * Rows are written as short texts, indexed, grouped, and turned back into texts of ids, so "02 1"
 * means that rows 0 and 2 share a group and row 1 is alone.
 */
import { expect, test } from 'vitest'
import type { Product } from '../../../data/products/product'
import {
  buildDuplicateIndex,
  filterLowStockClusters,
  groupProductsByCluster,
  groupProductsByName,
  takeVisibleGroups,
} from './clusters'

/** Each row as "name/variant/barcode/stock"; its place is its id. */
function catalogue(...rows: string[]): Product[] {
  // Parts left out at the end are undefined, as in "Rice".
  return rows.map((row, at) => {
    const [product_name, variant_name, barcode, stock] = row.split('/')
    return { local_id: String(at), product_name, variant_name, barcode, stock }
  })
}
const ids = (rows: readonly Product[]) => rows.map(row => row.local_id).join('')
const shapeOf = (groups: Map<string, readonly Product[]>) => [...groups.values()].map(ids).join(' ')

// The last two columns are the groups by cluster and by name. With a shared barcode, rows 0 and 2
// meet in 111. By name all three join, but a cluster is added whole, hence "021".
test.each([
  ['a name in any spelling', ['Green  Tea//1', ' green tea //1 ', 'Milk//1'], '01 2', '01 2'],
  ['a shared barcode', ['Shirt//111', 'Shirt/Blue/222', 'Shirt/Red/111'], '02 1', '021'],
  ['a chain of both', ['Shirt//111', 'Shirt/Blue/222', 'Shirt/Red/111', 'Shirt/red/222'], '0123', '0123'],
  ['neither variant nor barcode', ['Rice', 'Rice'], '0 1', '01'],
  ['no name', ['//1', '//1'], '0 1', '0 1'],
  ['names that are numbers', ['2024', '7'], '0 1', '0 1'],
])('rows with %s', async (_, rows, clusters, names) => {
  const products = catalogue(...rows)
  const index = await buildDuplicateIndex(products)
  expect(shapeOf(await groupProductsByCluster(products, index))).toBe(clusters)
  expect(shapeOf(await groupProductsByName(products, index))).toBe(names)
})

test('a search that finds one row shows its cluster, as far as the filters allow', async () => {
  const products = catalogue('Tea//1/3', 'Tea//1/0', 'Tea//1/4', 'Tea//2/9')
  const index = await buildDuplicateIndex(products)
  // Only row 2 is found. Row 3 has another barcode and stays out, and the filter then drops row 1.
  const found = products.slice(2, 3)
  expect(shapeOf(await groupProductsByCluster(found, index))).toBe('012')
  expect(shapeOf(await groupProductsByName(found, index, row => row.stock !== '0'))).toBe('02')
})

// Tea has 3 + 4 = 7, above 5. Jam has 7 - 2 = 5, which still counts as low.
test('stock is low when the rows of a cluster together have little', async () => {
  const products = catalogue('Tea//1/3', 'Tea//1/4', 'Jam//2/7', 'Jam//2/-2', 'Oil///5', 'Salt///6')
  expect(ids(filterLowStockClusters(products, await buildDuplicateIndex(products), 5))).toBe('234')
})

test('the group that crosses the limit is still shown, and a huge one counts as one page', () => {
  const taken = (limit: number, ...sizes: number[]) =>
    takeVisibleGroups(
      sizes.map((size, at) => [String(at), Array(size).fill({})]),
      limit,
      50,
    ).size
  // 30 + 30 passes 50 at the second group. The 5,000 count as 50, and 50 more reach 100.
  expect([taken(50, 30, 30, 10), taken(100, 5000, 50, 1)]).toEqual([2, 2])
})
