import {
  pendingStickersOf,
  readCount,
  stickerBatchOf,
  stickersAfter,
} from '../../../common/products/stickers'
import { Refusal } from '../../../common/refusal'
import { getCurrentUserContext, type UserContext } from '../../auth/scope'
import type { MetaEntry, TableRow } from '../../storage/database/schema'
import { type WriteTransaction, writeTogether } from '../../storage/database/writeTogether'
import { dismissedKey, parseDismissedIds } from '../products/catalogue'
import { isActiveProduct, type ProductPatch } from '../products/product'
import { findProductRow } from '../products/productLookups'
import { putProductEdit } from '../products/productWrites'
import { belongsToScope } from '../tillScope'
import { batchKey, getBatchDetailsLocal, toBatchItem, toSnapshotRow } from './batchHistory'
import { cancelledBatchNumber } from './batchNumbers'

interface StickerWork {
  tx: WriteTransaction
  shop: UserContext
  /** The products of the given ids in their order, as they are stored now; null for one that is gone. */
  products: (TableRow | null)[]
  change(product: TableRow, fields: ProductPatch): Promise<unknown>
}

/** Reads and writes in one transaction: a sale in the middle of a print must stay counted in the stock. */
async function editStickers<Result>(
  ids: readonly string[],
  work: (given: StickerWork) => Promise<Result>,
  given?: UserContext,
): Promise<Result> {
  const shop = given ?? (await getCurrentUserContext())
  const now = new Date().toISOString()
  return writeTogether(
    ['products', 'outbox', 'tables', 'meta'],
    async tx => {
      const rows = await Promise.all(ids.map(id => findProductRow(id, tx)))
      const products = rows.map(row => (row && !row.deleted_at && belongsToScope(row, shop) ? row : null))
      return work({
        tx,
        shop,
        products,
        change: (product, fields) => putProductEdit(tx, product, fields, now),
      })
    },
    { durability: 'strict', failure: 'The sticker counts could not be saved on this device' },
  )
}

let lastCountWrite: Promise<unknown> = Promise.resolve()

/** The status stays: a printed product does not come back by its count. Writes are stored in the order of the calls. */
export async function updateStickerCountLocal(id: string, count: number): Promise<void> {
  if (!Number.isSafeInteger(count) || count < 0) {
    throw new Refusal('Sticker count must be a non-negative whole number')
  }
  const write = lastCountWrite.then(() =>
    editStickers([id], async ({ products: [product], change }) => {
      if (!product || !isActiveProduct(product)) throw new Refusal('Product not found')
      await change(product, { barcode_sticker_count: count })
    }),
  )
  lastCountWrite = write.catch(() => {})
  await write
}

/** Waits for the counts that were typed before. */
export const flushStickerCountWrites = () => lastCountWrite

/** Takes printed stickers, by product id, off those that wait. `shop` is where the print began. */
export function applyPrintedStickersLocal(
  counts: ReadonlyMap<string, number>,
  batch: string,
  shop?: UserContext,
): Promise<void> {
  const printed = [...counts.values()]
  return editStickers(
    [...counts.keys()],
    async ({ products, change }) => {
      for (const [index, product] of products.entries()) {
        const count = printed[index]
        if (!product || !count || stickerBatchOf(product) === batch) continue
        await change(product, stickersAfter(product, batch, count, 'printed'))
      }
    },
    shop,
  )
}

/** A reprint takes nothing off what waits, but is the newest print of its products: the one that can be recalled. */
export const nameNewestBatchLocal = (ids: readonly string[], barcode_sticker_batch: string) =>
  editStickers(ids, async ({ products, change }) => {
    for (const product of products) if (product) await change(product, { barcode_sticker_batch })
  })

/** Takes products off the pending list without a print. Gives the number of the batch that the history shows for it. */
export async function cancelItemsLocal(ids: readonly string[]): Promise<string> {
  await flushStickerCountWrites()
  return editStickers(ids, async ({ tx, shop, products, change }) => {
    const found = products.filter(product => product !== null)
    const batch_number = await freeCancelNumber(tx, shop, found)
    const items = found.map(product => toBatchItem(product, readCount(product.barcode_sticker_count)))
    for (const product of found) {
      const count = readCount(product.barcode_sticker_count)
      await change(product, stickersAfter(product, batch_number, count, 'cancelled'))
    }
    const batch = { batch_number, product_snapshots: items, template_snapshots: [] }
    if (found.length > 0) tx.put('tables', toSnapshotRow(shop, { ...batch, status: 'cancelled' }))
    const gone = ids.filter((_, index) => !products[index])
    if (gone.length > 0) await addBarcodeDismissedIds(tx, shop, gone)
    return batch_number
  })
}

/** Two cancels within a second would share a number, and the second would push the first out of the history. */
async function freeCancelNumber(tx: WriteTransaction, shop: UserContext, products: TableRow[]) {
  for (let ms = Date.now(); ; ms += 1_000) {
    const number = cancelledBatchNumber(new Date(ms))
    const isTaken = products.some(product => stickerBatchOf(product) === number)
    if (!isTaken && !(await tx.get('tables', batchKey(shop, number)))) return number
  }
}

async function addBarcodeDismissedIds(tx: WriteTransaction, { branch_id }: UserContext, ids: string[]) {
  const key = dismissedKey(branch_id)
  const known = parseDismissedIds((await tx.get<MetaEntry>('meta', key))?.value)
  tx.put('meta', { key, value: [...new Set([...known, ...ids])], updated_at: new Date().toISOString() })
}

/** Puts what a batch printed of these products back on the pending list, beside what waits there. All or none. */
export async function recallBatchLocal(ids: readonly string[], number: string): Promise<number> {
  const { business_id, branch_id } = await getCurrentUserContext()
  if (!business_id || !branch_id) throw new Refusal('Choose a business and branch before recalling a batch.')
  if (ids.length === 0) throw new Refusal('Select items to recall.')
  const items = (await getBatchDetailsLocal(number))?.product_snapshots ?? []
  const printed = new Map(items.map(item => [item.id, item.printed_count]))
  if (!ids.every(id => printed.has(id))) {
    throw new Refusal('Batch details changed. Reload this batch and try again.')
  }
  return editStickers(ids, async ({ products, change }) => {
    if (products.every(product => !product)) throw new Refusal('No selected products were found.')
    for (const [index, product] of products.entries()) {
      if (!product || stickerBatchOf(product) !== number) {
        throw new Refusal(
          'An item belongs to a newer batch or is already pending. Use Remove selected to hide it from this history.',
        )
      }
      const count = (printed.get(ids[index] ?? '') ?? 0) + pendingStickersOf(product)
      await change(product, {
        barcode_sticker_status: 'pending',
        barcode_sticker_batch: null,
        barcode_sticker_count: count || readCount(product.barcode_sticker_count),
      })
    }
    return products.length
  })
}
