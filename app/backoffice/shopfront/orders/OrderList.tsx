/*
 * Draws the shopfront's orders as a list under a row of status chips and a search field. It keeps
 * no state of its own: filter, typed text, rows and loading state come in through `orders`, and
 * edits go back through its setters. A new filter or search changes the question there, and the
 * rows that come back are drawn here. Pressing a row hands its order to `onOpen`.
 */
import { shopMoney } from '../../../../common/shop/messages'
import { ORDER_STATUSES, type OwnerOrderEntry } from '../../../../common/shop/orders'
import { counted } from '../../../../common/text/counted'
import { formatApiDateLong } from '../../../../common/time/dateDisplay'
import { Button } from '../../../ui/controls/Button'
import { ChipGroup } from '../../../ui/controls/Chip'
import { receipt } from '../../../ui/controls/icons'
import { State } from '../../../ui/controls/State'
import { SearchField } from '../../../ui/form/SearchField'
import { List, ListRow } from '../../../ui/lists/List'
import { isMessagingAppOrder, ORDER_STATUS_LABELS, OrderState } from './orderWords'
import type { OrderFilter, Orders } from './useOrders'

/**
 * The status values come from ORDER_STATUSES, so one added there gets its chip here, worded by the
 * same record that the rows use.
 */
const FILTERS: { value: OrderFilter; label: string }[] = [
  { value: '', label: 'All' },
  ...ORDER_STATUSES.map(value => ({ value, label: ORDER_STATUS_LABELS[value] })),
]

interface OrderListProps {
  orders: Orders
  onOpen: (order: OwnerOrderEntry) => void
}

export function OrderList({ orders, onOpen }: OrderListProps) {
  const { filter, typed, question, forms } = orders
  // Parts of the note that are empty drop out before joining, so an order without a phone number
  // ends after its date and not with a loose dot.
  function renderOrder(order: OwnerOrderEntry) {
    const items = counted(order.item_count, 'item')
    return (
      <ListRow
        title={
          <>
            #{order.order_number} · {order.customer_name}{' '}
            {isMessagingAppOrder(order) && (
              <span title="WhatsApp Order">
                <State tone="good">WA</State>
              </span>
            )}
          </>
        }
        note={[items, formatApiDateLong(order.created_at), order.customer_phone].filter(Boolean).join(' · ')}
        end={<b className="font-semibold tabular-nums">{shopMoney(order.currency, order.total)}</b>}
        endNote={<OrderState status={order.status} />}
        onClick={() => onOpen(order)}
      />
    )
  }
  // `question` changes with the filter and the settled search but not with the limit, so loading
  // more does not count as a new list. The empty title looks at the typed text first: "ann" under
  // the pending filter gives "No orders found", the filter alone gives "No pending orders", and
  // neither gives "No orders yet".
  return (
    <>
      <div className="flex flex-wrap items-center gap-3">
        <ChipGroup label="Order status" options={FILTERS} value={filter} onChange={orders.setFilter} />
        <SearchField
          label="Search orders"
          className="min-w-60 flex-1"
          placeholder="Search by #number, name or phone"
          value={typed}
          onChange={orders.setTyped}
        />
      </div>
      <div className="overflow-clip rounded-card bg-surface">
        <List
          {...forms}
          items={orders.items}
          resetKey={question}
          getKey={order => order.id}
          renderItem={renderOrder}
          loadingText="Loading orders…"
          empty={{
            icon: receipt,
            title: typed ? 'No orders found' : filter ? `No ${filter} orders` : 'No orders yet',
            text: typed ? 'Try a different search' : 'Orders from your shopfront appear here',
          }}
        />
      </div>
      {orders.hasMore && (
        <Button variant="quiet" busy={forms.status === 'loading'} onClick={orders.showMore}>
          Load more
        </Button>
      )}
    </>
  )
}
