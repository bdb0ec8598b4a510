import type { VoucherExpiry } from '../../../common/vouchers/expiry'
import type { FoundVoucher } from '../../../common/vouchers/voucher'

interface Question<Answer> {
  /** Also closes the dialog. Closed in any other way, it has answered nothing. */
  answer(given: Answer): void
}

/** How long a voucher that is being sold is valid, and what it takes off the bill that it pays. */
export interface ValidityQuestion extends Question<{ expiry: VoucherExpiry; discountPercent: number }> {
  voucher: FoundVoucher
}

export interface VoucherTender {
  code: string
  cents: number
}

/** Which voucher pays, and how much. */
export interface TenderQuestion extends Question<VoucherTender> {
  /** The one that was scanned, if any. */
  voucher?: FoundVoucher
  remainingCents: number
  usedCodes: readonly string[]
}
