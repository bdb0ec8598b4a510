import { readCents, sumOf, toCents, toRupees } from '../money'
import { plainText } from '../text/cleanText'
import { readNumber } from '../text/numbers'
import { readStoredList } from '../text/storedJson'
import type { StoredSale, StoredSaleLine } from './records'
import { billWorth, partOf } from './returnValue'

export type BillKind = 'refund' | 'exchange' | 'edited' | 'normal'

/** The lines that the bill itself carries. */
export const carriedLinesOf = (bill: StoredSale) => readStoredList<StoredSaleLine>(bill.items)

const isSet = (flag: unknown) => flag === true || flag === 1 || flag === '1'
const isRefunded = (bill: StoredSale) => plainText(bill.status) === 'refunded' || isSet(bill.is_refund)
const isLineRefunded = (line: StoredSaleLine) =>
  isSet(line.is_refund) || plainText(line.item_code) === 'refund'

export const billTotalCents = (bill: StoredSale) => readCents(bill.total ?? bill.total_amount)

/** How lists mark a bill. One that is of several kinds counts as the first of them. */
export function getBillKind(bill: StoredSale): BillKind {
  const items = carriedLinesOf(bill)
  if (
    isRefunded(bill) ||
    bill.refund_id ||
    bill.refund_original_sale_id ||
    /^refund-/i.test(bill.sale_number ?? '') ||
    /^Refunded at |refund for sale/im.test(String(bill.notes ?? '')) ||
    items.some(isLineRefunded)
  )
    return 'refund'
  if (
    isSet(bill.is_exchange) ||
    bill.has_exchange ||
    bill.exchange_token_id ||
    items.some(line => line.is_exchange_return || line.exchange_token_id || line.item_code === 'EXCH-RETURN')
  )
    return 'exchange'
  if (billTotalCents(bill) < 0) return 'refund'
  const isEdited = bill.is_edited_sale || bill.was_edited || bill.original_bill_data
  return isEdited || Number(bill.edit_count) > 0 ? 'edited' : 'normal'
}

/** The figure on a bill's card: what went back where something did, and otherwise its total. */
export function billCardAmount(bill: StoredSale): number {
  const [total, refunded] = [billTotalCents(bill), readCents(bill.refunded_amount)]
  if (refunded > 0) return toRupees(-refunded)
  if (total < 0) return toRupees(total)
  // The lines do not know of a discount on the whole bill.
  if (isRefunded(bill)) return toRupees(-total || 0)
  const lines = carriedLinesOf(bill)
  const back = sumOf(lines.filter(isLineRefunded), line => {
    const worth = toCents((readNumber(line.quantity) ?? 0) * (readNumber(line.unit_price) ?? 0))
    return Math.abs(readCents(line.line_total) || worth)
  })
  if (back === 0) return toRupees(total)
  // Without their share of that discount, as the refund has paid them.
  const { linesCents, paidCents } = billWorth(bill, lines)
  return toRupees(-(linesCents > 0 ? partOf(paidCents, linesCents, 0, back) : back) || 0)
}
