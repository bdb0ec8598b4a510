import { isServerId } from '../../../../common/records/ids'
import { SupplierBillSummaryBar } from '../SupplierBillSummaryBar'
import { useProductForm } from '../state/store'

/** What is left of the chosen bill stays in sight while its goods are entered. */
export function BillSummary() {
  const { supplierBillNumericId: key } = useProductForm('supplierBillNumericId')
  if (!key) return null
  const bill = isServerId(key) ? { id: Number(key) } : { local_id: key }
  return (
    <div className="pae-bill empty:hidden">
      <SupplierBillSummaryBar key={key} bill={bill} />
    </div>
  )
}
