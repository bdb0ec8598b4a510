/*
 * Shows the owner one order of the online shop and moves it from status to status. The entry from
 * the list fills the screen at once; the full order, read from the server, adds address, payment,
 * items and totals. A move waits for mayMoveOrder, is sent with the status it starts from, and is
 * followed by a reload here and in the parent whether it succeeded or not.
 */
import { useState } from 'react'
import { isPaidWithGoods } from '../../../../common/sale/returnValue'
import { resolveShopMediaUrl } from '../../../../common/shop/design/links'
import { messagingAppLink, shopMoney } from '../../../../common/shop/messages'
import {
  ORDER_STATUS_TRANSITIONS,
  type OrderMove,
  type OrderStatus,
  type OwnerOrder,
  type OwnerOrderEntry,
} from '../../../../common/shop/orders'
import { formatApiDateTime } from '../../../../common/time/dateDisplay'
import { mayMoveOrder } from '../../../channels/social/mayMoveOrder'
import type { Reading } from '../../../foundation/reading/useReading'
import { useServer } from '../../../foundation/reading/useServer'
import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import { Message } from '../../../ui/form/Message'
import { useTask } from '../../../ui/form/useTask'
import { usePageModalHistory } from '../../../ui/layers/usePageModalHistory'
import { Facts } from '../../../ui/lists/Facts'
import { List, ListRow } from '../../../ui/lists/List'
import { usePage } from '../../../ui/page/usePage'
import { Picture } from '../../../ui/pictures/Picture'
import { ShopLink } from '../ShopLink'
import { managePath, shopfrontManageRequest } from '../shopfrontManageRequest'
import { isMessagingAppOrder, OrderState } from './orderWords'

/**
 * The words on the move buttons. The type does not demand one for each status, so a new target in
 * ORDER_STATUS_TRANSITIONS needs an entry here too, or its button stays blank.
 */
const MOVES: Partial<Record<OrderStatus, string>> = {
  confirmed: 'Confirm',
  completed: 'Complete',
  cancelled: 'Cancel',
}

interface OrderDetailProps {
  entry: OwnerOrderEntry
  businessId: number
  chatUrl: string | undefined
  /**
   * Runs after each move that was sent, also a failed one.
   */
  onMoved: () => void
  onBack: () => void
}

