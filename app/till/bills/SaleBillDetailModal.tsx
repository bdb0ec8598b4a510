import { SaleBillDetailModal as BillDetails } from '../../backoffice/sales/SaleBillDetailModal'
import { Button } from '../../ui/controls/Button'
import { useTask } from '../../ui/form/useTask'
import { checkPosActionAllowed } from '../approvals/approval'
import type { LayerData } from '../screen/layerNames'
import { closeLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { generateAndPrintExchangeToken } from '../tokens/makeToken'
import { canRecall, handleRecallToCart } from './recall'

/** A bill that was paid, opened at the till. */
export function SaleBillDetailModal({ till, data }: { till: Till; data: LayerData['billDetails'] }) {
  const { bill, startInSelectMode, selection } = data
  const { isBusy, run } = useTask()
  const recall = canRecall(bill) && (
    <Button
      variant="quiet"
      size="lg"
      title="Recall items to cart"
      disabled={isBusy}
      onClick={() => run(() => handleRecallToCart(till, bill))}
    >
      Recall
    </Button>
  )
  return (
    <BillDetails
      bill={bill}
      startInSelectMode={startInSelectMode}
      selection={selection}
      extraActions={recall}
      checkPosActionAllowed={action => checkPosActionAllowed(till, action)}
      onExchange={generateAndPrintExchangeToken}
      onClose={() => closeLayer(till, 'billDetails')}
    />
  )
}
