/*
 * Checks what a bulk edit does to products, to their latest stock-ins and to the outbox, and that
 * a refused edit writes nothing. Product 1 starts with two stock-ins, product 2 with one and
 * product 3 with none, so the cases differ by product.
 */
import { beforeEach, expect, test } from 'vitest'
import { signIn } from '../../auth/testing'
import { contents, fill, row } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { createLocalProduct } from '../products/catalogue'
import { productRow } from '../products/testing'
import { applyProductBulkEdit } from './bulkEdit'

/**
 * Stock-ins share one time unless told otherwise, so for product 1 the time alone cannot tell
 * which of 11 and 12 is the latest; the tests expect 12.
 */
const stockIn = (id: number, product_id: number, fields: object = {}) =>
  row('stock_movements', id, {
    product_id,
    movement_type: 'in',
    created_at: '2026-03-01T09:30:00.000Z',
    supplier_id: 7,
    bill_id: 70,
    ...fields,
  })

beforeEach(async () => {
  await withoutOfflineDB()
  signIn()
  const drinks = { category_id: 5, category_local_id: 'drinks', category_name: 'Drinks' }
  await fill({
    products: [productRow(1, drinks), productRow(2), productRow(3)],
    stock_movements: [stockIn(11, 1), stockIn(12, 1), stockIn(21, 2, { supplier_id: 8, bill_id: 80 })],
    tables: [
      row('suppliers', 8, { supplier_name: 'Tea House', local_id: 'tea' }),
      row('supplier_bills', 81, { supplier_id: 8, local_id: 'bill' }),
    ],
  })
})

test('another supplier ends the bill of the latest stock-in, and all changes travel as one batch', async () => {
  const result = await applyProductBulkEdit(['1', '2', '3', '1'], {
    supplier: 'tea',
    category: '',
    brand: ' Own ',
  })
  // Product 1 is given twice but counts once.
  expect(result).toEqual({ updated: 3, billMovementsUpdated: 2, skippedBill: 0 })
  const { products, stock_movements, outbox } = await contents()
  expect(products[0]).toMatchObject({
    supplier_name: 'Tea House',
    brand: 'Own',
    category_id: null,
    category_local_id: null,
    category_name: null,
  })
  // Movement 12 goes from supplier 7 to 8 and loses bill 70. Movement 21 already has supplier 8,
  // so it keeps bill 80, yet it still counts as updated.
  expect(stock_movements.map(({ supplier_id, bill_id }) => [supplier_id, bill_id])).toEqual([
    [7, 70],
    [8, null],
    [8, 80],
  ])
  // Three product edits and two movement edits, tied together by one bulk_edit_id.
  expect(outbox).toHaveLength(5)
  expect(new Set(outbox.map(entry => entry.bulk_edit_id)).size).toBe(1)
})

test('a bill alone changes no product, and counts those without a stock-in', async () => {
  const result = await applyProductBulkEdit(['1', '2', '3'], { bill: 'bill' })
  // Product 3 has no stock-in that could take the bill, so it is the one skipped.
  expect(result).toEqual({ updated: 0, billMovementsUpdated: 2, skippedBill: 1 })
  expect((await contents()).stock_movements[1]).toMatchObject({ supplier_id: 8, bill_id: 81 })
})

test('a refusal leaves everything as it was', async () => {
  const { local_id } = await createLocalProduct({ product_name: 'New' })
  const before = await contents()
  // Product 1 is valid and comes first in each attempt, so a write made before the check of the
  // second product would show in the comparison below.
  for (const [key, edit, message] of [
    [String(local_id), { brand: 'Own' }, 'Wait for new products to sync before using Batch Edit'],
    ['99', { brand: 'Own' }, 'A selected product is unavailable in this branch'],
    ['2', { brand: 'Own', productName: ' ' }, 'Product name is required'],
    ['2', { category: 'gone' }, 'Selected category is unavailable'],
  ] as const)
    await expect(applyProductBulkEdit(['1', key], edit)).rejects.toThrow(message)
  expect(await contents()).toEqual(before)
})
