/*
 * Checks stock history, corrections of movements, bill and supplier labels and the renumbering of
 * bills against stored rows. Each test starts with one signed-in user and one product, adds what
 * it needs with `fill` or through the functions that the app itself uses, and compares results,
 * stored rows and the outbox. Outbox entries are compared by position, so the order in which a
 * test makes its corrections is part of what it expects.
 */
import { beforeEach, expect, test } from 'vitest'
import { getCurrentUserContext } from '../../auth/scope'
import { signIn } from '../../auth/testing'
import { contents, expectAllOrNothing, fill, row, shop } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { createProduct } from '../products/productWrites'
import { readBilledProducts } from '../reports/readSupplierTrade'
import { buildProductIdsForBillKeys } from './billMovements'
import {
  updateStockMovementCost,
  updateStockMovementSupplierAndBill,
  updateStockRemoveReturnTracking,
} from './editMovement'
import { migrateStockMovementsToStore } from './migrateMovements'
import { readMovements, readMovementsOfProducts } from './movementReads'
import { createStockAdjustment } from './recordMovement'
import { buildProductStockReferenceMaps } from './referenceMaps'
import { runSupplierBillSequentialRenumberOnceForBranch } from './renumberBills'
import { getProductSaleHistoryPage } from './saleHistory'
import { mergeSaleRowsIntoStockMovementHistory } from './saleMovements'
import { getProductStockIns } from './stockIns'
import type { StockMovement } from './stockMovement'

/**
 * Known as 5 and as 'rice'. Its average of 50 equals the default cost in `movement`, so a changed
 * average comes from the correction under test.
 */
const rice = row('product', 5, { local_id: 'rice', product_name: 'Rice', stock: 10, average_cost: 50 })
/**
 * Takes one digit only: `day(3)` is 3 August, while `day(10)` would not be a valid date.
 */
const day = (number: number) => `2026-08-0${number}T08:00:00.000Z`

/**
 * A stock-in of 10 pieces at 50 on day 1, unless `fields` says otherwise; they are spread last and
 * win.
 */
function movement(id: number, fields: object): StockMovement {
  const base = { product_id: 5, movement_type: 'in', quantity: 10, cost: 50, created_at: day(1) }
  return { ...row('stock_movement', id, base), ...fields }
}

/**
 * Gives a sale and its single line, tied by `sale_id` and number. `fields` changes the sale and
 * `line` the line, so a test can spoil either one.
 */
function sale(id: number, fields: object = {}, line: object = {}) {
  const number = `ab12c${id}`
  const sold = { product_id: 5, quantity: 2, line_total: 20, sale_id: id, sale_number: number }
  return [
    row('sales', id, { sale_number: number, created_at: day(2), ...fields }),
    row('sale_items', id, { ...sold, ...line }),
  ]
}

beforeEach(async () => {
  await withoutOfflineDB()
  localStorage.clear()
  signIn()
  // Filling other tables later keeps this row: the cost test still finds it as the first product.
  await fill({ products: [rice] })
})

test('a sale stands in the history once', async () => {
  // What a sale leaves among the movements. The note has the number in capitals and the sale has
  // it in small letters, so matching must ignore case.
  const made = {
    notes: 'POS Sale #AB12C1',
    movement_type: 'out',
    quantity: 2,
    stock_before: 10,
    stock_after: 8,
  }
  await fill({
    stock_movements: [movement(1, {}), movement(2, { ...made, created_at: day(2) })],
    tables: [
      ...sale(1),
      ...sale(2, { status: 'Void' }),
      ...sale(3, {}, { line_total: -20 }),
      ...sale(4, {}, { item_code: 'REFUND' }),
    ],
  })
  // Only sale 1 counts: 2 is void, 3 has a negative line total and 4 is a refund line.
  const { rows } = await getProductSaleHistoryPage([5], 10)
  expect(rows).toMatchObject([{ source: 'sale_item', sale_number: 'ab12c1' }])
  const stored = await readMovementsOfProducts([5], shop)
  // Movement 2 already stands for the sale, so the sale line is not added beside it.
  expect(mergeSaleRowsIntoStockMovementHistory(stored, rows)).toMatchObject([{ id: 2 }, { id: 1 }])
  // Neither note has the plain form of a till sale, though both name its number. The movement and
  // the sale line must therefore both stay, which makes two rows.
  for (const notes of ['Wholesale #AB12C1', 'POS [pos-ref:a] Sale #AB12C1 [pos-ref:b]']) {
    const byHand = movement(3, { ...made, notes })
    expect(mergeSaleRowsIntoStockMovementHistory([byHand], rows)).toHaveLength(2)
  }
})

