/*
 * Derives the amounts and payment text shown for a bill, and rebuilds the earlier bill from its
 * stored snapshot. Sums are added and subtracted in whole cents and handed out in rupees. A
 * rebuilt snapshot has the same shape as a present bill, so both can go through the same totals.
 */
import { formatRupeesCompact, readCents, sumOf, toCents, toRupees } from '../../../../common/money'
import {
  creditOf,
  methodName,
  paidAtRegister,
  paymentRows,
  readRows,
} from '../../../../common/receipt/payments'
import { isRefundReceipt, isRefundSale, splitPaymentAmount } from '../../../../common/sale/classification'
import type { StoredSale, StoredSaleLine } from '../../../../common/sale/records'
import { isBillExchangeReturnLine, isStillToCome, lineValueCents } from '../../../../common/sale/returnValue'
import { firstText, plainText } from '../../../../common/text/cleanText'
import { readNumber } from '../../../../common/text/numbers'
import { readStoredList } from '../../../../common/text/storedJson'

export type ShownBill = StoredSale & {
  items: readonly StoredSaleLine[]
  /** Of a bill as it was before its edit. */
  edited_at?: string | null
}

/** The receipt of a refund, or a bill of which everything came back. */
export const isRefunded = (bill: StoredSale) => isRefundSale(bill) || plainText(bill.status) === 'refunded'

/** In rupees. Subtotal less discounts and exchanged goods, plus tax, is the total. */
export function computeBillDisplayTotals(bill: ShownBill) {
  const isRefund = isRefundReceipt(bill)
  // On a refund receipt every line counts as goods. Otherwise the lines handed in for exchange are
  // set apart, so their value can appear as a deduction.
  const goods = bill.items.filter(line => isRefund || !isBillExchangeReturnLine(line))
  const lineDiscounts = sumOf(goods, line => readCents(line.discount_amount))
  // A bill without lines falls back on its stored subtotal.
  const lines = bill.items.length > 0 ? sumOf(bill.items, lineValueCents) : readCents(bill.subtotal)
  // The value of the handed-in lines, got by difference. With goods at 900 after 100 of line
  // discount and a return line of −300, `lines` is 600 and this is 300, so the subtotal becomes
  // 600 + 300 + 100 = 1000.
  const handedIn = bill.items.length > 0 ? sumOf(goods, lineValueCents) - lines : 0
  const tax = readCents(bill.tax_amount ?? bill.tax)
  const total = readCents(bill.total_amount ?? bill.total)
  // With no paid amount on record the bill counts as paid in full.
  const paid = readNumber(bill.paid_amount) ?? toRupees(total)
  const payments = paymentRows(bill, paid)
  // The part of the payment that has yet to arrive. It is taken off `paid` below, or the same
  // money would appear in both rows: 1000 at the register with 400 to come shows as 600 and 400.
  const toCome = sumOf(Object.entries(splitPaymentAmount(bill.payment_method, paid)), ([method, amount]) =>
    isStillToCome(bill, method) ? toCents(amount) : 0,
  )
  // The bill discount is whatever remains between lines, tax and total: 600 + 50 − 620 gives 30,
  // and a negative remainder is a surcharge. A recorded change amount wins, even zero; otherwise
  // 500 paid on 470 gives 30, and paying less than the total gives 0.
  return {
    isRefund,
    subtotal: toRupees(lines + handedIn + lineDiscounts),
    itemDiscounts: toRupees(lineDiscounts),
    exchangeReturns: toRupees(handedIn),
    billDiscount: toRupees(lines + tax - total),
    tax: toRupees(tax),
    total: toRupees(total),
    paid: toRupees(toCents(paidAtRegister(payments)) - toCome),
    toCome: toRupees(toCome),
    onAccount: creditOf(bill, payments),
    change: readNumber(bill.change_amount) ?? (isRefund ? 0 : toRupees(Math.max(0, toCents(paid) - total))),
  }
}

/** "Card", or "Cash: Rs. 500.00, Card: Rs. 200.00". */
export function formatBillPaymentText(bill: StoredSale): string {
  // Without this check a bill paid in one plain method would not reach the short form, the bare
  // name with no amount.
  const hasParts = [bill.payments, bill.partial_payments, bill.payment_method].some(
    stored => readRows(stored).length > 0,
  )
  const parts = hasParts ? paymentRows(bill, 0) : []
  if (parts.length > 0) {
    return parts
      .map(({ method, amount }) => `${methodName(method)}: ${formatRupeesCompact(amount)}`)
      .join(', ')
  }
  const method = firstText(bill.payment_method)
  if (!method) return '—'
  // Text opening with a bracket or brace is a stored list, not a name, and one that gave no parts
  // gets here; raw JSON must not reach the screen.
  return /^[[{]/.test(method) ? 'Cash' : methodName(method)
}

/**
 * Only strings are parsed; other values pass through, and broken JSON becomes null instead of
 * throwing.
 */
function parsed(stored: unknown): unknown {
  try {
    return typeof stored === 'string' ? JSON.parse(stored) : stored
  } catch {
    return null
  }
}

/** The bill as it was before its edit; null when that was not kept or can't be read. */
export function parseOriginalBillSnapshot(stored: unknown): ShownBill | null {
  // Parsed twice, because JSON text may itself have been stored as a JSON string: the first pass
  // then gives a string, the second the object. An object passes both unchanged.
  const value = parsed(parsed(stored))
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return null
  const bill: StoredSale = { ...value }
  const items = readStoredList<StoredSaleLine>(bill.items ?? bill.cart ?? bill.cart_data)
  const total = readCents(bill.total_amount ?? bill.total)
  // Only the lines were kept: they are the total.
  const hasSums = total !== 0 || readCents(bill.subtotal) !== 0
  // A total of 0 is believed if there is a subtotal, as on a bill discounted to nothing. If both
  // are 0, lines of 300 and 200 make it 500.
  return { ...bill, items, total_amount: toRupees(hasSums ? total : sumOf(items, lineValueCents)) }
}
