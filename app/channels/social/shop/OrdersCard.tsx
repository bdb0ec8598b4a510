/*
 * Lists the shop's WhatsApp orders and lets the user move each one to its next status. The list
 * decides the order of the cards, while each card sends its own status change and keeps the
 * outcome until the list catches up. The buttons on a card come from the shared table of allowed
 * transitions, so a change to that table changes what is offered here.
 */
import { useState } from 'react'
import { formatAmount } from '../../../../common/money'
import { ORDER_STATUS_TRANSITIONS, type OrderStatus } from '../../../../common/shop/orders'
import type { MetaHubOrder } from '../../../../common/social/answers'
import { Button } from '../../../ui/controls/Button'
import { LoadingArea } from '../../../ui/controls/Spinner'
import { State } from '../../../ui/controls/State'
import { Message } from '../../../ui/form/Message'
import { useTask } from '../../../ui/form/useTask'
import { mayMoveOrder } from '../mayMoveOrder'
import { updateShopfrontOrderStatus } from '../metaService'
import { Buttons, dotted, Hint, Rows, Section, Warning } from '../parts'

const TONES = { pending: 'warn', confirmed: 'info', completed: 'good', cancelled: 'bad' } as const
/**
 * Button labels by target status. A target with no entry would give a button without text, so a
 * new transition needs a label here.
 */
const MOVES: Partial<Record<OrderStatus, string>> = {
  confirmed: 'Confirm order',
  completed: 'Mark completed',
  cancelled: 'Cancel',
}

export function OrdersCard({ businessId, orders }: { businessId: number; orders?: MetaHubOrder[] }) {
  // Those that wait come first. One that is dealt with keeps its place, or the next would slide under the finger.
  const [waiting] = useState(() => new Set<number>())
  // The set is filled during render and ids are never taken out. Adding an id twice changes
  // nothing, so repeated renders do no harm, and no state update is needed because the set is read
  // right below.
  for (const { id, status } of orders ?? []) if (status === 'pending') waiting.add(id)
  const rank = ({ id }: MetaHubOrder) => (waiting.has(id) ? 0 : 1)
  // Sorts a copy, since sort would change the prop's own array. Higher ids come first within each
  // group. If 3 was pending and is now confirmed, 4 is pending and 5 was completed from the start,
  // the result is 4, 3, 5.
  const inOrder = [...(orders ?? [])].sort((one, other) => rank(one) - rank(other) || other.id - one.id)
  return (
    <Section title="WhatsApp orders">
      <Hint>
        When a customer sends a cart from the WhatsApp catalog, the order appears here. Confirm takes the
        stock and creates a paid bill. Cancel leaves the stock unchanged.
      </Hint>
      {!orders && <LoadingArea />}
      {orders?.length === 0 && <p>No WhatsApp orders yet.</p>}
      {inOrder.map(order => (
        <Order key={order.id} {...{ businessId, order }} />
      ))}
    </Section>
  )
}

function Order({ businessId, order: listed }: { businessId: number; order: MetaHubOrder }) {
  // The list follows late: its answer waits for the outside service.
  const [moved, setMoved] = useState<{ listedAs: OrderStatus; order: MetaHubOrder }>()
  // The local result counts only while the list still reports the status it had at the move. After
  // confirming a pending order, the card shows "confirmed" as long as the list says "pending";
  // once the list reports another status, the listed order takes over.
  const order = moved?.listedAs === listed.status ? moved.order : listed
  const [note, setNote] = useState('')
  const saving = useTask()
  const money = (amount: number) => `${order.currency || 'LKR'} ${formatAmount(amount)}`
  const name = `Order #${order.order_number}`

  async function move(status: OrderStatus) {
    // Asked before the note is cleared, so a declined move leaves the card as it was.
    if (!(await mayMoveOrder(order, status))) return
    setNote('')
    await saving.run(async () => {
      // Sends the status the card shows as the starting point, which may be ahead of the list
      // after an earlier move.
      const { fulfillment } = await updateShopfrontOrderStatus(businessId, order.id, {
        from: order.status,
        status,
      })
      const bill = fulfillment?.sale_number
      // A cancelled order drops its link to a sale, which also hides the bill line. Otherwise a
      // new sale id wins and an earlier one is kept, so completing an order without a new sale
      // does not lose its bill.
      const fulfilled_sale_id =
        status === 'cancelled' ? null : (fulfillment?.sale_id ?? order.fulfilled_sale_id)
      setMoved({
        listedAs: listed.status,
        order: { ...order, status, fulfilled_sale_id, sale_number: bill ?? order.sale_number },
      })
      // The bill sentence shows when this answer carried a sale number; a move without one names
      // just the new status.
      setNote(
        bill
          ? `${name} confirmed. Bill ${bill} was created and stock was updated.`
          : `${name} marked ${status}.`,
      )
    }, 'Could not update the order')
  }

  return (
    <article aria-label={name} className="grid grid-cols-1 gap-2 rounded-control border border-line p-3">
      <div className="flex items-center justify-between">
        <b>#{order.order_number}</b>
        <State tone={TONES[order.status]}>{order.status}</State>
      </div>
      <Hint>{dotted(order.customer_name || 'WhatsApp customer', order.customer_phone)}</Hint>
      <Warning>{order.notes && <span className="whitespace-pre-line">{order.notes}</span>}</Warning>
      <Rows>
        {order.items.map(item => (
          <li key={item.id} className="flex flex-wrap gap-x-3 py-2">
            <span className="grow basis-48">{dotted(item.name, item.item_code)}</span>
            <span className="ml-auto tabular-nums">
              {item.quantity} × {money(item.unit_price)}
            </span>
          </li>
        ))}
      </Rows>
      <b className="text-right tabular-nums">Total {money(order.total)}</b>
      {order.fulfilled_sale_id && <Hint>Bill #{order.sale_number} is in sales.</Hint>}
      <Message>{note}</Message>
      <Message isFault>{saving.fault}</Message>
      <Buttons>
        {ORDER_STATUS_TRANSITIONS[order.status].map(status => (
          <Button
            key={status}
            variant={status === 'cancelled' ? 'ghost' : 'accent-soft'}
            disabled={saving.isBusy}
            // The second half of a double click on "Confirm order" must not fall on "Mark completed".
            onClick={event => event.detail < 2 && move(status)}
          >
            {saving.isBusy ? 'Saving…' : MOVES[status]}
          </Button>
        ))}
      </Buttons>
    </article>
  )
}
