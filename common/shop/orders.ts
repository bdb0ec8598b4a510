import { sumOf, toCents, toRupees } from '../money'
import type { DeliveryOption, ShopTerms } from './settings'

export const ORDER_STATUSES = ['pending', 'confirmed', 'completed', 'cancelled'] as const
export type OrderStatus = (typeof ORDER_STATUSES)[number]

export const ORDER_STATUS_TRANSITIONS: Record<OrderStatus, OrderStatus[]> = {
  pending: ['confirmed', 'cancelled'],
  confirmed: ['completed', 'cancelled'],
  completed: [],
  cancelled: [],
}

/** So begins the local id of a bill that the shop's server has made of an order. */
export const ORDER_BILL_ID = 'shop-order-'

/** The first line of the notes of an order that was sent through the messaging app. */
export const MESSAGING_ORDER_MARK = '📱 WhatsApp Order'

/** What the checkout posts. Its prices and charges only say what the shopper saw. */
export interface ShopOrder {
  /** Made when the checkout opens: an order that is sent again is the same order. */
  order_key: string
  customer_name: string
  customer_phone: string
  customer_address: string
  notes: string
  customer_token: string | null
  delivery_option_id: string | null
  delivery_option_name: string | null
  delivery_charge: number
  packing_charge: number
  payment_method: string | null
  items: Omit<ShopOrderItem, 'id' | 'subtotal'>[]
}

export interface PlacedOrder {
  order_number: number
  total: number
}

export interface ShopOrderItem {
  id: number
  product_id: number
  product_name: string
  item_code: string | null
  unit_price: number
  quantity: number
  subtotal: number
  product_image: string | null
}

/** What became of an order whose sender heard no answer. */
export interface OrderFate {
  /** Missing when the shop does not have it, or has cancelled it. */
  placed?: Pick<PlacedOrder, 'order_number'> & Pick<ShopOrderDetail, 'items'>
}

/** In the shopper's own list. */
export interface ShopOrderSummary extends PlacedOrder {
  id: number
  status: OrderStatus
  /** Of all units. */
  item_count: number
  created_at: string
}

export interface ShopOrderDetail {
  items: ShopOrderItem[]
  customer_address: string
}

/** In the owner's list. */
export interface OwnerOrderEntry extends ShopOrderSummary {
  customer_name: string
  customer_phone: string
  currency: string
  notes: string
  order_source: string
}

export interface OwnerOrder extends OwnerOrderEntry, ShopOrderDetail {
  /** The shop's own number. */
  whatsapp: string
  customer_email: string
  delivery_option_name: string | null
  delivery_charge: number
  payment_method: string | null
  subtotal: number
  packing_charge: number
  fulfilled_sale_id: number | null
  /** Of its bills that count. */
  sale_number: string
}

export interface OrderMove {
  status: OrderStatus
  /** Goods of several branches make a bill in each: the first one's id, and all numbers. */
  fulfillment?: { sale_id: number; sale_number: string }
}

export interface ShopCustomer {
  name: string
  phone: string | null
  email: string | null
  address: string | null
}

type Priced = { price: number; qty: number }

export const lineAmount = ({ price, qty }: Priced) => toRupees(toCents(price * qty))

export const subtotalOf = (lines: readonly Priced[]) =>
  toRupees(sumOf(lines, ({ price, qty }) => toCents(price * qty)))

/** The checkout shows these, and the server works them out again from its own prices. */
export function orderTotals(
  lines: readonly Priced[],
  terms: Pick<ShopTerms, 'packing_charge' | 'free_delivery_above'>,
  delivery: DeliveryOption | undefined,
) {
  const subtotal = subtotalOf(lines)
  const isDeliveryFree = terms.free_delivery_above > 0 && subtotal >= terms.free_delivery_above
  const deliveryCharge = isDeliveryFree ? 0 : (delivery?.charge ?? 0)
  const packingCharge = terms.packing_charge
  const grandTotal = toRupees(sumOf([subtotal, deliveryCharge, packingCharge], toCents))
  return { subtotal, isDeliveryFree, deliveryCharge, packingCharge, grandTotal }
}
