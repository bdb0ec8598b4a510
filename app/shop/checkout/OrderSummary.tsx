/*
 * Shows what an order will cost: its lines, then the subtotal, the charges and the grand total.
 * The figures come ready from the checkout object; only the piece count and the amount still
 * lacking for free delivery are worked out here.
 */
import { sumOf } from '../../../common/money'
import { lineAmount } from '../../../common/shop/orders'
import { counted } from '../../../common/text/counted'
import { classes } from '../../ui/classes'
import { OrderedLine } from '../parts/OrderedLine'
import { PANEL } from '../parts/SubPage'
import { Sum } from '../parts/Sum'
import { useShop } from '../state/shop'
import type { Checkout } from './useCheckout'

export function OrderSummary({ checkout: { lines, totals } }: { checkout: Checkout }) {
  const { shop, money } = useShop()
  const { subtotal, packingCharge, deliveryCharge, delivery, grandTotal } = totals
  // With free delivery above 5000 and a subtotal of 4200 this is 800, and the hint below asks for
  // 800 more. At 5000 it is 0 and beyond that negative, and the hint is gone.
  const missing = shop.free_delivery_above - subtotal
  // The heading counts pieces, not lines: quantities 2 and 3 give 5. A packing charge of 0 hides
  // its row, whereas a delivery charge of 0 keeps the row and reads FREE.
  return (
    <section className={classes(PANEL, 'grid grid-cols-1 gap-3')}>
      <h2 className="text-lg font-semibold">
        Order Summary (
        {counted(
          sumOf(lines, line => line.qty),
          'item',
        )}
        )
      </h2>
      <ul className="grid gap-3 border-b border-line pb-3">
        {lines.map(line => (
          <OrderedLine
            key={line.id}
            photo={line.image}
            name={line.name}
            note={`${line.item_code ? `#${line.item_code} · ` : ''}Qty: ${line.qty}`}
            amount={money(lineAmount(line))}
          />
        ))}
      </ul>
      <Sum label="Subtotal">{money(subtotal)}</Sum>
      {packingCharge > 0 && <Sum label="Packing">{money(packingCharge)}</Sum>}
      {shop.delivery_options.length > 0 && (
        <Sum label={`Delivery (${delivery?.name ?? '—'})`}>
          {deliveryCharge ? money(deliveryCharge) : 'FREE'}
        </Sum>
      )}
      {missing > 0 && (
        <p className="rounded-control bg-accent-light px-3 py-2 text-sm">
          Add {money(missing)} more for free delivery
        </p>
      )}
      <Sum label="Total" isTotal>
        {money(grandTotal)}
      </Sum>
    </section>
  )
}
