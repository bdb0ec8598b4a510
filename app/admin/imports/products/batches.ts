import { IMPORT_BATCH_SIZE, type ImportProduct } from '../../../../common/console/productImport'
import { newLocalId } from '../../../../common/records/ids'
import { Refusal } from '../../../../common/refusal'
import { formatWholeNumber } from '../../console/format'
import { askPatiently, dataOf } from '../../tenants/askPatiently'

/** From the start of an import to its end. Every retry is cut from the same list. */
export interface ImportCheckpoint {
  products: ImportProduct[]
  /** How many of them the server has confirmed. */
  offset: number
  /** By the place of each batch's first product. */
  ids: Map<number, string>
  target: { business_id: number; branch_id: number }
}

async function postImportBatch(body: object): Promise<{ success?: boolean; created?: number } | null> {
  const answer = await askPatiently<object>('/api/v1/backoffice/products/import-batch', {
    body,
    timeoutInMs: 120_000,
  })
  if (answer.failure === 'timeout')
    throw new Refusal('This batch timed out. Continue retries the same batch safely.')
  return answer.failure === 'unreadable' ? null : dataOf(answer, `Import failed (HTTP ${answer.status}).`)
}

/** Moves the checkpoint on, batch by batch. False when it was paused before its end. */
export async function runImportBatches(
  checkpoint: ImportCheckpoint,
  isPaused: () => boolean,
  onProgress: () => void,
): Promise<boolean> {
  while (checkpoint.offset < checkpoint.products.length) {
    if (isPaused()) return false
    const { offset, ids, target } = checkpoint
    const products = checkpoint.products.slice(offset, offset + IMPORT_BATCH_SIZE)
    ids.set(offset, ids.get(offset) ?? newLocalId())
    const answer = await postImportBatch({ ...target, products, batch_id: ids.get(offset) })
    if (answer?.success === false || answer?.created !== products.length)
      throw new Refusal(
        `Import response did not confirm all ${products.length} products. ${formatWholeNumber(offset)} products were confirmed earlier. Continue retries this batch safely.`,
      )
    checkpoint.offset += products.length
    onProgress()
  }
  return true
}

export async function sendRefreshNotice({ target }: ImportCheckpoint): Promise<boolean> {
  try {
    dataOf(await askPatiently('/api/v1/backoffice/notify-products-refreshed', { body: target }))
    return true
  } catch (error) {
    console.warn('Cache refresh notify warning:', error)
    return false
  }
}
