import type { CartLine } from '../cart/line'
import { selectLine } from '../cart/operations'
import type { Till, TillState } from '../screen/tillStore'
import { changeRecheckView, checkItem, runningRecheck } from './checking'
import { checkedLinesForRecheck, uncheckedLines } from './recheck'

/** The row that Enter checks: the first unchecked one from where the cashier was, or else the last. */
export function focusedLine(state: TillState): CartLine | undefined {
  const running = runningRecheck(state)
  if (!running || state.recheckView.side !== 'recheck') return undefined
  const { lines } = state.bill
  return (
    uncheckedLines(running, lines.slice(state.recheckView.position))[0] ??
    uncheckedLines(running, lines).at(-1)
  )
}

/** Enter with nothing typed. False when no check runs. */
export function checkFocusedLine(till: Till): boolean {
  const line = focusedLine(till.getState())
  if (line) checkItem(till, line.cart_item_id)
  return runningRecheck(till.getState()) !== null || line !== undefined
}

/** Left and right choose between the checked and the unchecked lines, up and down go through them. */
export function moveInRecheck(till: Till, key: string): void {
  const state = till.getState()
  const { lines, selectedLine, recheck } = state.bill
  if (!recheck) return
  // A row that the Tab key led to would take the next Enter for itself.
  const { activeElement } = document
  if (activeElement instanceof HTMLElement && activeElement.closest('.till-recheck')) activeElement.blur()

  const checked = checkedLinesForRecheck(recheck, lines).map(line => line.cart_item_id)
  const step = <Item>(list: readonly Item[], at: number) =>
    list[at < 0 ? 0 : Math.max(0, Math.min(list.length - 1, at + (key === 'ArrowDown' ? 1 : -1)))]
  const selectedAt = checked.indexOf(selectedLine ?? '')
  const focused = focusedLine(state)

  if (key === 'ArrowRight') changeRecheckView(till, { side: 'recheck' })
  else if (key === 'ArrowLeft') {
    if (checked.length === 0) return
    selectLine(till, checked[Math.max(0, selectedAt)] ?? null)
    changeRecheckView(till, { side: 'cart' })
  } else if (focused) {
    const unchecked = uncheckedLines(recheck, lines)
    const next = step(unchecked, unchecked.indexOf(focused)) ?? focused
    changeRecheckView(till, { position: lines.indexOf(next) })
  } else selectLine(till, step(checked, selectedAt) ?? null)
}
