import { Refusal } from '../../../../common/refusal'
import { getCurrentUserContext, type UserContext } from '../../../auth/scope'
import { createV2BatchBase, formatV2BatchNumber } from '../../../data/stickers/batchNumbers'
import { applyPrintedStickersLocal } from '../../../data/stickers/stickerWrites'
import { sendLabel } from '../../dispatch/sendLabel'
import type { V2LabelQueueEntry } from '../engine/queue'
import { renderLabels } from '../engine/renderLabels'
import { isSavedTemplate } from './chosenTemplates'

export interface PrintedBatch {
  batch_number: string
  stickers: number
  /** Stickers by product id. One sticker in two designs is two labels. */
  product_counts: Map<string, number>
}

interface PrintOptions {
  /** False for a reprint, which takes nothing off the pending counts. */
  isCounted?: boolean
  /** False where nobody could answer the browser's question for the printer. */
  isAsked?: boolean
  /** The labels are made, and go to the printer next. */
  onSending?: () => void
}

/** The labels are out, yet their stickers are still listed: nothing may print them again by itself. */
export class UnrecordedLabels extends Refusal {}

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
 * Prints a queue as one batch, and takes it off the pending counts once the printer has it. Called within
 * `oneRunAtATime`.
 */
export async function printLabelQueue(
  queue: readonly V2LabelQueueEntry[],
  businessName: string,
  { isCounted = true, isAsked, onSending }: PrintOptions = {},
): Promise<PrintedBatch> {
  requirePrintable(queue)
  const shop = await getCurrentUserContext()
  const labels = await renderLabels(queue, businessName)
  onSending?.()
  const batch_number = formatV2BatchNumber(createV2BatchBase(), 1)
  const sent = await sendLabel(labels, { isAsked, job: batch_number })
  if (!sent.success) throw new Refusal(sent.message)

  const product_counts = countStickerUnitsFromLabels(queue)
  if (isCounted) await recordPrinted(product_counts, batch_number, shop)
  const stickers = [...product_counts.values()].reduce((sum, count) => sum + count, 0)
  return { batch_number, stickers, product_counts }
}

export const describePrinted = ({ stickers, batch_number }: PrintedBatch) =>
  `Printed ${stickers} stickers — ${batch_number}`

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
