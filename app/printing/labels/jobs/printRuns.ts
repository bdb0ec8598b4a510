/*
 * Runs two kinds of print: stickers that are waiting, and items picked from an older batch. Both
 * complete the products through resolvePrintableProducts, build a label queue, send it through
 * printLabelQueue inside oneRunAtATime and save a snapshot of each batch that was printed. Trouble
 * travels upward as a thrown error, mostly a Refusal with a sentence for the person;
 * printSelectedLabels and reprintBatch turn it into a notice and answer false, while
 * printWaitingLabels lets it through to its caller.
 */
import type { BarcodeTemplateV2 } from '../../../../common/labels/template'
import { isServerId } from '../../../../common/records/ids'
import { Refusal } from '../../../../common/refusal'
import {
  getBatchDetailsLocal,
  removeBatchHistoryItemsLocal,
  saveBatchHistorySnapshotLocal,
  toBatchItem,
} from '../../../data/stickers/batchHistory'
import { getBusinessNameForLabels } from '../../../data/stickers/businessName'
import { getPendingBarcodeProducts, type LabelProduct } from '../../../data/stickers/pendingStickers'
import { flushStickerCountWrites, nameNewestBatchLocal } from '../../../data/stickers/stickerWrites'
import { syncV3Client } from '../../../sync/stream/client'
import { buildV2LabelQueue } from '../engine/queue'
import { oneRunAtATime } from './oneRunAtATime'
import { resolvePrintableProducts } from './printableProducts'
import { describePrinted, type PrintedBatch, printLabelQueue, StoppedRun, stickersIn } from './printLabels'
import { messageOf, showLabelToast } from './showLabelToast'
import { tell } from './tell'

// The two prints that somebody asks for. Each tells how it went, and answers whether it went well.

export const MOST_REPRINTED = 10_000

/** Prints the stickers that wait for these products. One that cannot print is named, and the rest prints. */
export async function printSelectedLabels(
  selected: readonly LabelProduct[],
  templates: readonly BarcodeTemplateV2[],
  { isRemote = false } = {},
): Promise<boolean> {
  try {
    const batches = await printWaitingLabels(selected, templates, isRemote)
    tell(describePrinted(batches), 'success', 5_000)
    return true
  } catch (error) {
    // A Refusal is an expected outcome that the notice explains in full, so only other errors also
    // go to the console.
    if (!(error instanceof Refusal)) console.error('[V3] print:', error)
    // A run can stop after some batches have already printed. The notice then counts what is done
    // and what is left, so that nobody prints the whole selection a second time.
    if (error instanceof StoppedRun) {
      const { printed, remainingLabels } = error
      tell(
        `Stopped after ${printed.length} batch(es) (${stickersIn(printed)} stickers saved). Remaining ${remainingLabels} label(s) still pending — print balance only.`,
        'error',
        8_000,
      )
    } else tell(messageOf(error, 'Print failed'), 'error', 5_000)
    return false
  }
}

/** The same for a screen that tells the outcome in its own words. */
export async function printWaitingLabels(
  selected: readonly LabelProduct[],
  templates: readonly BarcodeTemplateV2[],
  isRemote: boolean,
): Promise<PrintedBatch[]> {
  // Count changes still being written have to land first, or stillWaiting would compare the
  // selection with old numbers.
  await flushStickerCountWrites()
  // The counts are read again inside the turn, not before it: a run that was ahead in line may
  // have printed the same products in the meantime.
  return oneRunAtATime(async () => printPending(await stillWaiting(selected), templates, isRemote))
}

/** Another window, or the automatic printing, may have been first. */
async function stillWaiting(selected: readonly LabelProduct[]): Promise<LabelProduct[]> {
  // The smaller of the asked and the waiting count wins. Asked 5 with 3 waiting gives 3, asked 2
  // with 6 waiting gives 2, and a key that no longer waits gives 0 and is dropped.
  const waiting = new Map((await getPendingBarcodeProducts()).map(one => [one.key, one.sticker_count]))
  return selected
    .map(one => ({ ...one, sticker_count: Math.min(one.sticker_count, waiting.get(one.key) ?? 0) }))
    .filter(one => one.sticker_count > 0)
}

