/*
 * Stores, lists and trims the history of sticker batches as rows of the 'tables' store, keyed by
 * business, branch and batch number. A read takes the stored row where there is one and otherwise
 * builds the batch from the products that name it, without templates. Writes pass through
 * toSnapshotRow, which refuses a missing business or branch and works out the totals anew.
 * Removing items writes a shorter row, and an emptied row is kept, because without it the batch
 * would be built from the products again.
 */
import type { BarcodeTemplateV2 } from '../../../common/labels/template'
import { readCount, stickerBatchOf } from '../../../common/products/stickers'
import { Refusal } from '../../../common/refusal'
import { getCurrentUserContext, type UserContext } from '../../auth/scope'
import { serverIdOf } from '../../storage/database/records'
import { BATCH_HISTORY, makePk } from '../../storage/database/schema'
import { writeTogether } from '../../storage/database/writeTogether'
import { getAllKeysByIndex, getById, startingWith } from '../../storage/reads/queries'
import { getLocalProducts } from '../products/catalogue'
import type { Product } from '../products/product'
import { batchTimeFromNumber } from './batchNumbers'
import { labelFieldsOf, toLabelProduct } from './pendingStickers'

// A device keeps a snapshot of each batch that it printed or cancelled. The batches of other devices it knows only
// from the products, each of which names its last one.

export type BatchItem = ReturnType<typeof labelFieldsOf> & { id: string; printed_count: number }

export interface Batch {
  batch_number: string
  status: 'completed' | 'cancelled'
  printed_at: string | null
  product_snapshots: BatchItem[]
  /** The designs as they were printed. */
  template_snapshots: BarcodeTemplateV2[]
}

export const HISTORY_KINDS = [BATCH_HISTORY, 'products'] as const
const MOST_LISTED = 50

/**
 * The batch number comes last, so an empty one gives the prefix by which getBatchHistoryLocal
 * picks out the keys of one shop.
 */
export const batchKey = ({ business_id, branch_id }: UserContext, batch: string) =>
  makePk(BATCH_HISTORY, null, `${business_id}:${branch_id}:${batch}`)

export const stickersOfBatch = (batch: Batch) =>
  batch.product_snapshots.reduce((sum, item) => sum + item.printed_count, 0)

export const toBatchItem = (product: Product, printed_count: number): BatchItem => ({
  id: toLabelProduct(product).id,
  ...labelFieldsOf(product),
  printed_count,
})

export function toSnapshotRow(shop: UserContext, batch: Omit<Batch, 'printed_at'> & Partial<Batch>) {
  const { business_id, branch_id } = shop
  if (!business_id || !branch_id) throw new Refusal('Missing business or branch for barcode history')
  // A rewritten batch keeps its printed_at. A new one takes the time in its number, as
  // BATCH-20250131-142501 gives 2025-01-31T14:25:01, and only a number without a time gets the
  // present one.
  const time = batch.printed_at ?? batchTimeFromNumber(batch.batch_number) ?? new Date().toISOString()
  const items = batch.product_snapshots
  const dated = { ...batch, created_at: time, printed_at: time }
  // The computed fields follow the spread, so a stored row that is passed back in gets fresh
  // totals in place of its old ones.
  return {
    ...dated,
    pk: batchKey(shop, batch.batch_number),
    table: BATCH_HISTORY,
    entity: BATCH_HISTORY,
    business_id,
    branch_id,
    total_stickers: stickersOfBatch(dated),
    item_count: items.length,
    selected_ids: JSON.stringify(items.map(item => item.id)),
    product_counts: JSON.stringify(Object.fromEntries(items.map(item => [item.id, item.printed_count]))),
  }
}

export async function saveBatchHistorySnapshotLocal(batch: Omit<Batch, 'printed_at'>): Promise<void> {
  const row = toSnapshotRow(await getCurrentUserContext(), batch)
  await writeTogether(['tables'], tx => tx.put('tables', row))
}

