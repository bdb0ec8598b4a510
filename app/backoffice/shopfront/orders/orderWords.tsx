/*
 * Holds the label and tone of each order status in one place, and tells which orders came through
 * a messaging app.
 */
import { MESSAGING_ORDER_MARK, type OrderStatus, type OwnerOrderEntry } from '../../../../common/shop/orders'
import { State, type Tone } from '../../../ui/controls/State'

export const ORDER_STATUS_LABELS: Record<OrderStatus, string> = {
  pending: 'Pending',
  confirmed: 'Confirmed',
  completed: 'Completed',
  cancelled: 'Cancelled',
}

const TONES: Record<OrderStatus, Tone> = {
  pending: 'warn',
  confirmed: 'info',
  completed: 'good',
  cancelled: 'bad',
}

export function OrderState({ status }: { status: OrderStatus }) {
  // A status missing from the records still shows, as its raw word.
  return <State tone={TONES[status]}>{ORDER_STATUS_LABELS[status] ?? status}</State>
}

/**
 * Missing or empty notes end the check first, so `startsWith` runs on real text only. After that,
 * the source or either opening is enough.
 */
export const isMessagingAppOrder = ({ notes, order_source }: OwnerOrderEntry) =>
  Boolean(notes) &&
  (order_source === 'meta_whatsapp' ||
    [MESSAGING_ORDER_MARK, '📱 Meta WhatsApp Order'].some(mark => notes.startsWith(mark)))
