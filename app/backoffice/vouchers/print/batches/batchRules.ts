import type { GiftVoucher, VoucherBatch } from '../../../../../common/vouchers/voucher'

export const isFullyPrinted = ({ quantity, printed_count }: VoucherBatch) =>
  quantity > 0 && printed_count >= quantity

export const batchName = ({ id, name, quantity }: VoucherBatch) =>
  name || (quantity === 1 ? 'Single voucher' : `Batch #${id}`)

/** A printed batch prints again in full, for those who may; any other prints what is left. */
export function vouchersToPrint(
  batch: VoucherBatch,
  vouchers: readonly GiftVoucher[],
  canReprint: boolean,
): GiftVoucher[] {
  const valid = vouchers.filter(({ status }) => status !== 'cancelled')
  if (isFullyPrinted(batch)) return canReprint ? valid : []
  return valid.filter(({ printed_at }) => !printed_at)
}
