/*
 * Puts together a supplier bill, its supplier, the stock entered on it and the resulting figures.
 * The bill is found first, since its fields lead to the supplier and the movements; these in turn
 * name the products needed for the items.
 */
import { getCurrentUserContext } from '../../auth/scope'
import { getAllByIndex } from '../../storage/reads/queries'
import { readProductsByIds } from '../products/productLookups'
import type { Identified } from '../records/links'
import type { RecordOf } from '../records/listRecords'
import { findShopRow } from '../records/shopRows'
import { readBillMovements } from '../stock/billMovements'
import { migrateStockMovementsToStore } from '../stock/migrateMovements'
import { newestFirst } from '../stock/saleMovements'
import {
  type SupplierBillLedgerItem,
  type SupplierBillSummary,
  summariseBill,
  toLedgerItem,
} from './billSummary'

export interface SupplierBillLedger {
  /** As it is stored now. */
  bill: RecordOf<'supplier_bills'>
  /**
   * Null when no supplier is found for the bill.
   */
  supplier: RecordOf<'suppliers'> | null
  /** Newest first. */
  items: SupplierBillLedgerItem[]
  /**
   * Worked out from the same items as are returned here, so figures and rows agree.
   */
  summary: SupplierBillSummary
}

/** What `loadSupplierBillLedger` reads. */
export const BILL_LEDGER_KINDS = ['supplier_bills', 'suppliers', 'stock_movements', 'products'] as const

/** A bill with the stock entered on it; null when it is gone. Every screen takes a bill's figures from here. */
export async function loadSupplierBillLedger(ref: Identified): Promise<SupplierBillLedger | null> {
  await migrateStockMovementsToStore()
  const shop = await getCurrentUserContext()
  const bill = await findShopRow('supplier_bills', ref, shop, { getAllByIndex })
  if (!bill) return null
  const supplierIds = { id: bill.supplier_id, local_id: bill.supplier_local_id }
  const [supplier, movements] = await Promise.all([
    findShopRow('suppliers', supplierIds, shop, { getAllByIndex }),
    readBillMovements(bill, shop),
  ])
  // Each product is read once, however many movements name it.
  const productIds = [...new Set(movements.map(movement => movement.product_id))]
  const products = await readProductsByIds(productIds)
  // The product is found by position, so `readProductsByIds` must answer in the order of the ids
  // it was given, with a gap for one that is not found.
  const items = newestFirst(movements).map(movement =>
    toLedgerItem(movement, products[productIds.indexOf(movement.product_id)]),
  )
  return { bill, supplier, items, summary: summariseBill(bill.bill_amount, items) }
}
