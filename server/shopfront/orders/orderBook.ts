import { isPhoneLike, localDigits } from '../../../common/customers/mobile'
import { sumOf } from '../../../common/money'
import type {
  OrderFate,
  OrderStatus,
  OwnerOrder,
  PlacedOrder,
  ShopOrderSummary,
} from '../../../common/shop/orders'
import type { Queries } from '../../database/database'
import { Refusal } from '../../http/refusal'

/** Whether its sum is news: not when an order was only sent again. */
export type Recorded = PlacedOrder & { news: 'new' | 'changed' | null }

/** What shopper and shop agreed on. Once the shop has confirmed it, it never changes. */
export type Agreed = Pick<
  OwnerOrder,
  | `customer_${'name' | 'phone' | 'email' | 'address'}`
  | 'notes'
  | 'currency'
  | 'items'
  | 'delivery_option_name'
  | 'payment_method'
  | 'subtotal'
  | 'delivery_charge'
  | 'packing_charge'
  | 'total'
>

export interface OrderRow {
  business_id: number
  id: number
  order_number: number
  order_source: string
  status: OrderStatus
  shopper_id: number | null
  agreed: Agreed
  bills: { id: number; sale_number: string }[]
  created_at: Date
}

interface Origin {
  businessId: number
  key: string | null
  source: string
  shopperId: number | null
}

/**
 * Inside a transaction. A key that was used before names the order of that time. Who heard no answer may have corrected
 * his address before he sent it again, so `agree` is asked anew until the shop confirms; it gets what was agreed.
 */
export async function recordOrder(
  tx: Queries,
  { businessId, key, source, shopperId }: Origin,
  agree: (earlier?: Agreed) => Promise<Agreed>,
): Promise<Recorded> {
  // Locks the shop's row, not the business: no till waits for a stranger.
  await tx.query(
    `insert into shopfronts as shop (business_id) values ($1)
     on conflict (business_id) do update set last_order_number = shop.last_order_number`,
    [businessId],
  )
  // The shop has cancelled it: whoever orders again means a new one.
  await tx.query(
    `update shop_orders set order_key = null where business_id = $1 and order_key = $2 and status = 'cancelled'`,
    [businessId, key],
  )
  const [earlier] = await tx.query<OrderRow>(
    'select * from shop_orders where business_id = $1 and order_key = $2 for update',
    [businessId, key],
  )
  if (earlier && earlier.status !== 'pending')
    return { order_number: earlier.order_number, total: earlier.agreed.total, news: null }

  const agreed = await agree(earlier?.agreed)
  const [placed] = await tx.query<PlacedOrder>(
    `${earlier ? CORRECT : PLACE} returning order_number, (agreed->>'total')::numeric as total`,
    [businessId, key, source, shopperId, agreed],
  )
  if (!placed) throw new Error('The order was not stored.')
  return { ...placed, news: !earlier ? 'new' : earlier.agreed.total === agreed.total ? null : 'changed' }
}

const PLACE = `with counter as (update shopfronts set last_order_number = last_order_number + 1 where business_id = $1
                                 returning last_order_number)
  insert into shop_orders (business_id, order_number, order_key, order_source, shopper_id, agreed)
  select $1, last_order_number, $2, $3, $4, $5 from counter`
/** Other prices are those of this moment. */
const CORRECT = `update shop_orders set order_source = $3, shopper_id = coalesce($4, shopper_id), agreed = $5,
    created_at = case when agreed->'items' = $5::jsonb->'items' then created_at else now() end
  where business_id = $1 and order_key = $2`

export async function findFate(queries: Queries, businessId: number, key: string): Promise<OrderFate> {
  const [order] = await queries.query<OrderRow>(
    `select * from shop_orders where business_id = $1 and order_key = $2 and status <> 'cancelled'`,
    [businessId, key],
  )
  return { placed: order && { order_number: order.order_number, items: order.agreed.items } }
}

/** With `shopperId`, only among that shopper's own. */
export async function requireOrder(queries: Queries, businessId: number, id: number, shopperId?: number) {
  const [order] = await queries.query<OrderRow>(
    'select * from shop_orders where business_id = $1 and id = $2 and ($3::bigint is null or shopper_id = $3)',
    [businessId, id, shopperId],
  )
  if (!order) throw new Refusal(404, 'Order not found')
  return order
}

interface OrderFilter {
  limit: number
  status?: OrderStatus
  /** Part of a name or phone number, or an order's number. */
  search?: string
  shopperId?: number
}

/** The newest first. Among those that wait for the shop, who has waited longest. */
export function listOrders(
  queries: Queries,
  businessId: number,
  { limit, status, search = '', shopperId }: OrderFilter,
) {
  const isWaiting = status === 'pending' || status === 'confirmed'
  // A mobile number may have been given with the country's code, or be looked for with it.
  const part = isPhoneLike(search) ? localDigits(search).replace(/^07/, '7') : search
  const customer = `lower(concat_ws(E'\\n', agreed->>'customer_name', agreed->>'customer_phone'))`
  return queries.query<OrderRow>(
    `select * from shop_orders
      where business_id = $1 and ($2::text is null or status = $2) and ($3::bigint is null or shopper_id = $3)
        and (strpos(translate(${customer}, ' -', ''), translate(lower($6), ' -', '')) > 0
             or $4 in (order_number::text, '#' || order_number))
      order by id ${isWaiting ? '' : 'desc'} limit $5`,
    [businessId, status, shopperId, search, limit, part],
  )
}

export function summaryOf({ id, order_number, status, agreed, created_at }: OrderRow): ShopOrderSummary {
  const item_count = sumOf(agreed.items, item => item.quantity)
  return { id, order_number, status, item_count, total: agreed.total, created_at: created_at.toISOString() }
}
