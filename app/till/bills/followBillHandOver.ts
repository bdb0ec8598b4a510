import { takePendingBill } from '../../data/sales/pendingBill'
import { type AppEvents, onAppEvent } from '../../foundation/events'
import { isGateOpen } from '../access/runGate'
import { openLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'

/** Shows the bill that somebody in the back office has asked for, whether the till was loaded then or not. */
export function followBillHandOver(till: Till): () => void {
  let asked: AppEvents['posOpenBill'] | null = null
  function show() {
    if (!asked) return
    const { bill, selection } = asked
    // A bill to look at lies over the gate's dialog. Goods are taken back by somebody, and paid from a drawer.
    if (selection ? !isGateOpen(till) : till.getState().register.isOpen === null) return
    asked = null
    openLayer(till, 'billDetails', { bill, selection })
  }
  // Taken a moment later: a till that is mounted and ended at once must not use it up.
  const atStart = setTimeout(() => {
    asked ??= takePendingBill()
    show()
  })
  const stops = [
    till.subscribe(show),
    onAppEvent('posOpenBill', pending => {
      takePendingBill()
      asked = pending
      show()
    }),
  ]
  return () => {
    clearTimeout(atStart)
    for (const stop of stops) stop()
  }
}