export function OrderDetail({ entry, businessId, chatUrl, onMoved, onBack }: OrderDetailProps) {
  const reading = useServer<OwnerOrder>(managePath(`orders/${entry.id}`, businessId))
  // The answer to the last move that succeeded. It overrides the status of the reading, and its
  // fulfillment, if there is one, announces the bill that was created.
  const [moved, setMoved] = useState<OrderMove>()
  const task = useTask()
  const order = reading.data
  // The move's answer goes first, because the reading keeps the old status until its reload is in
  // and the screen would jump back meanwhile. The entry serves until the order is read.
  const status = moved?.status ?? order?.status ?? entry.status
  const method = order?.payment_method?.trim().toLowerCase()
  // True only for a named method that is not paid with goods. Without a method it is false, and
  // the note on the bill then adds that the till takes what is not paid yet.
  const isPaidElsewhere = !!method && !isPaidWithGoods(method)
  // Until the order is read, or where its currency is empty, the entry's currency is used.
  const money = (amount: number) => shopMoney(order?.currency || entry.currency, amount)
  usePage({
    title: `Order #${entry.order_number}`,
    subtitle: formatApiDateTime(entry.created_at),
    back: { label: 'Back to orders', go: onBack },
  })
  usePageModalHistory({
    page: 'shopfront',
    modalPrefix: 'shopfront-ovl-',
    overlayDepth: 1,
    // Ends in the same onBack as the page's back button, by which the parent forgets the opened
    // order and shows its tabs again.
    tryDismiss() {
      onBack()
      return true
    },
  })

  async function move(next: OrderStatus) {
    // Without consent nothing is sent and nothing is reloaded.
    if (!(await mayMoveOrder({ order_number: entry.order_number, status }, next))) return
    // `from` is the status that was on the screen at the click. It lets the server tell a move
    // that starts from a status the order no longer has.
    const body = { status: next, from: status }
    const call = { method: 'PATCH', body, fallback: 'Could not update the order' } as const
    // setMoved runs only once the answer is in, so a failed request leaves the answer of an
    // earlier move standing until it is cleared below.
    const isMoved = await task.run(async () =>
      setMoved(await shopfrontManageRequest<OrderMove>(`orders/${entry.id}/status`, businessId, call)),
    )
    // A refusal may mean that another device has moved the order, and a lost answer that this one has.
    if (!isMoved) setMoved(undefined)
    // The first brings this screen up to date, the second the list and the pending count behind
    // it.
    reading.reload()
    onMoved()
  }

  // Depends on a mark that only the full order carries, so the chat link cannot appear before the
  // reading is in.
  const chat =
    order?.whatsapp &&
    messagingAppLink(entry.customer_phone, `Hi, regarding your order #${entry.order_number}`, chatUrl)
  // The number is shown as it was entered, but the call link keeps only digits and plus signs:
  // "077 12-34" is dialled as 0771234.
  const phone = (
    <span className="inline-flex flex-wrap gap-x-4">
      {entry.customer_phone}
      <a
        className="font-semibold text-accent-ink underline underline-offset-4"
        href={`tel:${entry.customer_phone.replace(/[^\d+]/g, '')}`}
      >
        Call
      </a>
      {chat && <ShopLink to={chat}>WhatsApp</ShopLink>}
    </span>
  )
  // The move buttons go by event.detail, which counts the clicks of a series: 1 for a single click
  // and 0 for the keyboard pass, 2 for the second half of a double click does not.
  return (
    <div className="mx-auto grid max-w-3xl grid-cols-1 gap-space">
      {isMessagingAppOrder(entry) && <Message>This order came from WhatsApp</Message>}
      <Card title="Order Status">
        <div className="grid gap-3">
          <div className="flex min-h-control flex-wrap items-center gap-2">
            <span className="mr-auto">
              <OrderState status={status} />
            </span>
            {/* The second half of a double click on "Confirm" must not fall on "Complete". */}
            {ORDER_STATUS_TRANSITIONS[status]?.map(next => (
              <Button
                key={next}
                variant={next === 'cancelled' ? 'danger' : 'primary'}
                disabled={task.isBusy}
                onClick={event => event.detail < 2 && move(next)}
              >
                {MOVES[next]}
              </Button>
            ))}
          </div>
          <Message isFault>{task.fault}</Message>
          {order?.sale_number && (
            <p className="text-muted text-sm">
              Bill #{order.sale_number}.
              {status === 'confirmed' &&
                ` A till opens it by this number${isPaidElsewhere ? '' : ', and takes what is not paid yet'}.`}
            </p>
          )}
          {moved?.fulfillment && (
            <Message>{`Order confirmed. Bill ${moved.fulfillment.sale_number} was created and stock was updated. Enter its money under Accounts when it arrives, unless a till has taken it.`}</Message>
          )}
        </div>
      </Card>
      <Card title="Customer Details">
        <Facts
          facts={[
            ['Name', entry.customer_name],
            !!entry.customer_phone && ['Phone', phone],
            !!order?.customer_email && ['Email', order.customer_email],
            !!order?.customer_address && ['Address', order.customer_address],
            !!order?.notes && ['Notes', order.notes.replace(/^📱 /u, '')],
          ]}
        />
      </Card>
      {order && (order.delivery_option_name || order.delivery_charge > 0 || order.payment_method) && (
        <Card title="Delivery & Payment">
          <Facts
            facts={[
              !!order.delivery_option_name && ['Delivery', order.delivery_option_name],
              order.delivery_charge > 0 && ['Del. Charge', money(order.delivery_charge)],
              !!order.payment_method && ['Payment', order.payment_method],
            ]}
          />
        </Card>
      )}
      <OrderItems reading={reading} money={money} />
    </div>
  )
}

/**
 * Takes the whole reading and not just the order, because the list gets its other states from
 * reading.forms while there are no items yet. The amounts below it are the server's own and are
 * not added up here.
 */
function OrderItems({ reading, money }: { reading: Reading<OwnerOrder>; money: (amount: number) => string }) {
  const order = reading.data
  // Only lays out a label and an amount. The row that comes last is drawn larger, so the total has
  // to stay at the end.
  const sum = (label: string, amount: number) => (
    <p className="flex justify-between gap-3 last:text-lg last:font-semibold">
      {label} <span>{money(amount)}</span>
    </p>
  )
  return (
    <Card title="Order Items">
      <List
        {...reading.forms}
        items={order?.items ?? []}
        getKey={item => item.id}
        loadingText="Loading items…"
        empty={{ title: 'No items found' }}
        renderItem={item => (
          <ListRow
            start={
              <Picture
                address={resolveShopMediaUrl(item.product_image, true)}
                className="size-12 rounded-control"
              />
            }
            title={item.product_name}
            note={[`${money(item.unit_price)} × ${item.quantity}`, item.item_code && `Code ${item.item_code}`]
              .filter(Boolean)
              .join(' · ')}
            end={money(item.subtotal)}
          />
        )}
      />
      {order && (
        <div className="mt-2 grid gap-1 border-t border-line px-3 pt-3 tabular-nums">
          {sum('Subtotal', order.subtotal)}
          {order.packing_charge > 0 && sum('Packing', order.packing_charge)}
          {order.delivery_charge > 0 && sum('Delivery', order.delivery_charge)}
          {sum('Total', order.total)}
        </div>
      )}
    </Card>
  )
}
