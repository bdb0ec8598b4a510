import { readCents, toCents, toRupees } from '../money'
import { methodName, paidAtRegister, paymentRows, readRows } from '../receipt/payments'
import { isRefundReceipt, splitPaymentAmount } from '../sale/classification'
import { isCharge, isQuickItem } from '../sale/lineKinds'
import type { StoredSale, StoredSaleLine } from '../sale/records'
import { firstText } from '../text/cleanText'
import { readNumber } from '../text/numbers'
import { formatApiDateTime } from '../time/dateDisplay'

type Bill = StoredSale & { items: readonly StoredSaleLine[] }

interface TextOptions {
  /** Where the bill can be seen; empty without one. */
  link: string
  timeZone?: string
  omitZeroValues?: boolean
}

/** In one form whatever the machine's language: the server writes these texts too. */
function money(cents: number): string {
  const minimumFractionDigits = cents % 100 === 0 ? 0 : 2
  return `Rs. ${toRupees(cents || 0).toLocaleString('en-US', { minimumFractionDigits })}`
}

const quantityOf = (line: StoredSaleLine) => readNumber(line.quantity) ?? 1

function totalOf(line: StoredSaleLine): number {
  if (line.line_total != null) return readCents(line.line_total)
  return toCents(quantityOf(line) * (readNumber(line.unit_price) ?? 0)) - readCents(line.discount_amount)
}

function describeLine(line: StoredSaleLine): (string | false)[] {
  // What is no product bears a mark of the till's own there.
  const itemCode = isCharge(line) || isQuickItem(line) ? null : line.item_code
  const [code, variant, warranty] = [itemCode, line.variant_name, line.warranty].map(one => firstText(one))
  const discount = readCents(line.discount_amount)
  return [
    `• ${firstText(line.product_name, 'Item')}${code ? ` (${code})` : ''}`,
    !!variant && `  Variant: ${variant}`,
    `  Qty ${quantityOf(line)} × ${money(readCents(line.unit_price))}  →  ${money(totalOf(line))}`,
    discount !== 0 && `  Discount: -${money(discount)}`,
    !!warranty && `  Warranty: ${warranty}`,
  ]
}

function describeBillPayment(bill: Bill): string {
  const { payment_method: method, total_amount } = bill
  if (typeof method === 'string' && !/^\s*[[{]/.test(method)) return methodName(method)
  // A refund names the methods of its bill with that bill's amounts: each gets its share back.
  const paid = isRefundReceipt(bill) ? splitPaymentAmount(method, total_amount) : method
  const parts = readRows(paid).map(row => `${methodName(row.method)}: ${money(toCents(row.amount))}`)
  return parts.join(', ') || 'Cash'
}

export function buildFullWhatsAppBillMessage(bill: Bill, options: TextOptions): string {
  const { link, timeZone, omitZeroValues } = options
  const value = (before: string, cents: number, after = '') =>
    (cents !== 0 || !omitZeroValues) && before + money(cents) + after
  const [customer, notes] = [firstText(bill.customer_name), firstText(bill.notes)]
  const change = readCents(bill.change_amount)
  const total = readCents(bill.total_amount ?? bill.paid_amount)
  // What stands on the customer's account is not paid yet.
  const paid = readCents(paidAtRegister(paymentRows(bill, readNumber(bill.paid_amount) ?? 0)))
  const [discount, tax] = [readCents(bill.discount_amount), readCents(bill.tax_amount)]
  return [
    '*Bill details*',
    `Bill no: ${bill.sale_number || 'N/A'}`,
    `Date: ${formatApiDateTime(bill.created_at, { timeZone })}`,
    !!customer && `Customer: ${customer}`,
    '',
    ...(bill.items.length > 0 ? ['*Items*', ...bill.items.flatMap(describeLine), ''] : []),
    // As on the receipt, before any discount: the stored one lacks those of the lines, which are taken off below.
    value('Subtotal: ', total + discount - tax),
    value(`Discount: ${discount < 0 ? '+' : '-'}`, Math.abs(discount)),
    value('Tax: ', tax),
    value('*Total: ', total, '*'),
    value('Paid: ', paid),
    change > 0 && `Change: ${money(change)}`,
    `Payment: ${describeBillPayment(bill)}`,
    !!notes && `\nNotes: ${notes}`,
    !!link && `\n──────────\nView bill online:\n${link}`,
  ]
    .filter(line => line !== false)
    .join('\n')
}

export function buildFullSmsBillMessage(bill: Bill, options: TextOptions): string {
  return (
    buildFullWhatsAppBillMessage(bill, { ...options, omitZeroValues: true })
      .replaceAll('*', '')
      // One sign outside the SMS alphabet, such as the date's dot, doubles the parts that are charged.
      .replace(/[•·]/g, '-')
      .replace(/[\u00a0\u202f]/g, ' ')
      .replaceAll('×', 'x')
      .replaceAll('→', '=')
      .replace(/─+/g, '----------')
      .trim()
  )
}
