import { formatNumericDate } from '../../../common/time/dateDisplay'
import type { FoundVoucher } from '../../../common/vouchers/voucher'

/** Null for a voucher that can be sold or can pay. */
export function whyWorthless({ code, status, expiry_date, sellable, usable, balance }: FoundVoucher) {
  if (sellable || usable) return null
  if (status === 'cancelled') return `Gift voucher ${code} is cancelled`
  if (status === 'expired') return `Gift voucher ${code} expired on ${formatNumericDate(expiry_date)}`
  return `Gift voucher ${code} ${balance > 0 ? 'cannot be used' : 'has no balance left'}`
}
