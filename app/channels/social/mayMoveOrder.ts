import type { OrderStatus } from '../../../common/shop/orders'
import { confirmDialog } from '../../ui/layers/confirmDialog'

interface Order {
  order_number: number
  status: OrderStatus
}

/** Asks before a confirmed order is cancelled: the button stands beside that for "completed", and nothing undoes it. */
export async function mayMoveOrder({ order_number, status }: Order, to: OrderStatus): Promise<boolean> {
  if (status !== 'confirmed' || to !== 'cancelled') return true
  return confirmDialog({
    title: `Cancel order #${order_number}?`,
    text: 'Its bill is taken back, and its goods return to the stock.',
    confirm: 'Cancel order',
    cancel: 'Keep it',
    danger: true,
  })
}
