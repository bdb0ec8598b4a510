import { useRef } from 'react'
import { Refusal } from '../../../../common/refusal'
import type { GiftVoucher } from '../../../../common/vouchers/voucher'
import { markVouchersPrinted } from '../../../data/vouchers/printMarks'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { showToast } from '../../../foundation/events'
import { markSaleInProgress } from '../../../foundation/saleInProgress'
import { printVouchers, voucherPrintBlockReason } from './sheets/printVouchers'
import type { VoucherPrintOptions } from './sheets/voucherSheets'

const DOUBLE_TAP_MS = 1000

/**
 * Gives the action of a print button: it prints those that may be printed, marks them, and says what it left out.
 * `find` gives the vouchers as they are now: another device may have printed them since they were shown.
 */
export function usePrintVouchers(
  options: VoucherPrintOptions,
  canReprint: boolean,
): (find: () => Promise<readonly GiftVoucher[]>) => Promise<void> {
  const pressedAt = useRef(Number.NEGATIVE_INFINITY)

  return async find => {
    // A double tap would put every code on paper twice, before the first mark is set.
    if (performance.now() - pressedAt.current < DOUBLE_TAP_MS) return
    pressedAt.current = performance.now()
    let skipped = 0
    function printable(vouchers: readonly GiftVoucher[]): GiftVoucher[] {
      const reasons = vouchers.map(voucher => voucherPrintBlockReason(voucher, canReprint))
      skipped = reasons.filter(Boolean).length
      if (skipped === vouchers.length) throw new Refusal(reasons[0] ?? 'Nothing to print')
      return vouchers.filter((_, index) => !reasons[index])
    }
    // An update between paper and mark would let every code be printed again.
    const endMark = markSaleInProgress()
    try {
      const printed = await printVouchers(async () => printable(await find()), options)
      await markVouchersPrinted({ voucherIds: printed.map(({ id }) => id) }).catch(error => {
        throw error instanceof Refusal ? error : new Error('Printed, but could not mark them as printed')
      })
      if (skipped > 0)
        showToast(`Printed ${printed.length}. Skipped ${skipped} that are cancelled or already printed.`, {
          type: 'success',
        })
    } catch (error) {
      showToast(errorMessage(error), { type: 'error' })
    } finally {
      endMark()
    }
  }
}
