/*
 * Runs prints, cancels, recalls, typed counts and the history against the local stores, some of
 * them at the same time. Each test starts with products 1 and 2 waiting for 10 and 4 stickers, and
 * looks at the pending list, the history or the stored rows and outbox.
 */
import { beforeEach, expect, test } from 'vitest'
import { signIn } from '../../auth/testing'
import { contents } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { createLocalProduct } from '../products/catalogue'
import { invalidateProductsCache } from '../products/productCache'
import { productRow, storeProducts } from '../products/testing'
import { createStockAdjustment } from '../stock/recordMovement'
import { getBatchHistoryLocal, removeBatchHistoryItemsLocal } from './batchHistory'
import { getPendingBarcodeProducts } from './pendingStickers'
import {
  applyPrintedStickersLocal,
  cancelItemsLocal,
  recallBatchLocal,
  updateStickerCountLocal,
} from './stickerWrites'

const BATCH = 'BATCH-V2-20250131T142501123-483920-01'
const waiting = (count: number) => ({ barcode_sticker_status: 'pending', barcode_sticker_count: count })
const pending = async () => (await getPendingBarcodeProducts()).map(one => [one.id, one.sticker_count])
const print = (counts: Record<string, number>) =>
  applyPrintedStickersLocal(new Map(Object.entries(counts)), BATCH)

beforeEach(async () => {
  await withoutOfflineDB()
  signIn()
  invalidateProductsCache()
  await storeProducts(productRow(1, waiting(10)), productRow(2, waiting(4)))
})

test('goods that leave while a print is recorded stay counted, and a batch is taken off once', async () => {
  const removal = createStockAdjustment(1, 'remove', 3)
  // The second print finds its batch already named on both products and skips them. Product 1
  // keeps 10 - 3 = 7 stickers; product 2 had 4 waiting, so a print of 7 takes it off the list.
  await Promise.all([print({ 1: 3, 2: 7 }), removal, print({ 1: 3, 2: 7 })])
  expect(await pending()).toEqual([['1', 7]])
  const { products, outbox } = await contents()
  expect(products.map(product => product.stock)).toEqual([7, 10])
  const edits = outbox.filter(entry => entry.action === 'update')
  expect(edits).toMatchObject([3, 7].map(count => ({ data: { barcode_last_print_count: count } })))
  // An edit that carried the stock could overwrite the removal made beside it.
  expect(JSON.stringify(edits)).not.toContain('stock')
})

test('a recall adds to what waits, is all or nothing, and works once', async () => {
  await print({ 1: 3, 2: 4 })
  // The cancel gives product 1 a newer batch number, so BATCH now holds only product 2 and a
  // recall of both is refused before anything is written.
  await cancelItemsLocal(['1'])
  await expect(recallBatchLocal(['1', '2'], BATCH)).rejects.toThrow('Batch details changed')
  expect(await pending()).toEqual([])
  await recallBatchLocal(['2'], BATCH)
  // One of the 4 recalled stickers is printed and 3 stay waiting, so the next recall gives 1 + 3 =
  // 4. It also clears the batch number, which leaves nothing for a third recall to find.
  await print({ 2: 1 })
  await recallBatchLocal(['2'], BATCH)
  expect(await pending()).toEqual([['2', 4]])
  await expect(recallBatchLocal(['2'], BATCH)).rejects.toThrow()
})

test('cancels of one second keep their own batches, and an emptied batch is hidden', async () => {
  await print({ 1: 3 })
  await removeBatchHistoryItemsLocal(BATCH, ['1'])
  expect(await getBatchHistoryLocal()).toEqual([])
  // Product 1 has 10 - 3 = 7 stickers left to cancel. If both cancels fall within one second, the
  // second number moves on by a second, which also lists it first.
  const numbers = [await cancelItemsLocal(['1']), await cancelItemsLocal(['2'])]
  const history = await getBatchHistoryLocal()
  expect(history.map(batch => [batch.batch_number, batch.product_snapshots[0]?.printed_count])).toEqual([
    [numbers[1], 4],
    [numbers[0], 7],
  ])
})

test('the last typed count holds, also in the waiting create of a new product', async () => {
  const id = String((await createLocalProduct({ product_name: 'New', ...waiting(2) })).local_id)
  // The calls are not awaited in between: the refusal for product 99 must not hold up the counts
  // behind it, and 3 must be stored after 5.
  const writes = [
    updateStickerCountLocal('99', 1),
    updateStickerCountLocal(id, 5),
    updateStickerCountLocal(id, 3),
  ]
  const outcomes = await Promise.allSettled([...writes, updateStickerCountLocal(id, 1.5)])
  expect(outcomes.map(({ status }) => status)).toEqual(['rejected', 'fulfilled', 'fulfilled', 'rejected'])
  expect((await contents()).outbox).toMatchObject([{ action: 'create', data: waiting(3) }])
})
