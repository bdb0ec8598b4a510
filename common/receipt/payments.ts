import { getCreditAmountOnSale } from '../customers/credit'
import { readCents, sumOf, toRupees } from '../money'
import { isRefundReceipt, readPaymentSplit, splitPaymentAmount } from '../sale/classification'
import type { StoredSale } from '../sale/records'
import { readNumber } from '../text/numbers'
import { readStoredJson } from '../text/storedJson'

/** What one method paid, as the receipt lists it. */
export interface PaymentRow {
  method: string
  amount: number
}

/** "credit_sale" is "Credit sale" on paper. */
export function methodName(method: unknown): string {
  const words = String(method || 'cash')
    .trim()
    .replaceAll('_', ' ')
  return words.charAt(0).toUpperCase() + words.slice(1)
}

const isCredit = ({ method }: PaymentRow) => /credit[ _]?sale/i.test(method)

const isCash = (method: unknown) => methodName(method).toLowerCase() === 'cash'

/** Stored lists and records of payments, of any age; text may hold either as JSON. */
export function readRows(stored: unknown): PaymentRow[] {
  const value = readStoredJson(stored)
  const rows = Array.isArray(value)
    ? value.map(row => ({
        method: String(row?.method ?? row?.type ?? 'cash'),
        // Only cash gives change: what a card paid too much went back to it, and is no part of this bill.
        amount:
          readNumber(
            (isCash(row?.method ?? row?.type) ? null : row.amount_applied) ??
              row?.amount ??
              row?.amount_applied ??
              row?.value,
          ) ?? 0,
      }))
    : Object.entries(readPaymentSplit(value)).map(([method, part]) => ({
        method,
        amount: readNumber(part) ?? 0,
      }))
  return rows.filter(row => row.amount > 0)
}

/** How a stored sale was paid, with what was handed over; older records keep it in other places. */
export function paymentRows(sale: StoredSale, paid: number): PaymentRow[] {
  // A refund names the methods of its bill with that bill's amounts: each gets its share back.
  if (isRefundReceipt(sale)) return readRows(splitPaymentAmount(sale.payment_method, sale.total_amount))
  for (const stored of [sale.partial_payments, sale.payments, sale.payments_data, sale.payment_method]) {
    const rows = readRows(stored)
    if (rows.length > 0) return withChange(rows, sale)
  }
  const method = typeof sale.payment_method === 'string' ? sale.payment_method : ''
  return /^\s*[[{]/.test(method) ? [] : [{ method: method || 'cash', amount: paid }]
}

/** The server knows of each payment only what paid the bill. The change was handed over too, in cash. */
function withChange(rows: PaymentRow[], { paid_amount, change_amount }: StoredSale): PaymentRow[] {
  const change = readCents(change_amount)
  if (change <= 0 || sumOf(rows, row => readCents(row.amount)) + change !== readCents(paid_amount))
    return rows
  const cash = rows.findLast(row => isCash(row.method))
  if (!cash) return [...rows, { method: 'cash', amount: toRupees(change) }]
  return rows.map(row => (row === cash ? { ...row, amount: toRupees(readCents(row.amount) + change) } : row))
}

/** The part of the bill that the customer still owes; below 0 where he owes less than before. */
export function creditOf(sale: StoredSale, rows: readonly PaymentRow[]): number {
  if (isRefundReceipt(sale)) return 0
  // What was left of a token for goods on credit has come off the debt.
  if (readCents(sale.total_amount) < 0) return getCreditAmountOnSale(sale)
  const added = readNumber(sale.customer_credit_added)
  return added || toRupees(sumOf(rows, row => (isCredit(row) ? readCents(row.amount) : 0)))
}

export function paidAtRegister(rows: readonly PaymentRow[]): number {
  return toRupees(sumOf(rows, row => (isCredit(row) ? 0 : readCents(row.amount))))
}

/** The payments of a payload; one method without an amount is what an older sale knows. */
export function parsePaymentMethods(paymentMethod: string, paidAmount: number): PaymentRow[] {
  const rows = readRows(paymentMethod)
  const isPlain = !/^\s*[[{]/.test(paymentMethod)
  const listed = rows.length > 0 || !isPlain ? rows : [{ method: paymentMethod, amount: paidAmount }]
  return listed.map(row => ({ ...row, method: methodName(row.method) })).filter(row => row.amount > 0)
}
