import { onAppEvent } from '../../foundation/events'
import { getGeneralSettings } from '../../foundation/generalSettings'
import { findLine } from '../cart/bill'
import { hideScanFault, playAddBeep, showScanFault, showTillToast } from '../screen/feedback'
import { clearSearch, closeLayer, openLayer } from '../screen/openLayers'
import { changeBill, type Till, type TillState } from '../screen/tillStore'
import {
  checkedLinesForRecheck,
  checkLine,
  goodsOf,
  hasSeveralParts,
  NEW_RECHECK,
  type Recheck,
  settleRecheck,
  uncheckedLines,
} from './recheck'

export const runningRecheck = ({ bill }: TillState) =>
  bill.recheck?.stage === 'running' ? bill.recheck : null

/** Why the bill cannot be paid yet; null when it can. `required`: the shop asks for a check that has not begun. */
export function recheckHold({ bill, checksEveryBill }: TillState) {
  if (bill.lines.length === 0 || bill.recheck?.stage === 'done') return null
  return bill.recheck?.stage ?? (checksEveryBill ? 'required' : null)
}

const setRecheck = (till: Till, recheck: Recheck | null) => changeBill(till, bill => ({ ...bill, recheck }))

/** Keeps the check in step with the shop's setting and with the bill, until the returned function is called. */
export function followRecheck(till: Till): () => void {
  const readSetting = () => till.setState({ checksEveryBill: getGeneralSettings().recheckCompletedBill })
  readSetting()
  const stops = [
    onAppEvent('generalSettingsChanged', readSetting),
    till.subscribe((state, former) => {
      // An earlier listener may have changed it again.
      const { recheck, lines } = till.getState().bill
      if (!recheck || state.bill === former.bill) return
      const settled = settleRecheck(recheck, lines)
      if (settled === recheck) return
      setRecheck(till, settled)
      if (settled) showTillToast('Recheck complete. Choose payment when ready.')
    }),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}

export function startRecheck(till: Till): void {
  const { lines, recheck } = till.getState().bill
  if (lines.length === 0 || (recheck && recheck.stage !== 'done')) return
  // No line is in sight yet, so none is meant by the next "-".
  till.setState(({ bill }) => ({
    bill: { ...bill, recheck: NEW_RECHECK, selectedLine: null },
    recheckView: { side: 'recheck', position: 0, notice: null },
    isAddingStock: false,
  }))
  clearSearch(till)
}

export function cancelRecheck(till: Till): void {
  const { lines } = till.getState().bill
  if (lines.length === 0) return
  setRecheck(till, { stage: 'done', checked: {}, order: lines.map(goodsOf) })
  showTillToast('Checking cancelled for this bill.')
}

/** Brings the keypad back, so that the bill can be changed. */
export function editCheckedBill(till: Till): void {
  const running = runningRecheck(till.getState())
  if (!running) return
  changeBill(till, bill => ({
    ...bill,
    recheck: { ...running, stage: 'parked' },
    selectedLine: checkedLinesForRecheck(running, bill.lines)[0]?.cart_item_id ?? null,
  }))
}

export function resumeRecheck(till: Till): void {
  const { recheck } = till.getState().bill
  if (recheck?.stage === 'parked') setRecheck(till, { ...recheck, stage: 'running' })
}

/** True when the bill has to be checked first. The check then begins, and the cashier is told. */
export function isHeldForRecheck(till: Till): boolean {
  if (!recheckHold(till.getState())) return false
  startRecheck(till)
  closeLayer(till, 'payment')
  closeLayer(till, 'saleComplete')
  showTillToast('Check the items before choosing payment.')
  return true
}

export function changeRecheckView(till: Till, change: Partial<TillState['recheckView']>): void {
  till.setState(({ recheckView }) => ({ recheckView: { ...recheckView, ...change } }))
}

/** False when nothing was checked. Of a line that has several parts the cashier is asked how much he has seen. */
export function checkItem(till: Till, lineKey: string, quantity?: number): boolean {
  const { bill } = till.getState()
  const running = runningRecheck(till.getState())
  const line = findLine(bill, lineKey)
  if (!running || !line) return false
  closeLayer(till, 'allItems')
  if (quantity === undefined && hasSeveralParts(line)) {
    changeRecheckView(till, { notice: null })
    openLayer(till, 'recheckQuantity', { lineKey })
    return false
  }
  const { recheck, units } = checkLine(running, bill.lines, line, quantity)
  if (units === 0) return false
  hideScanFault()
  playAddBeep()
  closeLayer(till, 'recheckQuantity')
  changeRecheckView(till, { notice: units > 1 ? { name: line.product_name || 'Item', units } : null })
  changeBill(till, latest => ({ ...latest, recheck, selectedLine: lineKey }))
  return true
}

/** True while a check runs: the product is then looked for on the bill, and never added to it. */
export function checkProduct(till: Till, ids: readonly string[]): boolean {
  const state = till.getState()
  const running = runningRecheck(state)
  if (!running) return false
  if (state.layers.some(({ name }) => name === 'recheckQuantity')) return true
  const line = uncheckedLines(running, state.bill.lines).find(one => ids.includes(one.product_id ?? ''))
  if (line) checkItem(till, line.cart_item_id)
  else tellRecheckMiss(till)
  return true
}

export function tellRecheckMiss(till: Till): void {
  changeRecheckView(till, { notice: null })
  showScanFault('Item not found in the recheck list', 4000)
}
