import { readCents, sumOf, toRupees } from '../money'
import { formatDeduction, formatReceiptAmount } from './amounts'
import { type PaymentRow, parsePaymentMethods } from './payments'
import type { ReceiptPayload } from './receiptPayload'
import type { ReceiptSettings } from './receiptSettings'

interface AccountFigures {
  /** Null when nobody knows it. */
  dueBefore: number | null
  credit: number
  dueAfter: number | null
}

const isSome = (rupees: number | null) => rupees !== null && readCents(rupees) > 0

/** Discounts of the lines. A refund shows what was paid back, and the discounts of its lines are in that. */
export function itemDiscount({ items, is_refund }: ReceiptPayload): number {
  return is_refund ? 0 : toRupees(sumOf(items, item => readCents(item.discount)))
}

/** How the bill was paid, with the change, as far as the shop's template shows it. */
export function paymentFigures(receipt: ReceiptPayload, settings: ReceiptSettings): PaymentRow[] {
  const { paidAmount, onAccountCredit, change } = receipt
  const { show_payment_method, show_paid_amount } = settings
  const rows: PaymentRow[] = []
  if (isSome(onAccountCredit) && (show_payment_method || show_paid_amount)) {
    rows.push({ method: 'At register', amount: receipt.paidAtRegister })
    rows.push({ method: 'On account', amount: onAccountCredit })
  } else {
    if (show_payment_method) rows.push(...parsePaymentMethods(receipt.paymentMethod, paidAmount))
    if (rows.length === 0 && show_paid_amount && paidAmount > 0) {
      rows.push({ method: 'Paid', amount: paidAmount })
    }
  }
  if (settings.show_change && change > 0) rows.push({ method: 'Change', amount: change })
  return rows
}

/** What the customer owes; null when that is nothing. */
export function accountFigures(receipt: ReceiptPayload): AccountFigures | null {
  const { customerCreditAdded: credit, customerDueBefore: dueBefore } = receipt
  if (!isSome(credit) && !isSome(dueBefore)) return null
  const dueAfter = dueBefore === null ? null : toRupees(readCents(dueBefore) + readCents(credit))
  return { dueBefore, credit: isSome(credit) ? credit : 0, dueAfter }
}

/** What stands between the goods and the total, as label and amount. */
export function sumRows(
  receipt: ReceiptPayload,
  settings: ReceiptSettings,
): [label: string, amount: string][] {
  // The subtotal is what the goods cost before any discount, so both kinds are taken off here.
  const discount = toRupees(readCents(receipt.discount) + readCents(itemDiscount(receipt)))
  const rows: [isShown: boolean, label: string, amount: string][] = [
    [settings.show_subtotal, 'Subtotal', formatReceiptAmount(receipt.subtotal)],
    [
      settings.show_discount && discount !== 0,
      receipt.is_refund ? 'Bill discount' : 'Discount',
      formatDeduction(discount),
    ],
    [settings.show_tax && receipt.tax > 0, 'Tax', formatReceiptAmount(receipt.tax)],
  ]
  return rows.flatMap(([isShown, label, amount]) => (isShown ? [[label, amount]] : []))
}
