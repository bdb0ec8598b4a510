import { takePendingBill } from '../../data/sales/pendingBill'
import { type AppEvents, onAppEvent } from '../../foundation/events'
import { openLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'

/** Shows the bill that somebody in the back office has asked for, whether the till was loaded then or not. */
export function followBillHandOver(till: Till): () => void {
  const open = ({ bill, selection }: AppEvents['posOpenBill']) =>
    openLayer(till, 'billDetails', { bill, selection })
  // Taken a moment later: a till that is mounted and ended at once must not use it up.
  const atStart = setTimeout(() => {
    const pending = takePendingBill()
    if (pending?.bill) open(pending)
  })
  const stop = onAppEvent('posOpenBill', pending => {
    takePendingBill()
    open(pending)
  })
  return () => {
    clearTimeout(atStart)
    stop()
  }
}
