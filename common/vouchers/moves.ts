import { readCents, toRupees } from '../money'
import type { VoucherSale } from '../sale/records'
import { normalizeGiftVoucherSales } from '../sale/vouchers'
import { readStoredList } from '../text/storedJson'
import { formatBusinessDateYmd, type ZoneArgument } from '../time/time'
import { compactVoucherCode } from './codes'
import { computeVoucherExpiryDate, makeVoucherExpiry } from './expiry'
import type { GiftVoucher } from './voucher'

/** What one bill does to one voucher: it sells it, or it is paid with it. */
export type VoucherMove = {
  /** Compact. */
  code: string
  saleLocalId: string
  at: string
} & ({ sold: VoucherSale } | { sold?: undefined; spentCents: number })

interface Sale {
  local_id?: unknown
  created_at?: unknown
  gift_voucher_sales?: unknown
  gift_vouchers?: unknown
}

/** Beyond any voucher, and small enough for exact sums. */
const MOST_CENTS = 1e13

const centsOf = (amount: unknown) => Math.max(0, Math.min(readCents(amount), MOST_CENTS))

/** No shop sells or takes as many at once. */
const MOST_ON_A_BILL = 1000

/** Of a sale as it is sent to the server. */
export function voucherMovesOf(sale: Sale): VoucherMove[] {
  const bill = { saleLocalId: String(sale.local_id), at: String(sale.created_at) }
  const sales = normalizeGiftVoucherSales(sale.gift_voucher_sales).map(sold => ({
    ...bill,
    code: compactVoucherCode(sold.code),
    sold,
  }))
  const spent = new Map<string, number>()
  for (const { code, amount } of readStoredList<Record<string, unknown>>(sale.gift_vouchers))
    spent.set(compactVoucherCode(code), (spent.get(compactVoucherCode(code)) ?? 0) + centsOf(amount))
  const spends = [...spent]
    .filter(([, cents]) => cents > 0)
    .map(([code, cents]) => ({ ...bill, code, spentCents: Math.min(cents, MOST_CENTS) }))
  return [...sales, ...spends].slice(0, MOST_ON_A_BILL)
}

/**
 * The voucher after a bill, on the server and on the till that waits for it. Only sums, so bills may come in any order.
 * A second sale of one voucher changes nothing.
 */
export function applyVoucherMove(before: GiftVoucher, move: VoucherMove, zone?: ZoneArgument): GiftVoucher {
  // A bill may name a voucher often, and a voucher may have paid thousands of bills.
  const isBooked = before.booked_sales.includes(move.saleLocalId)
  const voucher = isBooked ? before : { ...before, booked_sales: [...before.booked_sales, move.saleLocalId] }
  const sum = readCents(voucher.movement_sum)
  if (!move.sold) return withSum(voucher, sum - move.spentCents)
  if (voucher.sold_at) return voucher

  const { amount, expiry_unit, expiry_count } = move.sold
  const expiry_date = expiry_unit
    ? computeVoucherExpiryDate(
        makeVoucherExpiry(expiry_unit, expiry_count),
        formatBusinessDateYmd(move.at, zone),
      )
    : voucher.expiry_date
  const sale = { sold_at: move.at, sold_amount: toRupees(centsOf(amount)), expiry_date }
  return withSum({ ...voucher, ...sale }, sum + readCents(voucher.initial_value))
}

/** Counts from the balance that staff see: a refill does not go into an overspend. */
export const adjustVoucher = (voucher: GiftVoucher, cents: number) =>
  withSum(voucher, readCents(voucher.balance) + cents)

function withSum(voucher: GiftVoucher, cents: number): GiftVoucher {
  const isSettled = voucher.status === 'cancelled' || !voucher.sold_at
  return {
    ...voucher,
    movement_sum: toRupees(cents),
    balance: toRupees(Math.max(0, cents)),
    status: isSettled ? voucher.status : cents > 0 ? 'active' : 'redeemed',
  }
}
