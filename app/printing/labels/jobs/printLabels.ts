import { Refusal } from '../../../../common/refusal'
import { getCurrentUserContext, type UserContext } from '../../../auth/scope'
import { createV2BatchBase, formatV2BatchNumber } from '../../../data/stickers/batchNumbers'
import { applyPrintedStickersLocal } from '../../../data/stickers/stickerWrites'
import { splitIntoStickerBatches } from '../../dispatch/labels/labelJob'
import { sendLabel } from '../../dispatch/sendLabel'
import type { V2LabelQueueEntry } from '../engine/queue'
import { renderLabels } from '../engine/renderLabels'
import { isSavedTemplate } from './chosenTemplates'
import { messageOf } from './showLabelToast'

export interface PrintedBatch {
  batch_number: string
  labels: number
  stickers: number
  /** Stickers by product id. One sticker in two designs is two labels. */
  product_counts: Map<string, number>
}

interface PrintOptions {
  /** False for a reprint, which takes nothing off the pending counts. */
  isCounted?: boolean
  /** Labels in a batch; without it all are one. */
  batchSize?: number
  /** False where nobody could answer the browser's question for the printer. */
  isAsked?: boolean
  /** A batch's labels are made, and go to the printer next. */
  onSending?: (index: number, total: number, labels: number, batch: string) => void
  onBatchPrinted?: (batch: PrintedBatch) => unknown
}

/** The labels are out, yet their stickers are still listed: nothing may print them again by itself. */
export class UnrecordedLabels extends Refusal {}

/** The run ended early: the labels of these batches are out and counted, the remaining ones still wait. */
export class StoppedRun extends Refusal {
  printed: readonly PrintedBatch[] = []
  remainingLabels = 0
}

const UNRECORDED =
  'The labels were printed, but the sticker counts could not be saved. Cancel these items so that they are not printed twice.'

/** The labels are out already, so a failure gets a second try, and then a sentence that prevents a second print. */
export function recordPrinted(
  counts: ReadonlyMap<string, number>,
  batch: string,
  shop: UserContext,
): Promise<void> {
  const record = () => applyPrintedStickersLocal(counts, batch, shop)
  return record()
    .catch(record)
    .catch(cause => Promise.reject(new UnrecordedLabels(UNRECORDED, { cause })))
}

/**
 * Prints a queue batch by batch, and takes each off the pending counts once the printer has it. Called within
 * `oneRunAtATime`.
 */
export async function printLabelQueue(
  queue: readonly V2LabelQueueEntry[],
  businessName: string,
  { isCounted = true, batchSize = queue.length, isAsked, onSending, onBatchPrinted }: PrintOptions = {},
): Promise<PrintedBatch[]> {
  requirePrintable(queue)
  const shop = await getCurrentUserContext()
  const batches = splitIntoStickerBatches(queue, batchSize)
  const base = createV2BatchBase()
  const render = (index: number) => {
    const labels = batches[index] && renderLabels(batches[index], businessName)
    labels?.catch(() => {}) // Heard when its turn comes.
    return labels
  }
  const printed: PrintedBatch[] = []
  let next = render(0)
  try {
    for (const [index, entries] of batches.entries()) {
      const place = `${index + 1} of ${batches.length}`
      const batch_number = formatV2BatchNumber(base, index + 1)
      const labels = await next
      if (!labels || !(labels.zpl || labels.escpos).trim()) {
        throw new Refusal(`Failed to generate batch ${place}`)
      }
      next = render(index + 1)
      onSending?.(index + 1, batches.length, entries.length, batch_number)
      const sent = await sendLabel(labels, { isAsked, job: batch_number })
      if (!sent.success) throw new Refusal(sent.message || `Print failed at batch ${place}`)

      const product_counts = countStickerUnitsFromLabels(entries)
      if (isCounted) await recordPrinted(product_counts, batch_number, shop)
      const stickers = [...product_counts.values()].reduce((sum, count) => sum + count, 0)
      const batch = { batch_number, labels: entries.length, stickers, product_counts }
      printed.push(batch)
      await onBatchPrinted?.(batch)
    }
    return printed
  } catch (cause) {
    if (printed.length === 0 || cause instanceof UnrecordedLabels) throw cause
    const remainingLabels = printed.reduce((left, batch) => left - batch.labels, queue.length)
    throw Object.assign(new StoppedRun(messageOf(cause, 'Print failed'), { cause }), {
      printed,
      remainingLabels,
    })
  }
}

export const stickersIn = (batches: readonly PrintedBatch[]) =>
  batches.reduce((sum, batch) => sum + batch.stickers, 0)

export const describePrinted = (batches: readonly PrintedBatch[]) =>
  `Printed ${stickersIn(batches)} stickers — ${batches[0]?.batch_number ?? 'done'}`

function requirePrintable(queue: readonly V2LabelQueueEntry[]): void {
  if (queue.length === 0) throw new Refusal('No labels to print')
  for (const { template, label } of queue) {
    if (!isSavedTemplate(template)) {
      throw new Refusal('A saved label template is required. Open V2 Designer and save a template first.')
    }
    if (!label.item_code.trim()) throw new Refusal('Cannot print a barcode without a confirmed item code.')
    if (!(Number(label.price) > 0)) {
      throw new Refusal('Cannot print barcodes: every item must have a sale price greater than 0.')
    }
  }
}

function countStickerUnitsFromLabels(entries: readonly V2LabelQueueEntry[]): Map<string, number> {
  const stickers = new Map<string, Set<number>>()
  for (const { productId, stickerIndex = 0 } of entries) {
    const id = String(productId)
    stickers.set(id, (stickers.get(id) ?? new Set<number>()).add(stickerIndex))
  }
  return new Map([...stickers].map(([id, indexes]) => [id, indexes.size]))
}
