/*
 * Saves an edited bill and, when a supplier is handed in, moves the goods received on it to him,
 * one line after another. The bill is written before its ledger is loaded, so a failure among the
 * lines leaves the bill already changed.
 */
import { Refusal } from '../../../common/refusal'
import { isLinked, linkTo } from '../records/links'
import type { RecordOf } from '../records/listRecords'
import { entityRefId } from '../records/shopRows'
import { updateStockMovementSupplierAndBill } from '../stock/editMovement'
import { loadSupplierBillLedger } from './billLedger'
import { type BillFields, updateLocalSupplierBill } from './bills'

/**
 * Changes what is given. With another `supplier` the goods that came on the bill become his too; when that fails
 * halfway, saving again moves the rest.
 */
export async function editSupplierBill(
  bill: RecordOf<'supplier_bills'>,
  changes: BillFields,
  supplier?: RecordOf<'suppliers'>,
): Promise<void> {
  // The link is spread last and so wins over any supplier named in the changes.
  await updateLocalSupplierBill(bill, { ...changes, ...(supplier && linkTo('supplier_id', supplier)) })
  if (!supplier) return
  const { items = [] } = (await loadSupplierBillLedger(bill)) ?? {}
  // Skipping lines that are already his lets a repeated save take up the rest.
  const left = items.filter(item => !item.is_removed && !isLinked(item.movement, 'supplier_id', supplier))
  const link = { supplier_id: entityRefId(supplier), bill_id: entityRefId(bill) }
  for (const [done, { movement, productId }] of left.entries()) {
    try {
      await updateStockMovementSupplierAndBill(entityRefId(movement), link, productId, {
        quietActivity: true,
      })
    } catch (cause) {
      console.error('Failed to update linked stock for bill:', cause)
      // The failed line counts as left: of 5 lines, a failure at index 2 leaves 3.
      const lines = `${left.length - done} stock line(s) still have the former supplier`
      throw new Refusal(`${lines}. Save again to move them.`, { cause })
    }
  }
}
