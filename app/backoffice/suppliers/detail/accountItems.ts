/*
 * Turns a supplier's bills and payments into one kind of item, then searches, filters and sorts
 * these for display. `toAccountItems` works out the date, amount and times once, so that sorting
 * needn't parse them at each comparison. `arrangeItems` relies on those values and on exactly one
 * of `bill` and `payment` being set, by which the filters and the searched texts tell the two
 * kinds apart.
 */
import { formatPaymentMethodLabel } from '../../../../common/ledger/vocabulary'
import { plainText } from '../../../../common/text/cleanText'
import { readNumber } from '../../../../common/text/numbers'
import { getApiDateTimeMs } from '../../../../common/time/time'
import type { LedgerTransaction } from '../../../data/ledger/transactions'
import { keyOf } from '../../../data/records/links'
import { isPaid, isPending } from '../../../data/suppliers/supplierAccount'
import type { Bill } from '../../bills/billTexts'

/** One line of a supplier's account. */
export type AccountItem = { key: string; date: string; amount: number; times: [number, number] } & (
  | { bill: Bill; payment?: undefined }
  | { bill?: undefined; payment: LedgerTransaction }
)

export function toAccountItems(
  bills: readonly Bill[],
  payments: readonly LedgerTransaction[],
): AccountItem[] {
  const common = (
    kind: string,
    record: Bill | LedgerTransaction,
    day: string | undefined,
    amount: unknown,
  ) => {
    // `||` rather than `??`, because an empty day must also fall back to the time of entry.
    const date = day || record.created_at || ''
    // The first time places the item, the second settles ties within a day. Without a day of its
    // own an item has the same value in both.
    const times: [number, number] = [getApiDateTimeMs(date), getApiDateTimeMs(record.created_at)]
    // The kind is part of the key because a bill and a payment may have the same id: "bill:1" and
    // "transaction:1" stay distinct. An amount that can't be read counts as 0.
    return { key: `${kind}:${keyOf(record)}`, date, amount: readNumber(amount) ?? 0, times }
  }
  return [
    ...bills.map(bill => ({ ...common('bill', bill, bill.bill_date, bill.bill_amount), bill })),
    ...payments.map(payment => ({
      ...common('transaction', payment, payment.date, payment.amount),
      payment,
    })),
  ]
}

/**
 * Some of these return the record itself or undefined, not a boolean; `filter` only asks whether
 * the result is truthy.
 */
const FILTERS = {
  all: () => true,
  bills: ({ bill }: AccountItem) => bill,
  payments: ({ payment }: AccountItem) => payment,
  pending: ({ payment }: AccountItem) => payment && isPending(payment),
  completed: ({ payment }: AccountItem) => payment && isPaid(payment),
}

/** Those of one day in the order in which they were entered. */
const newest = (a: AccountItem, b: AccountItem) => b.times[0] - a.times[0] || b.times[1] - a.times[1]

const ORDERS = {
  newest,
  // Swapping the arguments reverses the tie-break too, so within one day the earliest entry comes
  // first.
  oldest: (a: AccountItem, b: AccountItem) => newest(b, a),
  amount_desc: (a: AccountItem, b: AccountItem) => b.amount - a.amount || newest(a, b),
  // Only the amounts are reversed here. Equal amounts still show the newest first, as in
  // `amount_desc`.
  amount_asc: (a: AccountItem, b: AccountItem) => a.amount - b.amount || newest(a, b),
}

export type ItemFilter = keyof typeof FILTERS
export type ItemOrder = keyof typeof ORDERS

/**
 * A bill is searched by the first number it has, so its id is not found once it has a
 * `bill_number`. A payment's method is searched by its label, which is how "cheque" finds one
 * stored as "check".
 */
function searchedTexts({ bill, payment, amount }: AccountItem): unknown[] {
  if (bill) return [bill.bill_number || bill.bill_id || bill.id, bill.description, amount]
  return [
    payment.type,
    payment.notes,
    amount,
    payment.status,
    formatPaymentMethodLabel(payment.payment_method),
  ]
}

export function arrangeItems(
  items: readonly AccountItem[],
  { search, filter, order }: { search: string; filter: ItemFilter; order: ItemOrder },
): AccountItem[] {
  const wanted = plainText(search)
  const isFound = (item: AccountItem) =>
    !wanted || searchedTexts(item).some(text => plainText(text).includes(wanted))
  // `filter` makes a new array, and so `sort` may work in place without reordering the caller's
  // items.
  return items.filter(item => FILTERS[filter](item) && isFound(item)).sort(ORDERS[order])
}
