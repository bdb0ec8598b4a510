import { UNKNOWN_VOUCHER_CODE } from '../../../common/vouchers/codes'
import {
  type FoundVoucher,
  type GiftVoucher,
  type VoucherBatch,
  type VoucherFilter,
  type VoucherHistoryEntry,
  type VoucherList,
  withUseFlags,
} from '../../../common/vouchers/voucher'
import { buildVoucherQuery, GiftVoucherOfflineError, gvRequest, isVoucherFallbackError } from './request'
import { findLocalVoucher, listLocalVouchers, mergeServerVouchers } from './voucherCopy'

/** A customer waits at the counter. */
const LOOK_UP_MS = 4000
const BATCH_PAGE = 1000

const NOT_IN_COPY =
  'Gift voucher not found in the offline data on this device. Connect to the internet to check it.'

/** By the server, or else by the copy on this device. Fails with the status 404 for a code that is no voucher. */
export async function lookupGiftVoucher(code: string, timeoutInMs = LOOK_UP_MS): Promise<FoundVoucher> {
  try {
    const path = `/lookup/${encodeURIComponent(code.trim())}`
    return withUseFlags(await keep(await gvRequest(path, { timeoutInMs })))
  } catch (error) {
    if (!isVoucherFallbackError(error)) throw error
    const voucher = await findLocalVoucher(code)
    if (!voucher) throw new GiftVoucherOfflineError(NOT_IN_COPY)
    return withUseFlags(voucher)
  }
}

/** Every answer goes into the copy: the network may be gone at the next scan. */
async function keep({ voucher }: { voucher: GiftVoucher }): Promise<GiftVoucher> {
  const [kept = voucher] = await mergeServerVouchers([voucher])
  return kept
}

export async function listGiftVouchers(filter: VoucherFilter): Promise<VoucherList & { offline?: true }> {
  try {
    const list = await gvRequest<VoucherList>(buildVoucherQuery(filter))
    return { ...list, vouchers: await mergeServerVouchers(list.vouchers) }
  } catch (error) {
    if (!isVoucherFallbackError(error)) throw error
    return { ...(await listLocalVouchers(filter)), offline: true }
  }
}

/** In the order of their serial numbers. */
export async function getBatchVouchers(batchId: number): Promise<GiftVoucher[]> {
  const all: GiftVoucher[] = []
  for (let offset = 0; offset === all.length; offset += BATCH_PAGE)
    all.push(...(await listGiftVouchers({ batch_id: batchId, limit: BATCH_PAGE, offset })).vouchers)
  if (all.some(({ code }) => code === UNKNOWN_VOUCHER_CODE)) throw new GiftVoucherOfflineError()
  return all.sort((a, b) => a.serial_no - b.serial_no)
}

export const listVoucherBatches = () => gvRequest<{ batches: VoucherBatch[] }>('/batches')

export const getVoucherHistory = (id: number) =>
  gvRequest<{ history: VoucherHistoryEntry[] }>(`/${id}/history`)

export async function readVoucherBatchCsv(batchId: number): Promise<Blob> {
  const text = await gvRequest<string>(`/batches/${batchId}/export`, { textType: 'text/csv' })
  // Reading it as text has taken the mark by which spreadsheets know UTF-8.
  return new Blob(['\ufeff', text], { type: 'text/csv' })
}

interface VoucherTerms {
  value: number
  expiry_date?: string | null
  discount_percent?: number | null
  note?: string | null
  /** Sent again with the same one, the vouchers are made once. */
  request_id?: string
}

export const createGiftVoucher = async (body: VoucherTerms & { customer_name?: string | null }) =>
  keep(await gvRequest('', { body }))

export async function bulkCreateGiftVouchers(
  body: VoucherTerms & { quantity: number; batch_name?: string | null },
) {
  return mergeServerVouchers((await gvRequest<{ vouchers: GiftVoucher[] }>('/bulk', { body })).vouchers)
}

export const cancelGiftVoucher = async (id: number) =>
  keep(await gvRequest(`/${id}/cancel`, { method: 'POST' }))

/** `amount` adds or, below 0, removes. Sent again with the same `request_id`, it is made once. */
export const adjustGiftVoucherBalance = async (
  id: number,
  body: { amount: number; note: string; request_id: string },
) => keep(await gvRequest(`/${id}/adjust`, { body }))
