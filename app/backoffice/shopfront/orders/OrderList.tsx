import { shopMoney } from '../../../../common/shop/messages'
import { ORDER_STATUSES, type OrderStatus, type OwnerOrderEntry } from '../../../../common/shop/orders'
import { counted } from '../../../../common/text/counted'
import { formatApiDateLong } from '../../../../common/time/dateDisplay'
import type { Reading } from '../../../foundation/reading/useReading'
import { ChipGroup } from '../../../ui/controls/Chip'
import { receipt } from '../../../ui/controls/icons'
import { State } from '../../../ui/controls/State'
import { List, ListRow } from '../../../ui/lists/List'
import { isMessagingAppOrder, ORDER_STATUS_LABELS, OrderState } from './orderWords'

/** Empty: all. */
export type OrderFilter = OrderStatus | ''

const FILTERS: { value: OrderFilter; label: string }[] = [
  { value: '', label: 'All' },
  ...ORDER_STATUSES.map(value => ({ value, label: ORDER_STATUS_LABELS[value] })),
]

interface OrderListProps {
  orders: Reading<OwnerOrderEntry[]>
  filter: OrderFilter
  onFilter: (filter: OrderFilter) => void
  onOpen: (order: OwnerOrderEntry) => void
}

export function OrderList({ orders, filter, onFilter, onOpen }: OrderListProps) {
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
  return (
    <>
      <ChipGroup label="Order status" options={FILTERS} value={filter} onChange={onFilter} />
      <div className="overflow-clip rounded-card bg-surface">
        <List
          {...orders.forms}
          items={orders.data ?? []}
          getKey={order => order.id}
          renderItem={renderOrder}
          loadingText="Loading orders…"
          empty={{
            icon: receipt,
            title: filter ? `No ${filter} orders` : 'No orders yet',
            text: 'Orders from your shopfront appear here',
          }}
        />
      </div>
    </>
  )
}
