import type { VoucherExpiry } from '../../../common/vouchers/expiry'
import type { FoundVoucher } from '../../../common/vouchers/voucher'

interface Question<Answer> {
  /** Also closes the dialog. Closed in any other way, it has answered nothing. */
  answer(given: Answer): void
}

/** How long a voucher that is being sold is valid. */
export interface ValidityQuestion extends Question<VoucherExpiry> {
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