test('the stock-ins of a product are found under any of its ids', async () => {
  // One movement lies under the local id, one under the server id as text. The third has the right
  // product but another branch and must not appear.
  await fill({
    stock_movements: [
      movement(1, { product_id: 'rice', created_at: day(1) }),
      movement(2, { product_id: '5', created_at: day(2) }),
      movement(3, { branch_id: 99 }),
    ],
  })
  for (const id of [5, 'rice']) {
    expect((await getProductStockIns(id)).map(row => row.id)).toEqual([2, 1])
  }
})

test('movements that an older version has left are found in every branch of their user', async () => {
  // These rows lie in the general `tables` store and carry their table name, where the migration
  // has to find them.
  const left = [2, 3].map(branch_id => ({ ...movement(branch_id, { branch_id }), table: 'stock_movements' }))
  await fill({ tables: left })
  for (const branch_id of [2, 3]) {
    signIn({ id: 99, branch_id })
    // The first run happens while branch 2 is signed in. The row of branch 3 must survive it and
    // be found in the second round.
    await migrateStockMovementsToStore()
    expect(await readMovements('branch_id', [branch_id], { ...shop, branch_id })).toMatchObject([
      { id: branch_id },
    ])
  }
})

test('the newest sales of a product come first, also when several were made at once', async () => {
  // Sales 4, 5 and 6 share one time, so a page of two ends in the middle of them.
  const times = [1, 2, 3, 4, 4, 4, 5].map((at, index) => sale(index + 1, { created_at: day(at) }))
  await fill({ tables: times.flat() })
  const first = await getProductSaleHistoryPage([5], 2)
  expect(first).toMatchObject({ rows: [{ created_at: day(5) }, { created_at: day(4) }], hasMore: true })
  // A page that takes exactly all seven must not promise more.
  const all = await getProductSaleHistoryPage([5], 7)
  expect([all.rows.length, all.hasMore]).toEqual([7, false])
})

test('a corrected cost changes the average over everything that was paid for', async () => {
  // Goods that came back with a refund are no purchase. Counted in, their 10 pieces at 400 would
  // lift the average from 60 to 128.
  const returned = movement(4, { cost: 400, notes: 'Refund #ab12 - Rice' })
  const paid = [movement(1, {}), movement(3, { quantity: 30 })]
  await fill({ stock_movements: [...paid, movement(2, { cost: 0 }), returned] })
  const edit = () => updateStockMovementCost(1, 90)
  await expectAllOrNothing(edit, 4)
  const { products, outbox } = await contents()
  // 10 at 90 and 30 at 50 make 2400 over 40 pieces, which is 60. The free delivery is left out
  // too; with its 10 pieces the average would be 48.
  expect(products[0]?.average_cost).toBe(60)
  // A single entry: the new average is stored here but not sent.
  expect(outbox).toMatchObject([{ entity: 'stock_movement', entity_id: 1, data: { cost: 90 } }])
  await expect(updateStockMovementCost(1, -1)).rejects.toThrow('Invalid cost value')
})

test('a movement that was not sent yet is corrected in what will be sent', async () => {
  const made = await createStockAdjustment(5, 'add', 5, { supplier_id: 7 })
  await updateStockMovementCost(made.local_id, 90)
  await updateStockMovementSupplierAndBill(made.local_id, { supplier_id: 8, bill_id: 3 })
  const { products, outbox } = await contents()
  expect(products[0]?.supplier_id).toBe(8)
  // Supplier and bill are merged into the waiting create, and the sticker count already in
  // `product_updates` survives. The cost in the create stays as made, with the correction to 90 as
  // an entry of its own.
  expect(outbox.slice(0, 2)).toMatchObject([
    {
      action: 'create',
      data: {
        ...{ cost: made.cost, supplier_id: 8, bill_id: 3 },
        product_updates: { supplier_id: 8, barcode_sticker_count: 5 },
      },
    },
    // The server works out the average from the correction, as it does for a delivery that it knows.
    { action: 'update', data: { cost: 90 } },
  ])
})

test('the first goods of a product that was not sent yet are corrected in the product, later ones beside it', async () => {
  const { local_id } = await createProduct(
    { product_name: 'Tea', initial_stock: 10, average_cost: 100, supplier_id: 7 },
    await getCurrentUserContext(),
  )
  const id = String(local_id)
  // Read before the second delivery is made, so the only stock-in found is the opening one.
  const [opening] = await getProductStockIns(id)
  const later = await createStockAdjustment(id, 'add', 30, { cost: 200 })
  await updateStockMovementCost(opening?.local_id, 80, id)
  // By it the server averages anew what it will have averaged on the way.
  expect((await contents()).outbox.at(-1)).toMatchObject({ action: 'update', data: { cost: 200 } })
  await updateStockMovementSupplierAndBill(opening?.local_id, { supplier_id: 8, bill_id: 3 }, id)
  await updateStockMovementCost(later.local_id, 120, id)
  // The create tells 80, the cost of the first goods, not the local average of 170 that the first
  // correction gives (10 at 80 and 30 at 200). Exactly four entries are expected, so the opening
  // movement has none of its own, and the update to 120 does not replace the earlier one of 200.
  expect((await contents()).outbox).toMatchObject([
    { entity: 'product', data: { average_cost: 80, supplier_id: 8, supplier_bill_numeric_id: 3 } },
    { entity: 'stock_movement', action: 'create', data: { cost: 200 } },
    { entity: 'stock_movement', action: 'update', data: { cost: 200 } },
    { entity: 'stock_movement', action: 'update', data: { cost: 120 } },
  ])
})

