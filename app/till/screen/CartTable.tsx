import './billRows.css'
import { useMemo, useSyncExternalStore } from 'react'
import { useStore } from 'zustand'
import { readNumber } from '../../../common/text/numbers'
import { useGrowingWindow } from '../../ui/lists/useGrowingWindow'
import { stockFor } from '../cart/outOfStock'
import { catalogue } from '../catalogue/catalogue'
import { shownLines } from '../recheck/recheck'
import { CartRow } from './CartRow'
import type { Till } from './tillStore'

/** About as many as are in sight: each scan moves them all, which a weak till feels. */
const FIRST_ROWS = 14
const MORE_ROWS = 40

/** The lines of the bill, the newest first. A row is drawn again only when it changed itself. */
export function CartTable({ till }: { till: Till }) {
  const allLines = useStore(till, state => state.bill.lines)
  const recheck = useStore(till, state => state.bill.recheck)
  const lines = useMemo(() => shownLines(recheck, allLines), [recheck, allLines])
  const editingSale = useStore(till, state => state.bill.editingSale)
  const billId = useStore(till, state => state.bill.billId)
  const selectedLine = useStore(till, state => state.bill.selectedLine)
  const marks = useStore(till, state => state.marks)
  useSyncExternalStore(catalogue.subscribe, catalogue.version)
  // A bill of hundreds of lines costs no more than a short one, as long as nobody scrolls down.
  const selectedAt = lines.findIndex(line => line.cart_item_id === selectedLine)
  const initialCount = selectedAt < FIRST_ROWS / 2 ? FIRST_ROWS : selectedAt + MORE_ROWS
  const list = useGrowingWindow({
    items: lines,
    initialCount,
    step: MORE_ROWS,
    resetKey: billId,
    rootMargin: '100px',
  })
  const hasDiscounts = lines.some(line => line.discount_amount > 0)
  const hasMillions = lines.some(line => line.quantity * line.unit_price >= 1_000_000)
  if (lines.length === 0)
    return <div className="till-empty">Scan or select items to show them in the cart.</div>

  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, also by keys
    <section className="till-rows" aria-label="Lines of the bill" tabIndex={0}>
      <table aria-label="Bill" data-discounts={hasDiscounts} data-millions={hasMillions}>
        <thead>
          <tr>
            <th>#</th>
            <th>Item Name</th>
            <th>Code</th>
            <th>Price</th>
            <th>Qty</th>
            {hasDiscounts && <th>Discount</th>}
            <th>Total</th>
          </tr>
        </thead>
        <tbody>
          {lines.slice(0, list.shown).map(line => {
            const product = catalogue.byId(line.product_id)
            return (
              <CartRow
                key={line.cart_item_id}
                till={till}
                line={line}
                mark={marks[line.cart_item_id]}
                isSelected={line.cart_item_id === selectedLine}
                hasDiscounts={hasDiscounts}
                // During a check a row is a piece of its line, which says nothing about what stays in stock.
                stock={product && recheck?.stage !== 'running' ? stockFor(editingSale, product) : null}
                isSoldBeyondStock={Boolean(product?.allow_sale_out_of_stock)}
                unitCost={line.cost_price || readNumber(product?.average_cost ?? product?.cost_price)}
              />
            )
          })}
          {list.hasMore && <tr ref={list.marker} />}
        </tbody>
      </table>
    </section>
  )
}
