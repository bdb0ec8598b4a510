import { isLinked } from '../../../data/records/links'
import { entityRefId, matchesEntityRef } from '../../../data/records/shopRows'
import type { StockMovement } from '../../../data/stock/stockMovement'
import { compareSupplierBillsNewestFirst, type SupplierBill } from '../../../data/suppliers/billNumbers'
import { movementMatchesSupplierBill } from '../../../data/suppliers/billOfMovement'
import type { Supplier } from '../../../data/suppliers/suppliers'

// From whom the goods come, or to whom they go back, and on which bill.

type Bill = Partial<SupplierBill>

export interface Lists {
  suppliers: readonly Partial<Supplier>[]
  bills: readonly Bill[]
}

/** Each by any of its ids. Empty: none is wanted. Left out: the usual one. */
export interface Wanted {
  supplier?: string
  bill?: string
}

/** What is offered, and what of it is chosen. */
export interface Source extends Lists {
  supplier?: Partial<Supplier>
  bill?: Bill
}

const findSupplier = ({ suppliers }: Lists, reference: unknown) =>
  suppliers.find(supplier => matchesEntityRef(supplier, reference))

const billsOf = ({ bills }: Lists, supplier: Source['supplier']) =>
  bills.filter(bill => isLinked(bill, 'supplier_id', supplier)).sort(compareSupplierBillsNewestFirst)

function chooseBill(bills: readonly Bill[], wanted: string | undefined, usual?: Bill) {
  if (wanted === '') return undefined
  return bills.find(bill => wanted && (matchesEntityRef(bill, wanted) || bill.bill_id === wanted)) ?? usual
}

/** The bill may have been given to another supplier since it was chosen. The next goods on it are his, too. */
export function followBill(lists: Lists, wanted: Wanted): Wanted {
  const bill = wanted.supplier && lists.bills.find(one => matchesEntityRef(one, wanted.bill))
  const owner = bill && lists.suppliers.find(one => isLinked(bill, 'supplier_id', one))
  return owner ? { ...wanted, supplier: entityRefId(owner) } : wanted
}

export function sourceOfGoods(lists: Lists, wanted: Wanted): Source {
  const supplier = findSupplier(lists, wanted.supplier)
  const bills = billsOf(lists, supplier)
  return { suppliers: lists.suppliers, supplier, bills, bill: chooseBill(bills, wanted.bill, bills[0]) }
}

/**
 * Goods go back only to somebody who has delivered them, usually the last one. `stockIns` are newest first;
 * `otherwise` stands in when that gives nobody.
 */
export function sourceOfRemoval(
  lists: Lists,
  wanted: Wanted,
  stockIns: readonly StockMovement[],
  otherwise?: unknown,
): Source {
  const deliveriesOf = (supplier: Source['supplier']) =>
    stockIns.filter(row => isLinked(row, 'supplier_id', supplier))
  const last = stockIns.find(row => row.supplier_id || row.supplier_local_id)
  const supplier =
    findSupplier(lists, wanted.supplier ?? (last?.supplier_id || last?.supplier_local_id)) ??
    findSupplier(lists, otherwise)
  const suppliers = lists.suppliers.filter(one => one === supplier || deliveriesOf(one).length > 0)

  const deliveries = deliveriesOf(supplier)
  const all = billsOf(lists, supplier)
  const delivered = all.filter(bill => deliveries.some(row => movementMatchesSupplierBill(row, bill)))
  const bills = delivered.length > 0 ? delivered : all
  const [newest = {}] = deliveries
  const ofNewest = bills.find(bill => movementMatchesSupplierBill(newest, bill))
  const usual = ofNewest ?? (wanted.supplier ? bills[0] : undefined)
  return { suppliers, supplier, bills, bill: chooseBill(bills, wanted.bill, usual) }
}
