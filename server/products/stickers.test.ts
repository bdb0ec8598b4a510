/*
 * Pins down how the count of waiting barcode stickers moves when prints, recounts and deliveries
 * arrive twice, late or from devices with an old view. The tests push changes as devices do and
 * then read the stored product. One more test reads a product over HTTP for its label.
 */
import { expect, test } from 'vitest'
import { pushingShop } from '../sync/push/testing'

/**
 * The device reports 0 as left, as far as it knows, and beside it how many it printed. The batch
 * tells one print from another.
 */
const printed = (batch: string, count: number, status = 'printed') => ({
  barcode_sticker_status: status,
  barcode_sticker_count: 0,
  barcode_sticker_batch: batch,
  barcode_last_print_count: count,
})

test('a print takes off what it printed, once, and leaves the stickers of goods that came meanwhile', async () => {
  const { push, addProduct, stored } = await pushingShop()
  const entity_id = await addProduct({ barcode_sticker_status: 'pending', barcode_sticker_count: 15 })
  const after = async (data: Record<string, unknown>) => {
    await push([{ entity: 'product', action: 'update', entity_id, data }])
    const [product] = await stored('products')
    return [product?.barcode_sticker_status, product?.barcode_sticker_count, product?.stock]
  }
  // 15 waiting less 5 printed leaves 10, although the device said 0. The last number is the stock,
  // which no print changes.
  expect(await after(printed('A', 5))).toEqual(['pending', 10, 10])
  // Batch A comes a second time and takes nothing off.
  expect(await after(printed('A', 5))).toEqual(['pending', 10, 10])
  // A count sent without a batch is a plain edit and is stored as it is.
  expect(await after({ barcode_sticker_count: 4 })).toEqual(['pending', 4, 10])
  // Ten printed with only 4 waiting ends at 0, not at -6, and the status turns to printed.
  expect(await after(printed('B', 10))).toEqual(['printed', 0, 10])
  // A batch of null with a pending status orders stickers anew, so the count is set to 10 and not
  // reckoned from the last print.
  const recall = { barcode_sticker_status: 'pending', barcode_sticker_count: 10, barcode_sticker_batch: null }
  expect(await after(recall)).toEqual(['pending', 10, 10])
  expect(await after(printed('C', 10, 'cancelled'))).toEqual(['cancelled', 0, 10])
})

// Five stickers wait at first, and says is what the late device believes. After a print of 5, its
// 8 counts only for the 3 added: 0 + 3 = 3. Unprinted, its 3 gives 5 + 3 = 8. With nothing added,
// its 0 leaves the 5 alone.
test.each([
  {
    name: 'a delivery brings back nothing printed',
    isPrinted: true,
    says: ['pending', 8],
    added: 3,
    waiting: 3,
  },
  { name: 'a delivery adds to that of another', says: ['pending', 3], added: 3, waiting: 8 },
  { name: 'a return wipes nothing', says: ['printed', 0], waiting: 5 },
])('booked by a device that is behind, $name', async ({ isPrinted, says, added, waiting }) => {
  const { push, addProduct, stored } = await pushingShop()
  const product_id = await addProduct({ barcode_sticker_status: 'pending', barcode_sticker_count: 5 })
  if (isPrinted)
    await push([{ entity: 'product', action: 'update', entity_id: product_id, data: printed('A', 5) }])
  const product_updates = { barcode_sticker_status: says[0], barcode_sticker_count: says[1] }
  const data = { product_id, movement_type: 'in', quantity: 3, product_updates, stickers_added: added }
  await push([{ entity: 'stock_movement', action: 'create', local_id: 'late', data }])
  expect(await stored('products')).toMatchObject([
    { barcode_sticker_status: 'pending', barcode_sticker_count: waiting },
  ])
})

test('a product is told for its label to the shop alone, without its costs', async () => {
  const { owner, addProduct } = await pushingShop()
  const id = await addProduct()
  const { body } = await owner.call('GET', `/api/v1/products/${id}`)
  expect(body).toMatchObject({ id, item_code: '1', product_name: 'Soap', selling_price: 150 })
  // The owner may well see costs elsewhere; the label answer leaves them out for everybody.
  expect(body).not.toHaveProperty('average_cost')
  const stranger = (await pushingShop()).owner
  expect((await stranger.call('GET', `/api/v1/products/${id}`)).status).toBe(404)
})

test('a print counts whose device heard of the stickers ahead of the server, and not after another device printed them', async () => {
  const { push, addProduct, stored } = await pushingShop()
  const entity_id = await addProduct({ barcode_sticker_status: 'printed', barcode_sticker_count: 0 })
  const send = (device: string, data: Record<string, unknown>, client_timestamp: string) =>
    push([{ entity: 'product', action: 'update', entity_id, data, client_timestamp }], { device })
  const waits = async () => {
    const [product] = await stored('products')
    return [product?.barcode_sticker_status, product?.barcode_sticker_count]
  }
  const order = { barcode_sticker_status: 'pending', barcode_sticker_count: 5, barcode_sticker_batch: null }
  // Order and print carry the same time, taken before either was sent, so the print is dated
  // before the server stored the order. It must still count: 5 - 5 = 0.
  const before = new Date().toISOString()
  await send('office', order, before)
  const answer = await send('till-1', printed('A', 5), before)
  expect(await waits()).toEqual(['printed', 0])
  expect(answer.conflicts).toEqual([])

  // Taken before the office orders 8 and prints 5 of them. The print of till-1 bears this older
  // time and takes nothing off, so 3 stay and not 0.
  const earlier = new Date().toISOString()
  await send('office', { ...order, barcode_sticker_count: 8 }, new Date().toISOString())
  await send('office', printed('B', 5), new Date().toISOString())
  await send('till-1', printed('C', 5), earlier)
  expect(await waits()).toEqual(['pending', 3])
})
