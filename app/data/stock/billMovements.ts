import { isServerId } from '../../../common/records/ids'
import { getCurrentUserContext } from '../../auth/scope'
import { serverIdOf, stripStoreFields } from '../../storage/database/records'
import { listShopRows } from '../records/shopRows'
import { type SupplierBill, supplierBillRowStableKey } from '../suppliers/billNumbers'
import { movementMatchesSupplierBill } from '../suppliers/billOfMovement'
import { migrateStockMovementsToStore } from './migrateMovements'
import { readMovements, type Shop } from './movementReads'
import { isStockInMovement, type StockMovement } from './stockMovement'

/** The goods that came on a bill. */
export async function getStockInMovementsForBill(
  bill: Partial<SupplierBill> | null | undefined,
): Promise<Partial<StockMovement>[]> {
  if (!bill) return []
  await migrateStockMovementsToStore()
  const movements = await readBillMovements(bill, await getCurrentUserContext())
  return movements.filter(isStockInMovement).map(stripStoreFields)
}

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
export async function buildProductIdsForBillKeys(
  billKeys: readonly string[],
  bills?: readonly Partial<SupplierBill>[],
): Promise<Set<number>> {
  const keys = new Set(billKeys.filter(key => key && key !== '__no_bill__'))
  if (keys.size === 0) return new Set()
  const shop = await getCurrentUserContext()
  const known = bills ?? (await listShopRows<SupplierBill>('supplier_bills'))
  const wanted = known.filter(bill => !bill.deleted_at && keys.has(supplierBillRowStableKey(bill)))
  const movements = await Promise.all(wanted.map(bill => readBillMovements(bill, shop)))
  const ids = movements
    .flat()
    .filter(isStockInMovement)
    .map(movement => movement.product_id)
  return new Set(ids.filter(isServerId).map(Number))
}
