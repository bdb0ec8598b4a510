/*
 * Turns a stored sale into the payload that a receipt is printed from. The lines become receipt
 * items first, the totals are added up from those, and the payment rows then decide what counts as
 * paid at the register and what as credit. Names and addresses come from the template first, then
 * from the branch or business.
 */
import { readCents, toRupees } from '../money'
import type { StoredSale, StoredSaleLine } from '../sale/records'
import { firstText } from '../text/cleanText'
import { readNumber } from '../text/numbers'
import { formatApiDateTime } from '../time/dateDisplay'
import { formatBusinessDateYmd } from '../time/time'
import { toReceiptItem } from './items'
import { creditOf, paidAtRegister, paymentRows } from './payments'
import type { ReceiptExchangeDetail, ReceiptPayload } from './receiptPayload'
import { type ReceiptSettings, USUAL_FOOTER } from './receiptSettings'
import { receiptTotals } from './totals'

export type SaleWithLines = StoredSale & { items: readonly StoredSaleLine[] }

type Texts<Names extends string> = { [name in Names]?: string | null }

/** Whose receipt it is. */
interface ReceiptShop {
  settings: ReceiptSettings
  business?: Texts<'business_name' | 'address' | 'phone' | 'email' | 'timezone'>
  branch?: Texts<'branch_name' | 'address' | 'phone'>
}

/** What the sale only refers to. */
interface ReceiptPeople {
  /**
   * These fields are spread into the payload as they are, so the caller has to look them up
   * beforehand.
   */
  cashier: string
  customerName: string
  exchangeDetails: ReceiptExchangeDetail[] | null
}

/** Below this a sum of money is only what rounding left. */
const NOTHING = 0.005

export function toReceipt(
  sale: SaleWithLines,
  { settings, business, branch }: ReceiptShop,
  people: ReceiptPeople,
): ReceiptPayload {
  // The day is worked out with the business's settings, as the printed date is; a sale without
  // created_at counts as made now.
  const soldOn = formatBusinessDateYmd(sale.created_at ?? new Date(), business)
  const items = sale.items.map(line => toReceiptItem(line, soldOn))
  const totals = receiptTotals(sale, items)
  // With || a stored 0 falls back to the total as well, not just a missing amount.
  const paid = readNumber(sale.paid_amount) || totals.total
  const payments = paymentRows(sale, paid)
  const credit = creditOf(sale, payments)
  // The threshold only blanks onAccountCredit; customerCreditAdded gets the credit unfiltered.
  const hasCredit = credit > NOTHING
  // With credit in the sale, only what the payment rows count as paid at the register is shown;
  // otherwise the whole paid sum is.
  const atRegister = hasCredit ? paidAtRegister(payments) : paid
  return {
    businessName: settings.business_name || business?.business_name || 'Store',
    businessAddress: firstText(settings.business_address, branch?.address, business?.address),
    businessPhone: firstText(settings.business_phone, branch?.phone, business?.phone),
    businessEmail: firstText(settings.business_email, business?.email),
    businessTax: settings.business_tax_number,
    branchName: firstText(settings.branch_name, branch?.branch_name),
    saleNumber: firstText(sale.sale_number),
    business_id: sale.business_id,
    branch_id: sale.branch_id,
    sale_id: sale.server_id ?? sale.id ?? null,
    date: formatApiDateTime(sale.created_at ?? new Date(), { hour12: true, timeZone: business }),
    items,
    ...totals,
    paymentMethod: payments.length > 0 ? JSON.stringify(payments) : firstText(sale.payment_method),
    paidAmount: atRegister,
    paidAtRegister: atRegister,
    onAccountCredit: hasCredit ? credit : 0,
    change: toRupees(readCents(sale.change_amount)),
    footer: settings.footer_message || USUAL_FOOTER,
    customerDueBefore: readNumber(sale.customer_due_before),
    customerCreditAdded: credit,
    ...people,
  }
}
