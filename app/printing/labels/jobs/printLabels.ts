import { Refusal } from '../../../../common/refusal'
import { getCurrentUserContext, type UserContext } from '../../../auth/scope'
import { createV2BatchBase, formatV2BatchNumber } from '../../../data/stickers/batchNumbers'
import { applyPrintedStickersLocal } from '../../../data/stickers/stickerWrites'
import { splitIntoStickerBatches } from '../../dispatch/labels/labelJob'
import { sendLabel } from '../../dispatch/sendLabel'
import { stampLabelPrintDates, type V2LabelQueueEntry } from '../engine/queue'
import { renderLabels } from '../engine/renderLabels'
import { isSavedTemplate } from './chosenTemplates'
import { messageOf } from './showLabelToast'

export interface LabelPrintBatch {
  batch_number: string
  labels: number
  stickers: number
  /** Stickers by product id. One sticker in two designs is two labels. */
  product_counts: Map<string, number>
}

interface PrintOptions {
  /** False for a reprint, which takes nothing off the pending counts. */
  autoCommit?: boolean
  /** Labels in a batch; without it all are one. */
  batchSize?: number
  /** False where nobody could answer the browser's question for the printer. */
  isAsked?: boolean
  onBatchProgress?: (index: number, total: number, labels: number, batch: string) => void
  onBatchPrinted?: (batch: LabelPrintBatch) => unknown
}

/** A run that ended early. `printed` are the batches whose labels are out. */
export class LabelPrintFailure extends Refusal {
  printed: LabelPrintBatch[] = []
  remainingLabels = 0
  /** The last of them is out, yet its stickers are still listed: nothing may print them again by itself. */
  isUnrecorded = false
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
    .catch(cause => Promise.reject(new Refusal(UNRECORDED, { cause })))
}

/**
 * Prints a queue batch by batch, and takes each batch off the pending counts once the printer has it. Called within
 * `oneRunAtATime`.
 */
export async function printV2LabelBatches(
  queue: readonly V2LabelQueueEntry[],
  businessName: string,
  { autoCommit = true, batchSize, isAsked, onBatchProgress, onBatchPrinted }: PrintOptions = {},
): Promise<LabelPrintBatch[]> {
  requirePrintable(queue)
  const shop = await getCurrentUserContext()
  const batches = splitIntoStickerBatches(stampLabelPrintDates(queue), batchSize ?? queue.length)
  const base = createV2BatchBase()
  const prepare = (index: number) => {
    const data = batches[index] && renderLabels(batches[index], businessName)
    data?.catch(() => {}) // Heard when its turn comes.
    return data
  }
  const printed: LabelPrintBatch[] = []
  let isUnrecorded = false
  let next = prepare(0)
  try {
    for (const [index, entries] of batches.entries()) {
      const place = `${index + 1} of ${batches.length}`
      const batch_number = formatV2BatchNumber(base, index + 1)
      onBatchProgress?.(index + 1, batches.length, entries.length, batch_number)
      const data = await next
      if (!data || !(data.zpl || data.escpos).trim()) throw new Refusal(`Failed to generate batch ${place}`)
      next = prepare(index + 1)
      const sent = await sendLabel(data, { isAsked, job: batch_number })
      if (!sent.success) throw new Refusal(sent.message || `Print failed at batch ${place}`)

      const product_counts = countStickerUnitsFromLabels(entries)
      const stickers = [...product_counts.values()].reduce((sum, count) => sum + count, 0)
      const batch = { batch_number, labels: entries.length, stickers, product_counts }
      printed.push(batch)
      if (autoCommit) {
        isUnrecorded = true
        await recordPrinted(product_counts, batch_number, shop)
        isUnrecorded = false
      }
      await onBatchPrinted?.(batch)
    }
    return printed
  } catch (cause) {
    const remainingLabels = printed.reduce((left, batch) => left - batch.labels, queue.length)
    const failure = new LabelPrintFailure(messageOf(cause, 'Print failed'), { cause })
    throw Object.assign(failure, { printed, remainingLabels, isUnrecorded })
  }
}

export const stickersIn = (batches: readonly LabelPrintBatch[]) =>
  batches.reduce((sum, batch) => sum + batch.stickers, 0)

export const describePrinted = (batches: readonly LabelPrintBatch[]) =>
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
