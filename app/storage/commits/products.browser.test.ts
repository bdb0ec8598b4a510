/*
 * Runs the product commits against stored rows and compares the contents before and after. A
 * repeated import must book nothing twice, and a refused save must leave no trace. The first two
 * tests share one operation and its goods receipt, so the stores are emptied before each test to
 * keep them apart.
 */
import { beforeEach, expect, test } from 'vitest'
import type { OutboxChange } from '../outbox/queueChange'
import { withoutOfflineDB } from '../testing'
import { commitLocalImportedStock, commitLocalProductCreate, commitProductBatchEdit } from './products'
import { contents, expectAllOrNothing, fill, row, shop, soldAt } from './testing'

const operation = { id: 'op1', quantity: 5, ...shop }
const received = {
  pk: 'stock_movement:local:op1',
  local_id: 'op1',
  product_id: 7,
  ...shop,
  created_at: soldAt,
}
const stockIn: OutboxChange = {
  entity: 'stock_movement',
  action: 'create',
  local_id: 'op1',
  data: { quantity: 5 },
}

beforeEach(withoutOfflineDB)

test('a new product is stored once with its opening stock, however often its import is saved', async () => {
  const product = { pk: 'product:local:op1', local_id: 'op1', stock: 5, ...shop, created_at: soldAt }
  const create: OutboxChange = { entity: 'product', action: 'create', local_id: 'op1', data: { stock: 5 } }
  const save = () => commitLocalProductCreate({ ...product, import_operation: operation }, received, create)
  await expectAllOrNothing(save, 4)
  const before = await contents()
  expect(before.outbox).toMatchObject([
    { status: 'pending', created_at: soldAt, data: { created_at: soldAt } },
  ])
  expect(before.meta.find(entry => entry.key === 'product-import-operation:op1')?.value).toMatchObject({
    quantity: 5,
    status: 'local_saved',
    product_local_id: 'op1',
  })
  // The product's key is already stored, so the commit returns before its first write. The import
  // mark holds the time of its writing, so a second mark could show up here too.
  await save()
  expect(await contents()).toEqual(before)
})

test('received goods are stored once, and never over stock that was sold in between', async () => {
  await fill({ products: [row('product', 7, { stock: 8 })] })
  // The new stock is worked out from the stock that the caller read: save(10) would write 15
  // although 8 are stored, so it is refused.
  const save = (expected: number) =>
    commitLocalImportedStock(
      row('product', 7, { stock: expected + 5 }),
      received,
      stockIn,
      operation,
      expected,
    )
  const before = await contents()
  await expect(save(10)).rejects.toThrow('Import stock save failed; retry the same operation.')
  expect(await contents()).toEqual(before)

  await save(8)
  // The stored movement ends the repeat before stock is compared; otherwise the expected 8 would
  // no longer match the stored 13.
  await save(8)
  expect(await contents()).toMatchObject({ products: [{ stock: 13 }], stock_movements: [{}], outbox: [{}] })
})

test('a batch edit changes the edited fields alone, and nothing when one of its products is gone', async () => {
  const soap = row('product', 7, { brand: 'Old', category_name: 'Care', stock: 8 })
  const movement = row('stock_movement', 3, { bill_id: 1, bill_number: 'B1', supplier_name: 'X' })
  await fill({ products: [soap], stock_movements: [movement] })
  const change = (entity: string, id: number, data: object): OutboxChange => ({
    entity,
    action: 'update',
    entity_id: id,
    bulk_edit_id: 'e1',
    data: { ...data },
  })
  // Category and stock differ from the stored row but appear in no change, so they must not be
  // taken over.
  const edit = {
    products: [{ ...soap, brand: 'New', category_name: 'Stale', stock: 99, updated_at: soldAt }],
    movements: [{ ...movement, bill_id: 2 }],
    changes: [change('product', 7, { brand: 'New' }), change('stock_movement', 3, { bill_id: 2 })],
  }
  const before = await contents()
  // Has no stored row, which must undo the edit of soap in the same batch as well.
  const gone = row('product', 70)
  await expect(commitProductBatchEdit({ ...edit, products: [...edit.products, gone] })).rejects.toThrow(
    'aborted',
  )
  expect(await contents()).toEqual(before)

  await commitProductBatchEdit(edit)
  const { products, stock_movements, outbox } = await contents()
  expect(products).toEqual([{ ...soap, brand: 'New', updated_at: soldAt }])
  expect(stock_movements[0]).toMatchObject({ bill_id: 2 })
  // B1 was the number of bill 1 and must not stay beside bill_id 2.
  expect(stock_movements[0]).not.toHaveProperty('bill_number')
  expect(outbox).toHaveLength(2)
})
