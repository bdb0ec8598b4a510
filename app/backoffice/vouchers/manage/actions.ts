/*
 * Voucher actions that report their outcome as a toast, so callers need not handle a failed
 * request themselves. Copying, cancelling and exporting can be called straight from a click
 * handler without awaiting them.
 */
import { formatVoucherMoney, type GiftVoucher } from '../../../../common/vouchers/voucher'
import { cancelGiftVoucher, readVoucherBatchCsv } from '../../../data/vouchers/vouchers'
import { saveFile } from '../../../documents/files'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { showToast } from '../../../foundation/events'
import { copyText } from '../../../ui/controls/copyText'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import type { usePrintVouchers } from '../print/usePrintVouchers'

export type Print = ReturnType<typeof usePrintVouchers>

const showFault = (error: unknown) => showToast(errorMessage(error), { type: 'error' })

export async function copyCode(code: string): Promise<void> {
  if (await copyText(code)) showToast(`Copied ${code}`, { type: 'success' })
  else showToast('Copy failed', { type: 'error' })
}

export async function askToCancel({ id, code, balance }: GiftVoucher): Promise<void> {
  const isSure = await confirmDialog({
    title: `Cancel voucher ${code}?`,
    text: `Remaining ${formatVoucherMoney(balance)} will no longer be usable.`,
    confirm: 'Cancel voucher',
    cancel: 'Keep it',
    danger: true,
  })
  // Declining ends here without a request. `showFault` is the second argument of `then`, so it
  // handles a rejected cancellation and not an error thrown by the success toast.
  if (isSure)
    await cancelGiftVoucher(id).then(() => showToast('Voucher cancelled', { type: 'success' }), showFault)
}

/**
 * The `catch` stands last, so it covers both reading the CSV and saving it.
 */
export const exportVoucherBatchCsv = (batchId: number) =>
  readVoucherBatchCsv(batchId)
    .then(file => saveFile(file, `gift-vouchers-batch-${batchId}.csv`))
    .catch(showFault)
