/*
 * Fills the offline database once and checks the readers of rows, pages and queries against it,
 * along with the viewer's reads. The tests share the seeded records and leave them unchanged;
 * those that need stock movements or layers add them to stores of their own. Sizes are chosen to
 * cross the limits of the code, such as the page of 256 and the deletion portion of 200, and spies
 * on IndexedDB count the transactions this takes.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { bulkUpsert } from '../database/bulk'
import { withoutOfflineDB } from '../testing'
import { listUnsyncedGhostRecords } from '../upkeep/inspection'
import { getLatestStockInDates, getProductsInPages } from './pages'
import {
  bulkDeleteByPk,
  forEachByIndexRange,
  getByIds,
  getByIndexRange,
  getRowsByPkPrefix,
  getStoreCount,
} from './queries'
import {
  getAllFromTablesByTable,
  getAllFromTablesByTableMulti,
  getRecentTablesByBranch,
  getTableRowsByCompoundIndex,
  getTablesRowsByTableOrEntity,
} from './rows'
import {
  getCappedRowsForViewerGenericTable,
  getCappedRowsForViewerStore,
  getTablesStoreStats,
} from './viewerRows'

/**
 * Months count from 0 here, so at(9) is 9 May 2024. ISO texts of equal length sort as their times
 * do, which the indexes on dates rely on.
 */
const at = (day: number) => new Date(Date.UTC(2024, 4, day)).toISOString()
const pks = (rows: { pk: string }[]) => rows.map(({ pk }) => pk)

/**
 * Each row is dated by its place in the list: sales:local:5 comes fifth, gets 5 May and is thereby
 * the newest bill of branch 3. Bill number 123 is stored once as text with zeros and once as a
 * number.
 */
const rows = [
  { pk: 'sales:1', table: 'sales', entity: 'sale', server_id: 1, branch_id: 3, sale_number: '00123' },
  { pk: 'sale:2', table: 'sales', entity: 'sale', server_id: 2, branch_id: 3, sale_number: 123 },
  { pk: 'sales:3', table: 'sales', entity: 'sale', server_id: 3, branch_id: null, sale_number: '#9' },
  { pk: 'sales:4', table: 'sales', entity: 'sale', server_id: 4, branch_id: 5 },
  {
    pk: 'sales:local:5',
    table: 'sales',
    entity: 'sale',
    server_id: 0,
    local_id: '5',
    branch_id: 3,
    deleted_at: at(9),
  },
  { pk: 'payment_method:1', table: 'payment_methods', server_id: '12', branch_id: 3, product_id: 42 },
  { pk: 'payment_method:2', table: 'pos_v3_payment_methods', branch_id: 3, product_id: '42' },
].map((row, i) => ({ ...row, created_at: at(i + 1), updated_at: at(i + 1) }))

beforeAll(async () => {
  await withoutOfflineDB()
  await bulkUpsert('tables', rows)
  // 600 products fill two pages and part of a third. Branches 1 and 2 alternate, so each has 300,
  // still more than one page.
  await bulkUpsert(
    'products',
    Array.from({ length: 600 }, (_, i) => ({
      pk: `product:${i}`,
      server_id: i + 1,
      business_id: 1,
      branch_id: 1 + (i % 2),
      updated_at: at(1 + (i % 20)),
    })),
  )
})

// The order of the results counts too. Under one index key rows come by pk, and "sale:2" sorts
// before "sales:1" because a colon precedes letters. Null is no valid index key, so sales:3 is
// missing from the list of branch 3. The typed " #00123 " is looked up as "00123" before 123,
// which puts sales:1 ahead of sale:2. Read from its end, the branch index begins with branch 5,
// whatever the dates in branch 3.
test.each<[string, () => Promise<{ pk: string }[]>, string[]]>([
  [
    'a kind',
    () => getAllFromTablesByTable('sales'),
    ['sale:2', 'sales:1', 'sales:3', 'sales:4', 'sales:local:5'],
  ],
  ['a branch', () => getAllFromTablesByTable('sales', 3), ['sale:2', 'sales:1', 'sales:local:5']],
  [
    'both names of a kind',
    () => getAllFromTablesByTableMulti(['pos_v3_payment_methods', 'payment_methods']),
    ['payment_method:2', 'payment_method:1'],
  ],
  [
    'names of tables and entities',
    () => getTablesRowsByTableOrEntity(['payment_methods'], ['sale']),
    ['payment_method:1', 'sale:2', 'sales:1', 'sales:3', 'sales:4', 'sales:local:5'],
  ],
  [
    'a bill number as typed',
    () => getTableRowsByCompoundIndex('sales', 'table_sale_number', ' #00123 '),
    ['sales:1', 'sale:2'],
  ],
  ['the newest bills of a branch', () => getRecentTablesByBranch('sales', 3, 2), ['sales:local:5', 'sale:2']],
  ['a key prefix', () => getRowsByPkPrefix('tables', 'sales:local:'), ['sales:local:5']],
  [
    'a stretch from its end',
    () => getByIndexRange('tables', 'table_branch_updated', null, 2, 'prev'),
    ['sales:4', 'sales:local:5'],
  ],
  ['bills that the server never got', () => listUnsyncedGhostRecords(), ['sales:local:5']],
])('rows are found by %s', async (_case, read, expected) => {
  expect(pks(await read())).toEqual(expected)
})

