import { voucherCodesEqual } from '../../../common/vouchers/codes'
import type { FoundVoucher } from '../../../common/vouchers/voucher'
import { type Bill, computeBillTotals } from '../cart/bill'
import { showTillFault } from '../screen/feedback'
import { followBill, type Till } from '../screen/tillStore'
import { ask } from './ask'
import type { VoucherTender } from './questions'

const usedCodesOf = (bill: Bill) => bill.partialPayments.flatMap(row => row.voucher_code ?? [])

export const isUsedOn = (bill: Bill, code: string) =>
  usedCodesOf(bill).some(used => voucherCodesEqual(used, code))

/** Why no voucher can pay at this till just now; null when one can. */
export function whyNoVoucherPays(till: Till): string | null {
  const { rights, bill } = till.getState()
  if (!rights.isOwnerOrAdmin && !rights.hasPermission('pos', 'redeem_voucher'))
    return 'You do not have permission to accept gift vouchers.'
  return bill.editingSale ? 'Gift vouchers cannot be used while editing a saved bill.' : null
}

function whyNotAsk(till: Till, voucher?: FoundVoucher): string | null {
  const { bill } = till.getState()
  const { totalCents, remainingCents } = computeBillTotals(bill)
  if (voucher && isUsedOn(bill, voucher.code)) return 'This gift voucher is already applied to this bill.'
  // Its own discount may have left nothing: that bill is completed all the same.
  const isFree = totalCents === 0 && Boolean(voucher?.discount_percent)
  return remainingCents === 0 && !isFree ? 'Nothing left to pay on this bill.' : null
}

/** Null when the cashier cancels, or was told why no voucher can pay. */
export async function askVoucherTender(till: Till, voucher?: FoundVoucher): Promise<VoucherTender | null> {
  const fault = whyNoVoucherPays(till) ?? whyNotAsk(till, voucher)
  if (fault) {
    showTillFault(fault, 4000)
    return null
  }
  const { bill } = till.getState()
  const isSameBill = followBill(till)
  const { remainingCents } = computeBillTotals(bill)
  const tender = await ask(till, 'voucherTender', { voucher, remainingCents, usedCodes: usedCodesOf(bill) })
  return isSameBill() ? tender : null
}
