/*
 * Finds, filters and sorts supplier bills for the list. `withSuppliers` comes first and joins each
 * bill to its supplier, as the search by name, the supplier filter and the count rely on that.
 * `arrangeBills` then keeps the bills that pass both the search and the filters, and puts them in
 * the chosen order.
 */
import { plainText } from '../../../../common/text/cleanText'
import { readNumber } from '../../../../common/text/numbers'
import { groupByLink, keyOf } from '../../../data/records/links'
import { compareSupplierBillsNewestFirst } from '../../../data/suppliers/billNumbers'
import { type Bill, billPhotoList } from '../billTexts'
import type { Supplier } from '../form/billValues'

export type ListedBill = Bill & { supplier?: Supplier }

export const NO_FILTERS = {
  /** His `keyOf`; empty for all. */
  supplier: '',
  least: null as number | null,
  most: null as number | null,
  from: '',
  to: '',
  order: 'newest' as keyof typeof ORDERS,
  hasPhotos: false,
  hasNote: false,
}
export type Filters = typeof NO_FILTERS

/**
 * An amount that can't be read counts as 0, in sorting as well as in the limits.
 */
const amountOf = (bill: Bill) => readNumber(bill.bill_amount) ?? 0
const newestFirst = (a: Bill, b: Bill) => compareSupplierBillsNewestFirst(a, b)

const ORDERS = {
  newest: newestFirst,
  oldest: (a: Bill, b: Bill) => newestFirst(b, a),
  // Equal amounts give 0, and the newer bill then goes first; so it does in `amountLow`.
  amountHigh: (a: Bill, b: Bill) => amountOf(b) - amountOf(a) || newestFirst(a, b),
  amountLow: (a: Bill, b: Bill) => amountOf(a) - amountOf(b) || newestFirst(a, b),
}

/**
 * Compares text, so the keys must keep the order of `NO_FILTERS`. A copy made by spreading does.
 */
export const isFiltered = (filters: Filters) => JSON.stringify(filters) !== JSON.stringify(NO_FILTERS)

export function withSuppliers(bills: readonly Bill[], suppliers: readonly Supplier[]): ListedBill[] {
  const billsOf = groupByLink(bills, 'supplier_id')
  // Keyed by the bill objects themselves, so the lookup below must use the same objects and not
  // copies.
  const supplierOf = new Map(suppliers.flatMap(supplier => billsOf(supplier).map(bill => [bill, supplier])))
  return bills.map(bill => ({ ...bill, supplier: supplierOf.get(bill) }))
}

/** Also those that have been deleted since. */
export function countSuppliers(bills: readonly ListedBill[]): number {
  // Without a record the bare id stands for the supplier. Bills that name none are left out.
  const keys = bills.map(bill =>
    bill.supplier ? keyOf(bill.supplier) : bill.supplier_id || bill.supplier_local_id,
  )
  return new Set(keys.filter(Boolean)).size
}

export function arrangeBills(bills: readonly ListedBill[], search: string, filters: Filters): ListedBill[] {
  // An empty search is part of every text and so finds all bills. The amount is searched as text
  // too: "75" finds 750.5.
  const wanted = plainText(search)
  const isFound = ({ bill_number, bill_id, supplier, description, bill_amount }: ListedBill) =>
    [bill_number || bill_id, supplier?.supplier_name, description, bill_amount].some(text =>
      plainText(text).includes(wanted),
    )
  // `filter` makes a new array, so sorting leaves the given one as it was.
  return bills.filter(bill => isFound(bill) && passes(bill, filters)).sort(ORDERS[filters.order])
}

function passes(bill: ListedBill, { supplier, least, most, from, to, hasPhotos, hasNote }: Filters): boolean {
  // The first ten characters are the day, and days written like "2026-08-02" sort correctly as
  // text. A bill without a day fails `from` by itself, but an empty string would pass `to`, hence
  // the extra test there.
  const day = (bill.bill_date || bill.created_at || '').slice(0, 10)
  return (
    (!hasPhotos || billPhotoList(bill).length > 0) &&
    (!hasNote || Boolean(bill.description?.trim())) &&
    (!supplier || (bill.supplier !== undefined && keyOf(bill.supplier) === supplier)) &&
    (least === null || amountOf(bill) >= least) &&
    (most === null || amountOf(bill) <= most) &&
    (!from || day >= from) &&
    (!to || (day !== '' && day <= to))
  )
}
