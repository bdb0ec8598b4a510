import { readCents, toRupees } from '../money'
import { readNumber } from '../text/numbers'
import { readStoredList } from '../text/storedJson'
import type { VoucherSale } from './records'

type Fields = Record<string, unknown>

/** A percentage from 0 to 100 with two decimals; null for anything else. */
export function normalizeVoucherDiscountPercent(value: unknown): number | null {
  const percent = typeof value === 'string' && !value.trim() ? null : readNumber(value)
  return percent === null || percent < 0 || percent > 100 ? null : toRupees(readCents(percent))
}

/** The vouchers that a bill sells, as the server learns of them. */
export function normalizeGiftVoucherSales(list: unknown): VoucherSale[] {
  return readStoredList<Fields>(list)
    .filter(entry => entry.code)
    .map(entry => {
      const discount = normalizeVoucherDiscountPercent(entry.discount_percent)
      return {
        code: String(entry.code),
        amount: readNumber(entry.amount) ?? 0,
        ...(entry.expiry_unit
          ? { expiry_unit: String(entry.expiry_unit), expiry_count: readNumber(entry.expiry_count) ?? 0 }
          : {}),
        ...(discount === null ? {} : { discount_percent: discount }),
      }
    })
}

/** The vouchers that a stored sale has sold: code and amount are all that its own record keeps. */
export function parseSaleGiftVoucherSales(sale: { gift_voucher_sales?: unknown }): VoucherSale[] {
  return readStoredList<Fields>(sale.gift_voucher_sales)
    .map(entry => ({
      code: String(entry.code ?? '')
        .trim()
        .toUpperCase(),
      amount: toRupees(readCents(entry.amount)),
    }))
    .filter(entry => entry.code)
}
