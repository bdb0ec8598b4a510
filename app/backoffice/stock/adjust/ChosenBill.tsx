/*
 * Shows a supplier bill's product count and difference in a bar, from which the full details can
 * be opened.
 */
import { useState } from 'react'
import type { SupplierBill } from '../../../data/suppliers/billNumbers'
import { SupplierBillDetails } from '../../bills/SupplierBillDetails'
import { useBillLedger } from '../../bills/useBillLedger'
import { SupplierBillSummaryBar } from '../../productForm/SupplierBillSummaryBar'

/** How far the bill has been entered. */
export function ChosenBill({ bill }: { bill: SupplierBill }) {
  // Undefined until the ledger has data. The bar is left out meanwhile, but the wrapper keeps its
  // minimum height, so what lies below does not jump.
  const summary = useBillLedger(bill).data?.summary
  const [isOpen, setOpen] = useState(false)
  return (
    <div className="grid min-h-12 grid-cols-1">
      {summary && (
        <SupplierBillSummaryBar
          addedItems={summary.productCount}
          balanceAmount={summary.difference}
          onMoreDetails={() => setOpen(true)}
        />
      )}
      {isOpen && <SupplierBillDetails bill={bill} onClose={() => setOpen(false)} />}
    </div>
  )
}
