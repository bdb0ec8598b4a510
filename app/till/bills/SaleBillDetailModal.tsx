/*
 * Puts the shared bill dialog into the till and decides what may be done with the bill there.
 * While the till's gate is closed, or when the bill belongs to another branch, the dialog shows it
 * without refund, exchange or recall. Approvals and the printing of tokens are passed in, so that
 * the shared dialog works with this till.
 */
import { useStore } from 'zustand'
import { SaleBillDetailModal as BillDetails } from '../../backoffice/sales/SaleBillDetailModal'
import { Button } from '../../ui/controls/Button'
import { useTask } from '../../ui/form/useTask'
import { isGateOpen } from '../access/runGate'
import { checkPosActionAllowed } from '../approvals/approval'
import type { LayerData } from '../screen/layerNames'
import { closeLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { generateAndPrintExchangeToken } from '../tokens/makeToken'
import { isOfOtherBranch } from './openBills'
import { canRecall, handleRecallToCart } from './recall'

/** A bill that was paid, opened at the till. */
export function SaleBillDetailModal({ till, data }: { till: Till; data: LayerData['billDetails'] }) {
  const { bill, startInSelectMode, selection } = data
  const { isBusy, run } = useTask()
  // Over the gate's dialog it is only looked at.
  const mayChange = useStore(till, () => isGateOpen(till)) && !isOfOtherBranch(till, bill)
  // This is false rather than a button when the bill may not be changed or not be recalled, and
  // React draws nothing for it.
  const recall = mayChange && canRecall(bill) && (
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
      showRefundExchange={mayChange}
      atTill={{
        // Binds the till, as the dialog itself knows only the action it wants approved.
        checkPosActionAllowed: action => checkPosActionAllowed(till, action),
        makeToken: generateAndPrintExchangeToken,
      }}
      onClose={() => closeLayer(till, 'billDetails')}
    />
  )
}