test('the catalogue comes in pages, whole or for one branch', async () => {
  const transactions = vi.spyOn(IDBDatabase.prototype, 'transaction')
  expect(await getProductsInPages()).toHaveLength(600)
  // 256, 256 and 88 records: one transaction for each page.
  expect(transactions).toHaveBeenCalledTimes(3)
  transactions.mockRestore()
  const ofBranch = await getProductsInPages({ business_id: '1', branch_id: 2 })
  expect(ofBranch).toHaveLength(300)
  // If the next page began with the last key instead of behind it, a product would appear twice at
  // the border.
  expect(new Set(pks(ofBranch)).size).toBe(300)
})

// Movement 3 is deleted, 4 belongs to another branch and 5 went out. That leaves 1 and 2, whose
// types differ only in case, and the later one wins.
test('stock came in when the latest valid movement says so', async () => {
  const movement = { product_id: 8, movement_type: 'In', branch_id: 3 }
  await bulkUpsert('stock_movements', [
    { ...movement, pk: 'stock_movement:1', created_at: at(1) },
    { ...movement, pk: 'stock_movement:2', created_at: at(2), movement_type: 'IN' },
    { ...movement, pk: 'stock_movement:3', created_at: at(3), deleted_at: at(3) },
    { ...movement, pk: 'stock_movement:4', created_at: at(4), branch_id: 4 },
    { ...movement, pk: 'stock_movement:5', created_at: at(5), movement_type: 'out' },
  ])
  expect(await getLatestStockInDates({ branch_id: 3 })).toEqual({ 8: Date.parse(at(2)) })
})

// Keys 600 to 699 have no record, and null, the empty key and the repeated one drop out, which
// leaves 600. Where the store has no getMany, bulkRead takes the range, since 700 keys are more
// than 200 and the 600 records counted are fewer than 2800.
test.each([false, true])('records are found by many keys (in one range: %s)', async bulkRead => {
  const keys = Array.from({ length: 700 }, (_, i) => `product:${i}`)
  const found = await getByIds('products', [...keys, null, '', 'product:1'], { bulkRead })
  expect(found.size).toBe(600)
  expect(found.get('product:7')).toMatchObject({ server_id: 8 })
  expect(await getByIds('products', ['sales:1'], { bulkRead })).toEqual(new Map())
})

test('a walk ends when its visitor says so, and fails with it', async () => {
  // The mock has already recorded the current call when this runs, so the third visit is the first
  // to return false.
  const visit = vi.fn(() => visit.mock.calls.length < 3)
  await forEachByIndexRange('products', 'server_id', null, 'next', visit)
  expect(visit).toHaveBeenCalledTimes(3)
  const fault = () => {
    throw new Error('no sense in this record')
  }
  // The visitor's own error has to reach the caller.
  await expect(forEachByIndexRange('products', 'server_id', null, 'next', fault)).rejects.toThrow('no sense')
})

test('the viewer gets the end of what is long, and counts by kind', async () => {
  const products = await getCappedRowsForViewerStore('products', 2)
  // The end is meant by pk as text, where product:99 comes after product:599.
  expect([pks(products.rows), products.total]).toEqual([['product:99', 'product:98'], 600])
  const sales = await getCappedRowsForViewerGenericTable('sales', { branchId: 3, limit: 2 })
  // The total covers the whole kind, including other branches and the deleted bill, while the rows
  // keep to branch 3 and the limit.
  expect([pks(sales.rows), sales.total]).toEqual([['sales:local:5', 'sale:2'], 5])
  expect(await getTablesStoreStats()).toMatchObject({ total: 7, byType: { sales: 5 } })
})

test('many records are deleted in portions', async () => {
  await bulkUpsert(
    'stock_layers',
    Array.from({ length: 450 }, (_, i) => ({ pk: `layer:${i}` })),
  )
  const transactions = vi.spyOn(IDBDatabase.prototype, 'transaction')
  await bulkDeleteByPk(
    'stock_layers',
    Array.from({ length: 449 }, (_, i) => `layer:${i}`),
  )
  // 449 keys make portions of 200, 200 and 49. The one layer left out of the list must survive.
  expect(transactions).toHaveBeenCalledTimes(3)
  transactions.mockRestore()
  expect(await getStoreCount('stock_layers')).toBe(1)
})
