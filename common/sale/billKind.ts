/*
 * Sorts a stored bill into one kind by its flags, links, notes, lines and total.
 */
import { readCents } from '../money'
import { plainText } from '../text/cleanText'
import { readStoredList } from '../text/storedJson'
import type { StoredSale, StoredSaleLine } from './records'

export type BillKind = 'refund' | 'exchange' | 'edited' | 'normal'

/** The lines that the bill itself carries. */
export const carriedLinesOf = (bill: StoredSale) => readStoredList<StoredSaleLine>(bill.items)

/**
 * A stored '0' is truthy in JavaScript, so flags are compared with the exact values that mean yes.
 */
const isSet = (flag: unknown) => flag === true || flag === 1 || flag === '1'
const isRefunded = (bill: StoredSale) => plainText(bill.status) === 'refunded' || isSet(bill.is_refund)
const isLineRefunded = (line: StoredSaleLine) =>
  isSet(line.is_refund) || plainText(line.item_code) === 'refund'

export const billTotalCents = (bill: StoredSale) => readCents(bill.total ?? bill.total_amount)

/** How lists mark a bill. One that is of several kinds counts as the first of them. */
export function getBillKind(bill: StoredSale): BillKind {
  const items = carriedLinesOf(bill)
  // The m flag lets ^ match at each line of the notes, so "Refunded at" is found below other text.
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
  // Comes after the exchange test, since an exchange that gave back more than it sold is below
  // zero too.
  if (billTotalCents(bill) < 0) return 'refund'
  const isEdited = bill.is_edited_sale || bill.was_edited || bill.original_bill_data
  // Number turns an undefined count into NaN, which is not above 0.
  return isEdited || Number(bill.edit_count) > 0 ? 'edited' : 'normal'
}
