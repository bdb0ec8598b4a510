import { SaleBillDetailModal as BillDetails } from '../../backoffice/sales/SaleBillDetailModal'
import { checkPosActionAllowed } from '../approvals/approval'
import type { LayerData } from '../screen/layerNames'
import { closeLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'

/** A bill that was paid, opened at the till. */
export function SaleBillDetailModal({ till, data }: { till: Till; data: LayerData['billDetails'] }) {
  return (
    <BillDetails
      bill={data.bill}
      checkPosActionAllowed={action => checkPosActionAllowed(till, action)}
      onClose={() => closeLayer(till, 'billDetails')}
    />
  )
}
