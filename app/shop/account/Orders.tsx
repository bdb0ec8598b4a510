/*
 * Shows a customer's past orders, first as a list and then one order in full. useAccountAnswer
 * asks the account for either and holds the outcome as an answer, a fault or, before both,
 * nothing. OrderList hands the pressed summary to its parent through onOpen, and the parent passes
 * it on to OrderDetail. That summary already fills the title and the head, so just the part below
 * them waits for the second request.
 */
import { useEffect, useState } from 'react'
import type { ShopOrderDetail, ShopOrderSummary } from '../../../common/shop/orders'
import { counted } from '../../../common/text/counted'
import { formatApiDateTime } from '../../../common/time/dateDisplay'
import { classes } from '../../ui/classes'
import { Icon } from '../../ui/controls/Icon'
import { box, forward, pin } from '../../ui/controls/icons'
import { State } from '../../ui/controls/State'
import { Message } from '../../ui/form/Message'
import { Notice } from '../parts/Notice'
import { OrderedLine } from '../parts/OrderedLine'
import { PANEL, SubPage } from '../parts/SubPage'
import { Sum } from '../parts/Sum'
import { useShop } from '../state/shop'
import { askAccount } from '../state/shopper'

/**
 * Maps an order's status to the tone of its badge. The const assertion keeps the tones as literal
 * types rather than plain strings.
 */
const TONES = { pending: 'warn', confirmed: 'good', completed: 'info', cancelled: 'bad' } as const

/** Asked once, when it comes on screen. */
function useAccountAnswer<Answer>(path: string, order_id?: number) {
  // An empty object means that the request is still under way. Each outcome replaces the whole
  // object, so an answer and a fault are never set together.
  const [result, setResult] = useState<{ answer?: Answer; fault?: string }>({})
  useEffect(() => {
    // The second handler turns a rejection into text for the screen. Both dependencies are plain
    // values, so a render with the same path and order_id does not ask again.
    askAccount<Answer>(path, { order_id }).then(
      answer => setResult({ answer }),
      (error: Error) => setResult({ fault: error.message }),
    )
  }, [path, order_id])
  return result
}

export function OrderList({ onOpen }: { onOpen: (order: ShopOrderSummary) => void }) {
  const { money } = useShop()
  const { answer: orders, fault } = useAccountAnswer<ShopOrderSummary[]>('orders')
  // "No orders yet" would be untrue, and make a shopper order again.
  if (fault) return <Message isFault>{fault}</Message>
  // Undefined means not answered yet. An empty array is truthy, so it passes this line and reaches
  // the check for no orders.
  if (!orders) return <p className="py-16 text-center text-muted">Loading orders…</p>
  if (orders.length === 0)
    return <Notice icon={box} title="No orders yet" text="Your order history will appear here" />
  return orders.map(order => (
    <button
      key={order.id}
      type="button"
      className={classes(PANEL, 'flex items-center gap-3 text-left')}
      onClick={() => onOpen(order)}
    >
      <OrderHead order={order} />
      <span className="grid shrink-0 gap-1 text-right">
        <strong className="font-semibold tabular-nums">{money(order.total)}</strong>
        <span className="text-sm text-muted">{counted(order.item_count, 'item')}</span>
      </span>
      <Icon of={forward} className="text-muted" />
    </button>
  ))
}

/**
 * Built from spans because OrderList places it inside a button, where block elements are not
 * valid. The time is given in the shop's time zone, so it reads the same on whatever device the
 * shopper uses.
 */
function OrderHead({ order }: { order: ShopOrderSummary }) {
  const { shop } = useShop()
  return (
    <span className="grid flex-1 gap-1">
      <span className="flex items-center gap-2">
        <strong className="font-semibold text-accent-ink">#{order.order_number}</strong>
        <State tone={TONES[order.status]}>{order.status}</State>
      </span>
      <span className="text-sm text-muted">
        {formatApiDateTime(order.created_at, { timeZone: shop.timezone })}
      </span>
    </span>
  )
}

/**
 * The total at the foot comes from the summary, like the head, while the lines and the delivery
 * address come from the detail. A fault ends the loading text, and the way back stays available
 * throughout.
 */
export function OrderDetail({ order, onBack }: { order: ShopOrderSummary; onBack: () => void }) {
  const { money } = useShop()
  const { answer: detail, fault } = useAccountAnswer<ShopOrderDetail>('order-detail', order.id)
  return (
    <SubPage backLabel="Back" onBack={onBack} title={`Order #${order.order_number}`}>
      <section className={classes(PANEL, 'mx-auto grid w-full max-w-160 grid-cols-1 gap-3')}>
        <OrderHead order={order} />
        <Message isFault>{fault}</Message>
        {!detail && !fault && <p className="py-8 text-center text-muted">Loading…</p>}
        {detail && (
          <>
            <h2 className="font-semibold">Items</h2>
            <ul className="grid gap-3">
              {detail.items.map(item => (
                <OrderedLine
                  key={item.id}
                  photo={item.product_image}
                  name={item.product_name}
                  note={`${money(item.unit_price)} × ${item.quantity}`}
                  amount={money(item.subtotal)}
                />
              ))}
            </ul>
            <Sum label="Total" isTotal>
              {money(order.total)}
            </Sum>
            {detail.customer_address && (
              <p className="flex items-start gap-2 whitespace-pre-line text-muted">
                <Icon of={pin} /> {detail.customer_address}
              </p>
            )}
          </>
        )}
      </section>
    </SubPage>
  )
}