/** The newest batches. Their numbers tell their times, so the snapshots of years need not be read for it. */
export async function getBatchHistoryLocal(): Promise<Batch[]> {
  const shop = await getCurrentUserContext()
  if (!shop.business_id || !shop.branch_id) return []
  const prefix = batchKey(shop, '')
  const [keys, ofProducts] = await Promise.all([
    getAllKeysByIndex('tables', 'table', BATCH_HISTORY),
    groupByBatch(),
  ])
  const stored = keys
    .filter(key => startingWith(prefix).includes(key))
    .map(key => String(key).slice(prefix.length))
  // A batch can be both stored and named by products, hence the Set. Where neither the number nor
  // an edit of its products gives a time, 0 puts the batch at the end.
  const newestFirst = [...new Set([...stored, ...ofProducts.keys()])]
    .map(number => ({ number, ms: Date.parse(timeOf(number, ofProducts.get(number)) ?? '') || 0 }))
    .sort((a, b) => b.ms - a.ms)

  const batches: Batch[] = []
  // Snapshots are read one at a time, so that reading stops at the fiftieth batch shown; hidden
  // ones do not count towards that limit.
  for (const { number } of newestFirst) {
    const batch = (await readSnapshot(shop, number)) ?? summarize(number, ofProducts.get(number))
    // An emptied snapshot hides its batch, also while products still name it.
    if (batch?.product_snapshots.length && batches.push(batch) === MOST_LISTED) break
  }
  return batches
}

export async function getBatchDetailsLocal(number: string): Promise<Batch | null> {
  const snapshot = await readSnapshot(await getCurrentUserContext(), number)
  return snapshot ?? summarize(number, (await groupByBatch()).get(number))
}

/** Only hides them: their products stay as they are. Gives how many were taken out. */
export async function removeBatchHistoryItemsLocal(number: string, ids: readonly string[]): Promise<number> {
  if (ids.length === 0) throw new Refusal('Choose batch items to remove.')
  const shop = await getCurrentUserContext()
  // Needed for a batch that has no row yet. The row read inside the transaction goes before it, so
  // items removed in the meantime do not come back.
  const known = await getBatchDetailsLocal(number)
  return writeTogether(['tables'], async tx => {
    const batch = (await tx.get<Batch>('tables', batchKey(shop, number))) ?? known
    if (!batch) throw new Refusal('Batch is no longer available.')
    const kept = batch.product_snapshots.filter(item => !ids.includes(item.id))
    const removed = batch.product_snapshots.length - kept.length
    // Ids that are not in the batch are passed over as long as one matches: from items 1, 2 and 3,
    // the ids 2 and 9 take out one and leave 1 and 3. Without a match nothing is written.
    if (removed === 0) throw new Refusal('Selected items are no longer in this batch.')
    tx.put('tables', toSnapshotRow(shop, { ...batch, product_snapshots: kept }))
    return removed
  })
}

const readSnapshot = (shop: UserContext, number: string) => getById<Batch>('tables', batchKey(shop, number))

async function groupByBatch(): Promise<Map<string, Product[]>> {
  const groups = new Map<string, Product[]>()
  for (const product of await getLocalProducts()) {
    const number = stickerBatchOf(product)
    // push gives the new length, at least 1, so set runs only for the first product of a batch.
    if (number && !groups.get(number)?.push(product)) groups.set(number, [product])
  }
  return groups
}

function timeOf(number: string, products: readonly Product[] = []): string | null {
  const lastEdit = () => products.flatMap(product => product.updated_at ?? []).sort()
  return batchTimeFromNumber(number) ?? lastEdit().at(-1) ?? null
}

/**
 * A product printed again since then names the newer batch, so a summary can hold fewer items than
 * were printed.
 */
function summarize(number: string, products: readonly Product[] | undefined): Batch | null {
  if (!products) return null
  const isCancelled =
    number.startsWith('CANCELLED-') ||
    products.every(product => String(product.barcode_sticker_status).toLowerCase() === 'cancelled')
  return {
    batch_number: number,
    status: isCancelled ? 'cancelled' : 'completed',
    printed_at: timeOf(number, products),
    product_snapshots: [...products]
      .sort((a, b) => serverIdOf(a) - serverIdOf(b))
      .map(product => toBatchItem(product, readCount(product.barcode_last_print_count))),
    template_snapshots: [],
  }
}
