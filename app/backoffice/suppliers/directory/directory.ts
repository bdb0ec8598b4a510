import { needToPay } from '../../../../common/ledger/supplierDebt'
import { plainText } from '../../../../common/text/cleanText'
import { getCurrentUserContext } from '../../../auth/scope'
import type { LedgerTransaction } from '../../../data/ledger/transactions'
import { groupByLink } from '../../../data/records/links'
import { listRecords, type RecordOf } from '../../../data/records/listRecords'
import { listRowsOfAllSuppliers } from '../../../data/records/shopRows'
import { serverIdOf } from '../../../storage/database/records'

export type ListedSupplier = RecordOf<'suppliers'> & {
  bills: RecordOf<'supplier_bills'>[]
  payments: LedgerTransaction[]
  needToPay: number
  /** Only owners and admins edit him from here. */
  isOfOtherBranch: boolean
  /** There are other branches. What they owe him no device here knows. */
  isShared: boolean
}

export type Order = 'name' | 'needToPay'

/** What `readDirectory` reads. */
export const DIRECTORY_KINDS = ['suppliers', 'supplier_bills', 'transactions', 'branches'] as const

/**
 * The active suppliers of this branch by name, each with what the branch owes him. Those of other branches are among
 * them once it has a bill or a payment of theirs, or nobody would see what it owes them.
 */
export async function readDirectory(): Promise<ListedSupplier[]> {
  const [{ branch_id }, branches, suppliers, bills, payments] = await Promise.all([
    getCurrentUserContext(),
    listRecords('branches'),
    listRecords('suppliers'),
    listRecords('supplier_bills'),
    listRowsOfAllSuppliers<LedgerTransaction>('transactions'),
  ])
  const billsOf = groupByLink(bills, 'supplier_id')
  const paymentsTo = groupByLink(payments, 'supplier_id')
  // A supplier outlives the branch that entered him, and then belongs to all.
  const otherBranches = new Set(branches.map(serverIdOf).filter(id => id !== branch_id))
  return suppliers
    .filter(supplier => supplier.is_active !== false)
    .map(supplier => ({
      ...supplier,
      bills: billsOf(supplier),
      payments: paymentsTo(supplier),
      isOfOtherBranch: otherBranches.has(Number(supplier.branch_id)),
      isShared: otherBranches.size > 0,
    }))
    .filter(({ isOfOtherBranch, bills, payments }) => !isOfOtherBranch || bills.length + payments.length > 0)
    .map(supplier => ({ ...supplier, needToPay: needToPay(supplier.bills, supplier.payments) }))
    .sort((a, b) => plainText(a.supplier_name).localeCompare(plainText(b.supplier_name)))
}

/** Those that match the search. Equal amounts stay in the order of their names. */
export function arrange(
  suppliers: readonly ListedSupplier[],
  search: string,
  order: Order,
): ListedSupplier[] {
  const wanted = plainText(search)
  const found = suppliers.filter(({ supplier_name, contact_person, phone, email }) =>
    [supplier_name, contact_person, phone, email].some(text => plainText(text).includes(wanted)),
  )
  return order === 'name' ? found : found.sort((a, b) => b.needToPay - a.needToPay)
}

export const isOwed = (supplier: ListedSupplier) => supplier.needToPay > 0
