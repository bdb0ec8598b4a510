/*
 * Runs stock adjustments, and one edit of a movement, against the local database and checks what
 * they leave there. Each test begins signed in with a single product, and most then compare the
 * product, its movements, its cost layers and the outbox with one another. The outbox holds what
 * is to be sent to the server, so its entries are checked as closely as the stock itself.
 */
import { beforeEach, expect, test } from 'vitest'
import { signIn } from '../../auth/testing'
import { contents, expectAllOrNothing, fill, row, shop } from '../../storage/commits/testing'
import { writeTogether } from '../../storage/database/writeTogether'
import { withoutOfflineDB } from '../../storage/testing'
import { updateStockMovementSupplierAndBill } from './editMovement'
import { createStockAdjustment } from './recordMovement'

/**
 * Ten pieces at 50 are worth 500; the expected averages below start from this.
 */
const rice = row('product', 5, { product_name: 'Rice', item_code: '100', stock: 10, average_cost: 50 })

beforeEach(async () => {
  await withoutOfflineDB()
  signIn()
  await fill({ products: [rice] })
})

/**
 * Taking the first product is enough, because the tests fill in just this one.
 */
async function stored() {
  const { products, stock_movements, stock_layers, outbox } = await contents()
  return { product: products[0], movements: stock_movements, layers: stock_layers, outbox }
}

// The average is the total worth divided by the new stock: (500 + 10 × 60) / 20 = 55, and with
// free goods 500 / 20 = 25 or 500 / 12.5 = 40. Without a given cost the goods come in at the
// product's average of 50. Removing or setting stock leaves the average alone.
test.each([
  { action: 'add', quantity: 10, options: { cost: 60 }, stock: 20, average: 55, cost: 60 },
  { action: 'add', quantity: 10, options: {}, stock: 20, average: 50, cost: 50 },
  { action: 'add_free', quantity: 10, options: {}, stock: 20, average: 25, cost: 0 },
  { action: 'add_free', quantity: 2.5, options: {}, stock: 12.5, average: 40, cost: 0 },
  { action: 'remove', quantity: 4, options: {}, stock: 6, average: 50, cost: 50 },
  { action: 'set', quantity: 7.5, options: {}, stock: 7.5, average: 50, cost: 50 },
] as const)('$action $quantity', async ({ action, quantity, options, ...expected }) => {
  const result = await createStockAdjustment(5, action, quantity, options)
  expect(result).toMatchObject({ new_stock: expected.stock, new_avg_cost: expected.average })
  const { product, movements, outbox } = await stored()
  expect(product).toMatchObject({ stock: expected.stock, average_cost: expected.average })
  // Matching against an array also checks its length, so exactly one movement may exist.
  expect(movements).toMatchObject([{ stock_before: 10, stock_after: expected.stock, cost: expected.cost }])
  expect(outbox).toMatchObject([{ entity: 'stock_movement', local_id: movements[0]?.local_id }])
})

// The stock is 10, so setting it to 10 changes nothing and removing 11 asks for too much. A
// negative addition is refused with the same message as no change.
test.each([
  ['set', 10, 'No stock change needed'],
  ['remove', 11, 'Cannot remove more than available stock'],
  ['add', -1, 'No stock change needed'],
] as const)('%s %d is refused', async (action, quantity, message) => {
  await expect(createStockAdjustment(5, action, quantity)).rejects.toThrow(message)
  expect((await stored()).movements).toEqual([])
})

test('goods of which some came free tell the server how many were paid and leave two layers', async () => {
  // Five paid pieces add 300 to the 500 in stock, and 800 / 20 gives the average of 40. The cost
  // sent stays 60, the price of a paid piece, not the mean of 30.
  const layer_split = { paid_qty: 5, free_qty: 5, unit_cost_paid: 60 }
  await createStockAdjustment(5, 'add', 10, { layer_split })
  const { product, layers, outbox } = await stored()
  expect(product?.average_cost).toBe(40)
  expect(outbox[0]?.data).toMatchObject({ cost: 60, quantity: 10, paid_quantity: 5 })
  // Sorted because the order in which the layers are stored does not matter here.
  expect(layers.map(({ unit_cost }) => unit_cost).sort()).toEqual([0, 60])
})

