/*
 * Shows the lines of a completed bill that still need checking, and lets the cashier check them by
 * tap or keyboard. The running recheck, the bill's lines, the focus and the last notice all live
 * in the till's store; the panel subscribes to them and writes back through the functions of
 * checking.ts. A checked item comes back as a notice in the footer, which the panel clears after a
 * while. Rows keep no state of their own.
 */
import './recheck.css'
import { memo, useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { formatAmount, formatQuantity } from '../../../common/money'
import { Button } from '../../ui/controls/Button'
import type { CartLine } from '../cart/line'
import { clearSearch } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { cancelRecheck, changeRecheckView, checkItem, editCheckedBill, runningRecheck } from './checking'
import { uncheckedLines, uncheckedPart } from './recheck'
import { focusedLine } from './recheckKeys'

const NOTICE_MS = 2000

/** What is still to be checked. It has the place of the keys: the bill is neither changed nor paid meanwhile. */
export function BillRecheckPanel({ till }: { till: Till }) {
  const recheck = useStore(till, runningRecheck)
  const lines = useStore(till, state => state.bill.lines)
  // One of the bill's own line objects: the rows find the focused one by identity, so a copy would
  // highlight nothing.
  const focused = useStore(till, focusedLine)
  const notice = useStore(till, state => state.recheckView.notice)
  // A new notice clears the timer of the one before. If a second item is checked after 1500 ms,
  // its notice still stays for the full 2000 ms.
  useEffect(() => {
    if (!notice) return
    // The arguments after the delay are passed on to changeRecheckView when the time is up.
    const timer = setTimeout(changeRecheckView, NOTICE_MS, till, { notice: null })
    return () => clearTimeout(timer)
  }, [till, notice])
  // Must stay below the hooks, which React needs in the same order on each render, with or without
  // a recheck.
  if (!recheck) return null

  return (
    <section className="till-recheck" aria-label="Recheck completed bill">
      <header>
        <h2>Recheck completed bill</h2>
        <p>Scan or tap an item to check it. Use ↑ ↓ to select, Enter to check, and ← → to switch sides.</p>
      </header>
      <div className="till-rows">
        <table aria-label="Items to check">
          <thead>
            <tr>
              <th>Item Name</th>
              <th>Code</th>
              <th>Price</th>
              <th>Qty</th>
              <th>Total</th>
            </tr>
          </thead>
          <tbody>
            {uncheckedLines(recheck, lines).map(line => (
              <Row
                key={line.cart_item_id}
                till={till}
                part={uncheckedPart(recheck, line)}
                isFocused={line === focused}
              />
            ))}
          </tbody>
        </table>
      </div>
      <footer>
        <p role="status" data-checked={notice !== null}>
          {notice
            ? `${notice.name} ${formatQuantity(notice.units)} checked`
            : 'Check all items to continue to payment.'}
        </p>
        <Button variant="quiet" size="lg" onClick={() => editCheckedBill(till)}>
          Edit bill with keypad
        </Button>
        <Button variant="quiet" size="lg" onClick={() => cancelRecheck(till)}>
          Cancel checking
        </Button>
      </footer>
    </section>
  )
}

/**
 * `memo` compares the props by identity, so a row is spared a render when it gets the same `part`
 * object again. `part` is what is left to check of a line and shares its cart_item_id, by which
 * the handlers find the line.
 */
const Row = memo(function Row({ till, part, isFocused }: { till: Till; part: CartLine; isFocused: boolean }) {
  const row = useRef<HTMLTableRowElement>(null)
  useEffect(() => {
    // With "nearest" a row that is already in view does not move; one outside is brought just to
    // the edge.
    if (isFocused) row.current?.scrollIntoView({ block: 'nearest' })
  }, [isFocused])
  // Shown when there is more than one: [2, 3] reads 2+3 above the quantity. The quantity itself
  // appears without its sign, while the line total keeps its own.
  const parts = part.quantity_parts ?? []
  function takeFocus() {
    // The position counts within the whole bill, not within this table, which leaves out checked
    // lines. Reading it at the moment of focus saves each row a subscription to the lines.
    const position = till.getState().bill.lines.findIndex(line => line.cart_item_id === part.cart_item_id)
    // Names the side as well, so that focus coming from the bill's side moves over to this one.
    changeRecheckView(till, { side: 'recheck', position })
  }
  // The click handler is on the row, so a tap on any cell counts, and a click on the inner button
  // bubbles up to it. Pressed by keyboard, the button gives a `detail` of 0 and a single tap gives
  // 1, so both pass; the second tap of a double one gives 2 and is dropped.
  return (
    <tr
      ref={row}
      className="till-row"
      aria-selected={isFocused}
      onClick={({ detail }) => {
        // The next row has moved under the finger: the second half of a double tap would check it unseen.
        if (detail > 1) return
        clearSearch(till)
        checkItem(till, part.cart_item_id)
      }}
    >
      <td>
        <button type="button" onFocus={takeFocus}>
          <span className="till-row__name">{part.product_name || 'Item'}</span>
          {part.variant_name && <small>{part.variant_name}</small>}
        </button>
      </td>
      <td className="till-row__code">{part.item_code}</td>
      <td>{formatAmount(part.unit_price)}</td>
      <td>
        {parts.length > 1 && <small>{parts.map(formatQuantity).join('+')}</small>}
        <strong className="till-row__quantity">{formatQuantity(Math.abs(part.quantity))}</strong>
      </td>
      <td>
        <strong>{formatAmount(part.line_total)}</strong>
      </td>
    </tr>
  )
})