async function printPending(
  products: LabelProduct[],
  templates: readonly BarcodeTemplateV2[],
  isRemote: boolean,
): Promise<PrintedBatch[]> {
  // This is reached with an empty selection, and also when another run has printed everything that
  // was selected.
  if (products.length === 0) throw new Refusal('Selected products have no sticker count')
  const { printable, blocked } = await resolvePrintableProducts(products)
  // Each product ends up either printable or with one sentence in blocked. With products given and
  // none printable there is a first sentence, and the empty string only satisfies the type.
  if (printable.length === 0) throw new Refusal(blocked[0] ?? '')
  // Checked before the queue is built, so that a remote print without a connection ends before any
  // label is sent.
  if (isRemote && !(await syncV3Client.ensureConnected())) {
    throw new Refusal('Sync V3 not connected. Open POS on both devices and wait for sync.')
  }
  const queue = buildV2LabelQueue(printable, templates)
  tell(
    isRemote
      ? `Sending ${queue.length} stickers to remote printer…`
      : `Generating ZPL for ${queue.length} stickers and sending once…`,
  )
  try {
    // The business name is read inside the try as well, so the notice about skipped items appears
    // even if that read fails.
    return await printLabelQueue(queue, await getBusinessNameForLabels(), {
      onSending: (index, total, labels, batch) =>
        tell(
          total > 1
            ? `Batch ${index}/${total}: sending ${labels}… (${batch})`
            : `Sending ${labels} stickers to printer…`,
        ),
      // These labels are already printed, so a failed save is caught here and only reported.
      // Passed on, the rejection would look to printLabelQueue like a failed print.
      onBatchPrinted: batch =>
        remember(batch, printable, templates).catch(error => {
          console.error('[V3] Could not save barcode batch history:', error)
          showLabelToast('Printed, but batch history could not be saved on this device', 'error')
        }),
    })
  } finally {
    // Said at the end, since the notices of the print would push it off the screen.
    if (blocked.length > 0) showLabelToast(`Skipped ${blocked.length} item(s). ${blocked[0]}`, 'error', 5_000)
  }
}

/**
 * Saves one batch with just the products that have stickers in it. If a product has 30 stickers in
 * one batch and 20 in the next, the first snapshot records 30 and the second 20, whatever its full
 * sticker_count was.
 */
function remember(
  { batch_number, product_counts }: PrintedBatch,
  products: readonly LabelProduct[],
  templates: readonly BarcodeTemplateV2[],
): Promise<void> {
  const product_snapshots = products
    .filter(product => product_counts.has(product.id))
    .map(product => toBatchItem(product, product_counts.get(product.id) ?? 0))
  const template_snapshots = [...templates]
  return saveBatchHistorySnapshotLocal({
    batch_number,
    status: 'completed',
    product_snapshots,
    template_snapshots,
  })
}

