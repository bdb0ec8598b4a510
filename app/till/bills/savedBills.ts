import { readCents, toRupees } from '../../../common/money'
import { carriedLinesOf, getBillKind } from '../../../common/sale/billKind'
import { getBillPaymentParts } from '../../../common/sale/paymentParts'
import type { StoredSale } from '../../../common/sale/records'
import { firstText } from '../../../common/text/cleanText'
import { maskVoucherCodes } from '../../../common/vouchers/codePattern'
import { readEmbeddedLines } from '../../data/sales/mergeSaleLines'
import { serverIdOf } from '../../storage/database/records'
import { isRecord } from '../../storage/outbox/payloadTimes'

// Sales and held bills read alike, wherever they are listed.

type SavedBill = Readonly<Record<string, unknown>>

export function getSavedBillCustomerLabel(bill: SavedBill): string | null {
  const { customer_name, name } = isRecord(bill.customer) ? bill.customer : ({} as SavedBill)
  return firstText(customer_name, name, bill.customer_name) || null
}

/**
 * By notes, customer, id, goods or total; an amount also as it is shown, "Rs. 1,250". The id that a device gave counts
 * as a whole only: nobody sees it, and any number may stand in it.
 */
export function savedBillMatchesQuery(bill: SavedBill, text: string): boolean {
  const query = text.trim().toLowerCase()
  if (!query || query === bill.local_id) return true
  const total = toRupees(readCents(bill.total ?? bill.total_amount))
  const lines = readEmbeddedLines(bill as StoredSale) // both kinds keep their lines under the same names
  const words = [
    bill.notes,
    getSavedBillCustomerLabel(bill),
    serverIdOf(bill) || null,
    ...lines.flatMap(line => [line.product_name, line.item_code, line.barcode, line.variant_name]),
    total.toFixed(2),
    Math.round(total),
    total.toLocaleString('en-US'),
  ]
    .join(' ')
    .toLowerCase()
  return hasText(words, query)
}

/** A sale also by its number, its kind, how it was paid and the prices of its lines. */
export function billMatchesDashboardQuery(bill: StoredSale, text: string): boolean {
  if (savedBillMatchesQuery(bill, text)) return true
  const query = text.trim().toLowerCase()
  const words = [
    bill.sale_number,
    getBillKind(bill),
    ...getBillPaymentParts(bill).flatMap(({ key, label }) => [key, label]),
    ...carriedLinesOf(bill).flatMap(line => [line.unit_price, line.line_total, line.display_price]),
  ]
    .join(' ')
    .toLowerCase()
  return hasText(words, query)
}

/** A scanned voucher finds its bill, but nobody finds a code letter by letter. */
const searchable = (text: string) => maskVoucherCodes(text).toLowerCase()

function hasText(words: string, query: string): boolean {
  const amount = query.replace(/[,\s]/g, '').replace(/^rs\.?/, '')
  const shown = searchable(words)
  return shown.includes(searchable(query)) || (amount !== '' && shown.includes(amount))
}
