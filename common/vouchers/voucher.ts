import { readNumber } from '../text/numbers'

export type VoucherStatus = 'unsold' | 'active' | 'redeemed' | 'expired' | 'cancelled'

/** A prepaid code. It belongs to the business: every branch sells and takes it. Amounts are rupees. */
export interface GiftVoucher {
  id: number
  business_id: number
  serial_no: number
  code: string
  /** Null for a single voucher. */
  batch_id: number | null
  initial_value: number
  /** What can still be spent; 0 until it is sold. */
  balance: number
  /** Its sale, spends and adjustments added up. Below 0 where tills have spent more than there was. */
  movement_sum: number
  /** The local ids of the bills that are in that sum: by them a till knows which of its own are missing. */
  booked_sales: string[]
  /** "expired" is never stored: see `effectiveStatus`. */
  status: VoucherStatus
  /** The last valid day, YYYY-MM-DD. */
  expiry_date: string | null
  /** Off the whole bill that it pays; 0 for none. */
  discount_percent: number
  customer_name: string | null
  note: string | null
  issued_at: string
  sold_at: string | null
  sold_amount: number | null
  sold_sale_id: number | null
  printed_at: string | null
  updated_at: string
}

/** Vouchers that were generated together. Cancelled ones are not counted. */
export interface VoucherBatch {
  id: number
  name: string | null
  quantity: number
  face_value: number
  printed_count: number
  unsold_count: number
  redeemed_count: number
  outstanding_balance: number
  expiry_date: string | null
}

export interface VoucherHistoryEntry {
  id: number
  type: 'sale' | 'redeem' | 'adjust'
  /** Signed for an adjustment only. */
  amount: number
  balance_after: number
  bill_number: string | null
  note: string | null
  created_at: string
}

export interface VoucherSummary {
  outstanding_balance: number
  total_issued: number
  unsold_count: number
  unsold_value: number
}

export interface VoucherFilter {
  status?: VoucherStatus | ''
  /** Part of a code or of a customer's name, or a serial number. */
  q?: string
  batch_id?: number | null
  limit?: number
  offset?: number
}

export interface VoucherList {
  vouchers: GiftVoucher[]
  /** How many the filter admits. */
  total: number
  /** Of all vouchers, whatever the filter. */
  summary: VoucherSummary
}

export const MOST_VOUCHERS_IN_BATCH = 5000

/** The discount comes off first, so nothing is left for the balance to pay. */
export const NEVER_USED_UP =
  'With 100% off, this voucher makes every bill free and is never used up, until it expires or is cancelled.'

/** A voucher is still valid on its expiry day. */
export function effectiveStatus({ status, expiry_date }: GiftVoucher, today: string): VoucherStatus {
  const isPast = expiry_date !== null && expiry_date < today
  return isPast && (status === 'active' || status === 'unsold') ? 'expired' : status
}

export const asOfDay = (voucher: GiftVoucher, today: string): GiftVoucher => ({
  ...voucher,
  status: effectiveStatus(voucher, today),
})

/** For a voucher as it stands today. */
export function withUseFlags(voucher: GiftVoucher) {
  const { status, balance } = voucher
  return { ...voucher, sellable: status === 'unsold', usable: status === 'active' && balance > 0 }
}

export type FoundVoucher = ReturnType<typeof withUseFlags>

const money = new Intl.NumberFormat('en-LK', { minimumFractionDigits: 2, maximumFractionDigits: 2 })

/** "Rs. 1,234.50". */
export const formatVoucherMoney = (rupees: unknown) => `Rs. ${money.format(readNumber(rupees) ?? 0)}`