/** Prints items of an older batch in a new one, to which they then move. What waits to be printed stays as it is. */
export async function reprintBatch(
  number: string,
  chosen: readonly BarcodeTemplateV2[],
  quantities?: ReadonlyMap<string, number>,
): Promise<boolean> {
  // Whatever can refuse the reprint is settled before the first label is sent. After that only the
  // history can fail, which is why those messages begin with "Printed".
  try {
    const batch = await getBatchDetailsLocal(number)
    if (!batch?.product_snapshots.length)
      throw new Refusal('Batch items are no longer available on this device.')
    const templates = designsFor(batch.template_snapshots, chosen)
    // The old printed_count becomes the new sticker_count. With quantities given, an item missing
    // from the map counts as 0: an item printed 12 times is reprinted 12 times without a map, 3
    // times if the map says 3, and not at all if the map leaves it out.
    const items = batch.product_snapshots.map(({ printed_count, ...item }) => ({
      ...item,
      key: item.id,
      server_id: isServerId(item.id) ? Number(item.id) : null,
      sticker_count: quantities ? (quantities.get(item.id) ?? 0) : printed_count,
    }))
    // One bad count refuses the whole reprint: 2.5, -1, NaN or 10001. Zero passes, because it
    // marks an item that is not wanted and is filtered out next.
    if (
      items.some(
        ({ sticker_count: count }) => !Number.isInteger(count) || count < 0 || count > MOST_REPRINTED,
      )
    ) {
      throw new Refusal('Enter a whole-number quantity from 1 to 10000.')
    }
    const wanted = items.filter(item => item.sticker_count > 0)
    if (wanted.length === 0) throw new Refusal('Choose at least one item to print.')
    const { printable, blocked } = await resolvePrintableProducts(wanted)
    // Stricter than the print of waiting stickers: a single blocked item stops everything here,
    // since all wanted items are to leave the old batch together.
    if (blocked[0]) throw new Refusal(blocked[0])
    const queue = buildV2LabelQueue(printable, templates)
    if (queue.length === 0) throw new Refusal('The batch has no printable item codes.')

    const name = await getBusinessNameForLabels()
    // Only the sending takes a turn. The amounts come from the old batch and not from the waiting
    // counts, so nothing has to be read again inside it.
    const printed = await oneRunAtATime(() => printLabelQueue(queue, name, { isCounted: false }))
    const keep = (batch: PrintedBatch) =>
      Promise.all([
        remember(batch, printable, templates),
        nameNewestBatchLocal([...batch.product_counts.keys()], batch.batch_number),
      ])
    // The new history has to be saved before the old entry is touched. A failure throws and so
    // skips the removal below, and the items stay findable in their old batch.
    await Promise.all(printed.map(keep)).catch(
      failWith(
        '[V3] Reprint history could not be saved:',
        'Printed, but new history could not be saved on this device.',
      ),
    )
    // Items with a count of 0 stay in the old batch. A wanted item leaves it entirely, even when
    // fewer are printed: 3 reprinted out of 12 moves the item, and the new batch records 3.
    const ids = wanted.map(item => item.id)
    await removeBatchHistoryItemsLocal(number, ids).catch(
      failWith(
        '[V3] Reprinted but could not update source batch:',
        'Printed in a new batch, but the old history entry could not be hidden. Reopen history to check it.',
      ),
    )
    showLabelToast(
      `Printed ${stickersIn(printed)} stickers in new batch ${printed[0]?.batch_number}.`,
      'success',
      5_000,
    )
    return true
  } catch (error) {
    showLabelToast(messageOf(error, 'Could not reprint batch'), 'error', 6_000)
    return false
  }
}

/**
 * Makes a catch handler that logs the cause and throws a sentence in its place. The logging
 * happens here because the catch at the end of reprintBatch only shows the message.
 */
const failWith = (log: string, sentence: string) => (cause: unknown) => {
  console.error(log, cause)
  throw new Refusal(sentence, { cause })
}

/**
 * Designs saved with the batch win, and the chosen ones are then ignored. Without them exactly one
 * chosen template is needed: two or none are refused, since nothing tells which design the old
 * labels had.
 */
function designsFor(own: readonly BarcodeTemplateV2[], chosen: readonly BarcodeTemplateV2[]) {
  if (own.length > 0) return own
  if (chosen.length > 1) {
    throw new Refusal('This older batch has no saved design. Select one template before reprinting it.')
  }
  if (chosen.length === 0) throw new Refusal('Select a saved label template to reprint this older batch.')
  showLabelToast('Older batch: reprinting with the currently selected template.', 'info', 5_000)
  return chosen
}
