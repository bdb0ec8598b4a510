/*
 * Draws the running bill: a table of lines, a toast for the latest news and the totals with a
 * greeting. It keeps no state of its own. The cart comes from the parent together with `added` and
 * `deals`, which name lines by their identity; the panel matches these against each line to choose
 * its flash. Discounts decide what is shown: without any, the column and the discount sum are left
 * out.
 */
import { memo, useEffect, useRef } from 'react'
import type { DisplayCart, DisplayCartLine } from '../../../common/display/cart'
import { formatQuantity, formatRupeesCompact as money } from '../../../common/money'
import { Drawing } from '../celebration/Drawing'
import {
  customerDisplayRowKeys,
  type DealToast,
  displayLineIdentity,
  kickerOf,
  WHOLE_BILL,
} from '../stream/cartNews'
import type { ShowState } from '../stream/createShow'
import { Sum } from './Sum'

/**
 * The place in this list sets position and delay: the first starts at 8% without delay, the sixth
 * at 83% after 0.35 seconds. The same shape comes up several times, so the place serves as the
 * key.
 */
const GREETING_BURST = ['heart', 'blossom', 'heart', 'rose', 'heart', 'daisy'] as const

const fullName = ({ name, variant_name }: DisplayCartLine) =>
  variant_name ? `${name} - ${variant_name}` : name

type CartPanelProps = Pick<ShowState, 'added' | 'deals' | 'toast'> & { cart: DisplayCart; isLight: boolean }

export function CartPanel({ cart, added, deals, toast, isLight }: CartPanelProps) {
  const keys = customerDisplayRowKeys(cart.items)
  // One discounted line brings the column for the whole table; the other rows show a dash in it.
  // Head and rows must use the same flag, or the cells would shift.
  const hasDiscounts = cart.items.some(line => line.discount_amount > 0)
  // The till puts what was just scanned on top, and a customer may have scrolled away from there.
  const rows = useRef<HTMLElement>(null)
  useEffect(() => {
    // The effect runs for each new cart object, even where its lines are the same.
    if (cart) rows.current?.scrollTo(0, 0)
  }, [cart])

  return (
    <>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a long bill is scrolled by keys, too */}
      <section ref={rows} className="display-rows" aria-label="Items" tabIndex={0}>
        <table>
          <thead>
            <tr>
              <th data-column="position">#</th>
              <th data-column="name">Item Name</th>
              <th data-column="code">Code</th>
              <th data-column="price">Price</th>
              <th>Qty</th>
              {hasDiscounts && <th data-column="discount">Discount</th>}
              <th>Total</th>
            </tr>
          </thead>
          <tbody>
            {cart.items.map((line, index) => {
              const identity = displayLineIdentity(line)
              // A deal on the whole bill lights up just the lines that carry a discount. A line
              // that is both new and a deal flashes as a deal.
              const isDeal =
                deals.includes(identity) || (deals.includes(WHOLE_BILL) && line.discount_amount > 0)
              return (
                <DisplayCartRow
                  key={keys[index]}
                  {...line}
                  position={index + 1}
                  hasDiscounts={hasDiscounts}
                  flash={isDeal ? 'deal' : added.includes(identity) ? 'added' : undefined}
                />
              )
            })}
          </tbody>
        </table>
      </section>
      <div className="display-foot">
        {toast && <Toast key={toast.number} toast={toast} />}
        <DisplayTotalsCard cart={cart} isLight={isLight} />
      </div>
    </>
  )
}

type RowProps = DisplayCartLine & { position: number; hasDiscounts: boolean; flash?: 'added' | 'deal' }

/**
 * The line is spread into single props, so `memo` compares its fields and not the object, which
 * may be new with each cart. An item put on top raises `position` for the rows below, and those
 * are drawn again.
 */
const DisplayCartRow = memo(function DisplayCartRow({ position, hasDiscounts, flash, ...line }: RowProps) {
  return (
    <tr data-flash={flash}>
      <td data-column="position">{position}</td>
      <td data-column="name">
        <span className="line-clamp-2">{fullName(line)}</span>
      </td>
      <td data-column="code">{line.item_code || 'N/A'}</td>
      <td data-column="price">{money(line.unit_price)}</td>
      <td>{formatQuantity(line.quantity)}</td>
      {hasDiscounts && (
        <td data-column="discount">{line.discount_amount > 0 ? money(line.discount_amount) : '-'}</td>
      )}
      <td className="font-semibold">{money(line.line_total)}</td>
    </tr>
  )
})

/**
 * Without a `line` the news is about the whole bill: no picture and no price, and "This bill" as
 * its name. The parent keys it by `number`, so each new toast is a fresh element. A picture that
 * fails to load takes itself out of the page.
 */
function Toast({ toast }: { toast: DealToast }) {
  const { line, saved } = toast
  return (
    <div role="status" className="display-toast" data-deal={saved > 0}>
      {line?.image && <img src={line.image} alt="" onError={event => event.currentTarget.remove()} />}
      <div className="min-w-0">
        <small>{kickerOf(toast)}</small>
        <p className="truncate font-semibold">{line ? fullName(line) : 'This bill'}</p>
        {line && money(line.unit_price)} {saved > 0 && <b className="text-good">−{money(saved)}</b>}
      </div>
    </div>
  )
}

/**
 * The subtotal appears only when a discount or a tax stands between it and the total. A plain bill
 * of 100 shows just Total; with a discount of 10 and no tax it shows Subtotal, Discount and Total.
 * The greeting is keyed by the name, so another customer gets a new element, whose drawings start
 * over, while further items for the same one leave it alone. On a light display the drawings are
 * left out.
 */
function DisplayTotalsCard({ cart, isLight }: { cart: DisplayCart; isLight: boolean }) {
  const { customer_name, subtotal, totalDiscount, taxAmount, total } = cart
  return (
    <section className="display-totals" aria-label="Totals" data-deal={totalDiscount > 0}>
      {customer_name && (
        <div key={customer_name} className="display-hello">
          {!isLight &&
            GREETING_BURST.map((shape, place) => (
              <Drawing
                key={place}
                shape={shape}
                style={{ left: `${8 + 15 * place}%`, animationDelay: `${0.07 * place}s` }}
              />
            ))}
          <p className="truncate">
            Hello, <b>{customer_name}</b>
          </p>
        </div>
      )}
      <dl className="display-sums">
        {(totalDiscount > 0 || taxAmount > 0) && <Sum label="Subtotal" amount={subtotal} />}
        {totalDiscount > 0 && <Sum label="Discount" amount={totalDiscount} kind="deal" />}
        {taxAmount > 0 && <Sum label="Tax" amount={taxAmount} />}
        <Sum label="Total" amount={total} kind="main" />
      </dl>
    </section>
  )
}
