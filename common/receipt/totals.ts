import { readCents, sumOf, toCents, toRupees } from '../money'
import { isRefundSale } from '../sale/classification'
import type { StoredSale } from '../sale/records'
import { readNumber } from '../text/numbers'
import type { ReceiptItem } from './receiptPayload'

/**
 * What the receipt adds up to. The total is the sale's own. What the lines cost before any discount, less the discounts
 * of the lines and of the bill, plus tax, gives it on paper too.
 */
export function receiptTotals(sale: StoredSale, items: readonly ReceiptItem[]) {
  const gross = sumOf(items, grossCents)
  const lineDiscounts = sumOf(items, item => readCents(item.discount))
  const tax = readCents(sale.tax_amount)
  const billDiscount = Math.max(0, readCents(sale.discount_amount) - lineDiscounts)
  const stored = readNumber(sale.total_amount ?? sale.total)
  const total = stored === null ? gross - lineDiscounts - billDiscount + tax : toCents(stored)
  const is_refund = total < 0 || isRefundSale(sale) || String(sale.status).toLowerCase() === 'refunded'

  const storedSubtotal = readNumber(sale.subtotal)
  const refundSubtotal =
    storedSubtotal === null ? sumOf(items, item => readCents(item.total)) : toCents(storedSubtotal)
  return {
    is_refund,
    subtotal: toRupees(is_refund ? refundSubtotal : gross),
    discount: toRupees(is_refund ? refundSubtotal + tax - total : billDiscount),
    tax: toRupees(tax),
    total: toRupees(total),
  }
}

/** A line before its discount. What a line gives back is negative here, whatever sign its price has. */
export const grossCents = (item: ReceiptItem) => readCents(item.total) + readCents(item.discount)
