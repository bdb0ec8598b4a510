import type { OrderStatus } from '../../../common/shop/orders'
import { confirmDialog } from '../../ui/layers/confirmDialog'

interface Order {
  order_number: number
  status: OrderStatus
}

/** Asks before an order is cancelled: the button stands beside the one that moves it on, and nothing undoes it. */
export async function mayMoveOrder({ order_number, status }: Order, to: OrderStatus): Promise<boolean> {
  if (to !== 'cancelled') return true
  return confirmDialog({
    title: `Cancel order #${order_number}?`,
    text:
      status === 'confirmed'
        ? 'Its bill is taken back, and its goods return to the stock.'
        : 'It cannot be confirmed any more.',
    confirm: 'Cancel order',
    cancel: 'Keep it',
    danger: true,
  })
}
