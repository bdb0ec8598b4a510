import { useState } from 'react'
import { isServerId } from '../../../../common/records/ids'
import { SupplierBillDetails } from '../../bills/SupplierBillDetails'
import { useBillLedger } from '../../bills/useBillLedger'
import { SupplierBillSummaryBar } from '../SupplierBillSummaryBar'
import { useProductForm } from '../state/store'

/** What is left of the chosen bill; it follows every product that is saved. */
export function BillSummary() {
  const { supplierBillNumericId: key } = useProductForm('supplierBillNumericId')
  const { data: ledger } = useBillLedger(
    key ? (isServerId(key) ? { id: Number(key) } : { local_id: key }) : null,
  )
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      {ledger && (
        <div className="pae-bill">
          <SupplierBillSummaryBar
            addedItems={ledger.summary.productCount}
            balanceAmount={ledger.summary.difference}
            onMoreDetails={() => setOpen(true)}
          />
        </div>
      )}
      {isOpen && ledger && <SupplierBillDetails bill={ledger.bill} onClose={() => setOpen(false)} />}
    </>
  )
}
