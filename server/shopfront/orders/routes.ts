/*
 * Lets the staff of a shop count, list, read and move its orders. Each route starts with
 * requireShopStaff and searches only within the business that this returns. A move runs inside
 * writeRecords: it locks the order, reads it again, checks the step, makes or voids bills and then
 * saves status and bills together. What is worth telling others leaves that callback as news and
 * is announced afterwards.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import {
  ORDER_STATUS_TRANSITIONS,
  ORDER_STATUSES,
  type OrderMove,
  type OwnerOrder,
  type OwnerOrderEntry,
} from '../../../common/shop/orders'
import { requireRight } from '../../accounts/rights'
import type { Ground } from '../../http/ground'
import { Refusal } from '../../http/refusal'
import { announceOrder } from '../../push/deeds'
import { isUnpaidOrder } from '../../records/effects/intoDrawers'
import { bookOncePaid } from '../../records/effects/oncePaid'
import { findRecords } from '../../records/read'
import { writeRecords } from '../../records/write'
import { MANAGE_PATH, readShop, requireShopStaff } from '../shop'
import { billOrder, voidOrderBills } from './orderBills'
import { listOrders, type OrderRow, requireOrder, summaryOf } from './orderBook'

/**
 * A limit of 20000 is cut to 10000, while a missing one, 0 or a word becomes 50 instead of an
 * error. An unknown status or a search over 200 characters does fail.
 */
const listQuery = z.object({
  limit: z.coerce
    .number()
    .int()
    .min(1)
    .transform(asked => Math.min(asked, 10_000))
    .catch(50),
  status: z.enum(ORDER_STATUSES).optional(),
  search: z.string().trim().max(200).optional(),
})
const namedOrder = z.object({ id: z.coerce.number().int().positive() })
/** `from` is the status that staff saw: whoever cancels a pending order does not mean to take back a bill. */
const moveForm = z.object({ status: z.enum(ORDER_STATUSES), from: z.enum(ORDER_STATUSES).optional() })

function entryOf(order: OrderRow): OwnerOrderEntry {
  const { customer_name, customer_phone, currency, notes } = order.agreed
  const { order_source } = order
  return { ...summaryOf(order), customer_name, customer_phone, currency, notes, order_source }
}

/**
 * Only a confirmed order with a bill names its sale. Of several bills the first gives the id,
 * while the numbers of all are joined with commas.
 */
function moveOf({ status, bills }: Pick<OrderRow, 'status' | 'bills'>): OrderMove {
  const [first] = bills
  if (status !== 'confirmed' || !first) return { status }
  return { status, fulfillment: { sale_id: first.id, sale_number: numbersOf(bills) } }
}

const numbersOf = (bills: OrderRow['bills']) => bills.map(bill => bill.sale_number).join(', ')

/** Every member handles orders, up to the bill. */
export async function shopOrderRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  const { database } = ground
  app.get(`${MANAGE_PATH}/summary`, async request => {
    const { businessId } = await requireShopStaff(database, request)
    // Without a group by, the query gives one row even for a shop that has no orders, with 0 for
    // both counts.
    const [counts] = await database.query<{ pending: number; total: number }>(
      `select count(*) filter (where status = 'pending') as pending, count(*) as total
         from shop_orders where business_id = $1`,
      [businessId],
    )
    return { orders: { pending: counts?.pending }, total_orders: counts?.total }
  })

  app.get(`${MANAGE_PATH}/orders`, async request => {
    const { businessId } = await requireShopStaff(database, request)
    return (await listOrders(database, businessId, listQuery.parse(request.query))).map(entryOf)
  })

  app.get(`${MANAGE_PATH}/orders/:id`, async (request): Promise<OwnerOrder> => {
    const { businessId } = await requireShopStaff(database, request)
    const order = await requireOrder(database, businessId, namedOrder.parse(request.params).id)
    // The entry is spread after the agreed fields, so it wins where both have a key. A cancelled
    // order shows no sale number, though the id of its first bill remains.
    return {
      ...order.agreed,
      ...entryOf(order),
      whatsapp: (await readShop(database, businessId)).shop_whatsapp,
      fulfilled_sale_id: order.bills[0]?.id ?? null,
      sale_number: order.status === 'cancelled' ? '' : numbersOf(order.bills),
    }
  })

  app.patch(`${MANAGE_PATH}/orders/:id/status`, async request => {
    const { businessId, person, member } = await requireShopStaff(database, request)
    const { id } = namedOrder.parse(request.params)
    const { status, from } = moveForm.parse(request.body)
    // The result is dropped: what was read before the lock must not decide anything below.
    await requireOrder(database, businessId, id)
    const { move, news } = await writeRecords(database, businessId, async records => {
      // The shopper may be correcting it at this moment.
      await records.query('select from shop_orders where business_id = $1 and id = $2 for update', [
        businessId,
        id,
      ])
      // Somebody else may have moved the order while this request waited for the lock, so status
      // and bills are taken from this second read.
      const order = await requireOrder(records, businessId, id)
      // A lost answer makes staff press again.
      if (order.status === status) return { move: moveOf(order) }
      if (!ORDER_STATUS_TRANSITIONS[order.status].includes(status))
        throw new Refusal(409, `This order is ${order.status} and cannot be marked as ${status}.`)
      // Staff see a pending order and cancel it while a colleague confirms it: `from` is pending,
      // the order is confirmed, and the new bill stays. Without `from` this check is skipped.
      if (from && from !== order.status)
        throw new Refusal(409, `This order was ${order.status} meanwhile. Please look at it again.`)
      // The bill may be paid: to take it back is a refund.
      if (status === 'cancelled' && order.bills.length > 0) requireRight(member, 'pos', 'refund')
      let isUnpaid = false
      // Only confirming makes bills. Other moves carry the order's bills along, so a cancelled
      // order still lists the ones it had, and the test for news below counts on that.
      const bills = status === 'confirmed' ? await billOrder(records, order, person) : order.bills
      if (status === 'cancelled') await voidOrderBills(records, order, person)
      await records.query(
        'update shop_orders set status = $3, bills = $4 where business_id = $1 and id = $2',
        [businessId, id, status, JSON.stringify(bills)],
      )
      // One unpaid sale makes the whole order unpaid, and after the first such sale the others are
      // not asked about.
      if (status === 'completed') {
        const ids = bills.map(bill => bill.id)
        const sales = await findRecords(records, 'sales', businessId, ids)
        // Shops name their ways to pay as they like: the drawers know.
        for (const sale of sales) isUnpaid ||= await isUnpaidOrder(records, sale)
        await records.updateAll(
          'sales',
          sales.map(record => ({ record, changes: { is_undelivered: false } })),
        )
        records.postpone(bookOncePaid, ids)
      }
      // Completing is news in any case, cancelling only if there was a bill to take back.
      // Confirming is not, and neither is a repeated press, which returned above without news.
      const isNews = status === 'completed' || (status === 'cancelled' && bills.length > 0)
      return { move: moveOf({ status, bills }), news: isNews ? { ...order, status, isUnpaid } : undefined }
    })
    // A move that was refused has thrown by now, so it is never announced.
    if (news) {
      const { order_number, agreed } = news
      const { currency, total } = agreed
      const by = `by ${person.full_name || person.username}`
      // The courier has the money, or nobody.
      const facts = news.isUnpaid ? ['not paid at a till', by] : [by]
      announceOrder(
        ground,
        { business_id: businessId, currency },
        { order_number, total },
        news.status,
        facts,
      )
    }
    return move
  })
}