test('goods of which this device knows no cost do not pass for free ones', async () => {
  await fill({ products: [{ ...rice, average_cost: 0 }] })
  await createStockAdjustment(5, 'add', 1)
  await createStockAdjustment(5, 'add_free', 1)
  const { outbox } = await stored()
  // Both entries carry a cost of 0, so the flag is what tells an unknown cost from a free one.
  expect(outbox).toMatchObject([{ data: { cost: 0, preserve_product_average: true } }, { data: { cost: 0 } }])
  expect(outbox[1]?.data).not.toHaveProperty('preserve_product_average')
})

test('stickers for new goods are added to those that wait', async () => {
  await createStockAdjustment(5, 'add', 3)
  await createStockAdjustment(5, 'add', 2.5)
  await createStockAdjustment(5, 'add', 1, { notes: 'Exchange Return' })
  const { product, outbox } = await stored()
  // The 2.5 pieces count for two stickers and the exchange return for none: 3 + 2 = 5. The stock
  // still takes in everything: 10 + 3 + 2.5 + 1 = 16.5.
  expect(product).toMatchObject({ barcode_sticker_status: 'pending', barcode_sticker_count: 5, stock: 16.5 })
  expect(outbox).toMatchObject([{ data: { stickers_added: 3 } }, { data: { stickers_added: 2 } }, {}])
})

test('stock that was moved at the same time is not lost', async () => {
  // The quantities add up to the 10 in stock. If two calls worked from the same starting figure,
  // one removal would be overwritten and some stock would remain.
  await Promise.all([1, 2, 3, 4].map(quantity => createStockAdjustment(5, 'remove', quantity)))
  expect((await stored()).product?.stock).toBe(0)
})

test('a failing disk leaves nothing behind', async () => {
  // The split makes the adjustment write two layers besides its other rows, which gives a failure
  // more places to strike.
  const layer_split = { paid_qty: 1, free_qty: 1, unit_cost_paid: 60 }
  await expectAllOrNothing(() => createStockAdjustment(5, 'add', 2, { layer_split }), 5)
})

test('an import that runs in two windows, and once more, brings its goods in once', async () => {
  const import_operation = { id: 'step-1', quantity: 5, ...shop }
  const receive = () => createStockAdjustment(5, 'add', 5, { import_operation })
  const results = await Promise.all([receive(), receive()])
  const [movement] = (await stored()).movements
  if (!movement) throw new Error('nothing was stored')
  // Puts the movement under a server key, as if it had been sent meanwhile. The third call must
  // recognise the import although the row's original key is gone.
  await writeTogether(['stock_movements'], tx => {
    tx.delete('stock_movements', movement.pk)
    tx.put('stock_movements', { ...movement, pk: 'stock_movement:70', id: 70, server_id: 70 })
  })
  results.push(await receive())
  // A repeated call reports the stock of 10 + 5 instead of failing or adding again.
  expect(results.map(({ new_stock }) => new_stock)).toEqual([15, 15, 15])
  const { product, movements, outbox } = await stored()
  expect([product?.stock, movements.length, outbox.length]).toEqual([15, 1, 1])
})

test('goods name their bill to the server although it has not been sent yet', async () => {
  const bill = {
    pk: 'supplier_bills:local:b',
    table: 'supplier_bills',
    local_id: 'b',
    server_id: null,
    ...shop,
  }
  // This movement already names another bill by server id, so the edit has to clear `bill_id` as
  // well as set the local id.
  const older = row('stock_movement', 3, { product_id: 5, movement_type: 'in', quantity: 2, bill_id: 8 })
  await fill({ tables: [bill], stock_movements: [older] })
  await createStockAdjustment(5, 'add', 1, { bill_id: 'b' })
  await updateStockMovementSupplierAndBill(3, { bill_id: 'b' })
  const data = { bill_id: null, supplier_bill_local_id: 'b' }
  expect((await stored()).outbox.filter(({ entity }) => entity === 'stock_movement')).toMatchObject([
    { action: 'create', data },
    { action: 'update', data },
  ])
})