test('goods to be sent back to their supplier', async () => {
  const made = await createStockAdjustment(5, 'remove', 1, { stock_remove_return_status: 'need_return' })
  // The capital letter is intended: the status is trimmed and lowercased before it is checked.
  const returned = await updateStockRemoveReturnTracking(made.local_id, 'Returned')
  expect(returned).toMatchObject({ stock_remove_return_status: 'returned' })
  expect(returned.stock_remove_returned_at).toBeTruthy()
  expect(await updateStockRemoveReturnTracking(made.local_id, 'none')).toMatchObject({
    stock_remove_return_status: null,
  })
})

test('products show the bill and supplier of their latest goods, or that none ever came', async () => {
  // Product 5 has a later outgoing movement on bill 3, which must not displace bill 4 of its
  // latest stock-in. Movement 2 names that bill by local id only.
  await fill({
    stock_movements: [
      movement(1, { bill_id: 3, supplier_id: 7 }),
      movement(2, { supplier_bill_local_id: 'b4', created_at: day(2) }),
      movement(3, { movement_type: 'out', bill_id: 3, created_at: day(3) }),
      movement(4, { product_id: 8, supplier_local_id: 'new' }),
      movement(5, {
        product_id: 8,
        created_at: day(3),
        notes: 'Exchange return - Token: #A, Original Bill: b',
      }),
    ],
    tables: [
      row('supplier_bills', 3, { bill_number: 'bill-3' }),
      row('supplier_bills', 4, { local_id: 'b4', bill_number: 'bill-4', supplier_id: 7 }),
      row('suppliers', 7, { supplier_name: 'Mill', branch_id: 99 }),
      row('suppliers', 9, { supplier_name: 'Farm', local_id: 'new' }),
      row('categories', 2, { category_name: 'Food' }),
    ],
  })
  // The exchange return on day 3 sets the stock-in date of product 8. Without a bill, that product
  // is missing from `billMap`.
  const all = await buildProductStockReferenceMaps({ productIds: [5, 8] })
  expect(all).toEqual({
    stockInDateMap: { 5: Date.parse(day(2)), 8: Date.parse(day(3)) },
    billMap: { 5: { label: 'Bill-04', key: '4' } },
  })
  expect(await readBilledProducts()).toEqual(['5'])
  // Product 6 has no movements, so its supplier can only come from the card.
  const cardProducts = [{ id: 5, category_id: 2 }, { id: 6, supplier_id: 7 }, { id: 8 }]
  const { billMap } = await buildProductStockReferenceMaps({
    productIds: [5, 6, 8],
    latestStockInOnly: true,
    cardProducts,
  })
  // Mill belongs to branch 99 and is still named, so suppliers are not limited to the branch. Farm
  // is reached through the local id on movement 4.
  expect(billMap).toMatchObject({
    5: { label: 'Bill-04', has_stock_in: true, supplier_name: 'Mill', category_name: 'Food' },
    6: { label: '', has_stock_in: false, supplier_name: 'Mill' },
    8: { label: '', has_stock_in: true, supplier_name: 'Farm' },
  })
  expect(await buildProductIdsForBillKeys(['4', '__no_bills__'])).toEqual(new Set(['5']))
})

test('old bills get running numbers in the order of their entry, once', async () => {
  const bill = (id: number, at: number) =>
    row('supplier_bills', id, { bill_number: `old${id}`, created_at: day(at) })
  // Ids and entry dates disagree on purpose: bill 2 is the oldest and becomes Bill-01. One
  // movement knows its bill by id, the other only by the old number, and both must be patched.
  await fill({
    tables: [bill(1, 2), bill(2, 1), bill(3, 3)],
    stock_movements: [movement(1, { bill_id: 1 }), movement(2, { bill_number: 'old3' })],
  })
  const renumber = () => runSupplierBillSequentialRenumberOnceForBranch(shop.branch_id)
  expect(await renumber()).toEqual({ ok: true, count: 3, movementsPatched: 2 })
  const { tables, stock_movements, outbox } = await contents()
  expect(tables.map(row => row.bill_number)).toEqual(['Bill-02', 'Bill-01', 'Bill-03'])
  expect(stock_movements.map(row => row.bill_number)).toEqual(['Bill-02', 'Bill-03'])
  // The new numbers stay on this device; nothing is queued for the server.
  expect(outbox).toEqual([])
  expect(await renumber()).toEqual({ skipped: true, reason: 'already_done' })
})
