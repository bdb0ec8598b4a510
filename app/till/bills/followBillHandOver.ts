import { takePendingBill } from '../../data/sales/pendingBill'
import { onAppEvent } from '../../foundation/events'
import { openLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'

/** Shows the bill that somebody in the back office has asked for, whether the till was loaded then or not. */
export function followBillHandOver(till: Till): () => void {
  // Taken a moment later: a till that is mounted and ended at once must not use it up.
  const atStart = setTimeout(() => {
    const bill = takePendingBill()
    if (bill) openLayer(till, 'billDetails', { bill })
  })
  const stop = onAppEvent('posOpenBill', ({ bill }) => {
    takePendingBill()
    openLayer(till, 'billDetails', { bill })
  })
  return () => {
    clearTimeout(atStart)
    stop()
  }
}
