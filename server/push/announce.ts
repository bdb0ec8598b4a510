import type { ShopRecord } from '../../common/records/kinds'
import { isRefundReceipt } from '../../common/sale/classification'
import { shopMoney } from '../../common/shop/messages'
import type { PlacedOrder } from '../../common/shop/orders'
import { firstText } from '../../common/text/cleanText'
import { getBusinessTimeZone, toEpochMs } from '../../common/time/time'
import type { Queries } from '../database/database'
import type { Ground } from '../http/ground'
import { findByLocalIds } from '../records/localIds'
import { findRecord, listRecords } from '../records/read'
import type { Shop } from '../shopfront/shop'
import { listRecipients, NEWS_FOR_MS, type Notice, tellRecipients } from './deliver'
import { type Happening, mayBeNews, noticesOf } from './notices'

/** Called after the commit with what was really written, so never for a change that came again. No till waits for it. */
export function announce(ground: Ground, businessId: number, happenings: Happening[]): void {
  const news = happenings.filter(one => mayBeNews(one) && Date.now() - toEpochMs(one.at) < NEWS_FOR_MS)
  if (news.length > 0)
    tellOwners(ground, businessId, news).catch(error => console.error('notifications', error))
}

/** Somebody has to confirm it, so whoever gets notifications hears of it. */
export function announceOrder(
  ground: Ground,
  { business_id, currency }: Pick<Shop, 'business_id' | 'currency'>,
  { order_number, total }: PlacedOrder,
): void {
  const notice = {
    title: 'New online order',
    body: `Order #${order_number} · ${shopMoney(currency, total)}`,
    url: '?page=shopfront',
  }
  listRecipients(ground.database, business_id)
    .then(recipients => tellRecipients(ground, recipients, [notice]))
    .catch(error => console.error('notifications', error))
}

async function tellOwners(ground: Ground, businessId: number, news: Happening[]): Promise<void> {
  const { database } = ground
  const recipients = await listRecipients(database, businessId)
  if (recipients.length === 0) return
  const [business] = await listRecords(database, 'businesses', businessId)
  const branches = await listRecords(database, 'branches', businessId)
  const timeZone = getBusinessTimeZone(business?.timezone || null)
  const notices: Notice[] = []
  for (const happening of news) {
    const branch = branches.find(({ id }) => id === happening.record.branch_id)
    const linkedName = await readLinkedName(database, happening.record)
    notices.push(...noticesOf(happening, { timeZone, linkedName }, branch?.branch_name ?? ''))
  }
  await tellRecipients(ground, recipients, notices)
}

async function readLinkedName(queries: Queries, record: ShopRecord): Promise<string> {
  const { business_id, supplier_id, employee_id, sale_id, refund_id } = record
  if (isRefundReceipt(record)) {
    const refunds = await findByLocalIds(queries, 'refunds', business_id, [String(refund_id)])
    return firstText(...[...refunds.values()].map(refund => refund.refund_number))
  }
  const find = (kind: 'suppliers' | 'employees' | 'sales', id: unknown) =>
    Number.isSafeInteger(id) ? findRecord(queries, kind, business_id, Number(id)) : undefined
  const linked =
    (await find('suppliers', supplier_id)) ??
    (await find('employees', employee_id)) ??
    (await find('sales', sale_id))
  return firstText(linked?.supplier_name, linked?.full_name, linked?.name, linked?.sale_number)
}
