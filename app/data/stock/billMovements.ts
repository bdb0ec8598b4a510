import { getCurrentUserContext } from '../../auth/scope'
import { serverIdOf } from '../../storage/database/records'
import { listRecords } from '../records/listRecords'
import type { Shop } from '../records/storedRows'
import { type SupplierBill, supplierBillRowStableKey } from '../suppliers/billNumbers'
import { movementMatchesSupplierBill } from '../suppliers/billOfMovement'
import { readMovements } from './movementReads'
import { isStockInMovement, type StockMovement } from './stockMovement'

/** What came on a bill, and what of it was taken out again. */
export async function readBillMovements(bill: Partial<SupplierBill>, shop: Shop): Promise<StockMovement[]> {
  const lists = await Promise.all([
    readMovements('bill_id', [serverIdOf(bill) || null], shop),
    readMovements('supplier_bill_local_id', [bill.local_id], shop),
  ])
  const movements = new Map(lists.flat().map(row => [row.pk, row]))
  return [...movements.values()].filter(row => movementMatchesSupplierBill(row, bill))
}

/** The products that came on any of the bills, which are named by their stable keys. */
export async function buildProductIdsForBillKeys(billKeys: readonly string[]): Promise<Set<string>> {
  const keys = new Set(billKeys.filter(Boolean))
  if (keys.size === 0) return new Set()
  const shop = await getCurrentUserContext()
  // A bill may have been chosen before the server numbered it.
  const wanted = (await listRecords('supplier_bills')).filter(
    bill => keys.has(supplierBillRowStableKey(bill)) || keys.has(bill.local_id ?? ''),
  )
  const movements = await Promise.all(wanted.map(bill => readBillMovements(bill, shop)))
  const stockIns = movements.flat().filter(isStockInMovement)
  return new Set(stockIns.map(movement => String(movement.product_id)))
}
