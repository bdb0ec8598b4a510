import { newLocalId } from '../../../common/records/ids'
import type { GiftVoucher } from '../../../common/vouchers/voucher'
import { getCurrentUserContext } from '../../auth/scope'
import { dropPrintMark, type PrintMark, queuePrintMark, readPrintMarks } from './printMarkQueue'
import { gvRequest, isVoucherFallbackError, statusOf } from './request'
import { mergeServerVouchers } from './voucherCopy'

interface Marking {
  voucherIds?: readonly number[]
  /** Counts when there are no ids. */
  batchId?: number
  printed?: boolean
}

/** Never fails for want of a network: the mark then waits on this device, which shows it already. */
export async function markVouchersPrinted({ voucherIds = [], batchId, printed = true }: Marking) {
  const { business_id } = await getCurrentUserContext()
  const which = voucherIds.length > 0 ? { voucher_ids: [...new Set(voucherIds)] } : { batch_id: batchId }
  const mark = { id: newLocalId(), business_id, at: new Date().toISOString(), printed, ...which }
  queuePrintMark(mark)
  // Behind those that wait: an older one must not undo it later.
  const refusals = await flushPrintMarkQueue()
  if (refusals.has(mark.id)) {
    dropPrintMark(mark)
    throw refusals.get(mark.id)
  }
  return { offline: readPrintMarks().some(({ id }) => id === mark.id) }
}

let sending: Promise<unknown> = Promise.resolve()

/** Sends the marks of this business in their order. Gives the server's refusals by the id of their mark. */
export function flushPrintMarkQueue(): Promise<Map<string, unknown>> {
  const run = sending.then(sendMarks, sendMarks)
  sending = run
  return run
}

async function sendMarks(): Promise<Map<string, unknown>> {
  const refusals = new Map<string, unknown>()
  for (const mark of readPrintMarks()) {
    if (mark.business_id !== (await getCurrentUserContext()).business_id) continue
    try {
      await send(mark)
    } catch (error) {
      if (isVoucherFallbackError(error)) break
      refusals.set(mark.id, error)
      // A missing right may come with the next person who signs in; a wrong mark stays wrong.
      if ([400, 404, 422].includes(statusOf(error))) dropPrintMark(mark)
    }
  }
  return refusals
}

async function send(mark: PrintMark): Promise<void> {
  const { printed, voucher_ids, batch_id } = mark
  const body = { printed, voucher_ids, batch_id }
  const { vouchers } = await gvRequest<{ vouchers: GiftVoucher[] }>('/mark-printed', { body })
  await mergeServerVouchers(vouchers)
  dropPrintMark(mark)
}
