import { readCents } from '../../common/money'
import { isServerId, LONGEST_ID } from '../../common/records/ids'
import type { ShopRecord } from '../../common/records/kinds'
import type { Queries } from '../database/database'
import { pauses } from '../http/pauses'
import type { Fields } from '../records/effects/effects'
import { isUnpaidOrder, UNPAID_ORDER } from '../records/effects/intoDrawers'
import { findRecord } from '../records/read'
import type { Happening } from './notices'

/**
 * A drawer may give back for an online order what none has taken, and so may a token. All drawers of a branch are read for a
 * bill, and one push may give back thousands of times for it.
 */
export function knowsUnpaid(queries: Queries): (happening: Happening) => Promise<string> {
  const bills = new Map<number, Promise<string>>()
  async function wordsOf(businessId: number, id: number) {
    const bill = await findRecord(queries, 'sales', businessId, id)
    return bill && (await isUnpaidOrder(queries, bill)) ? UNPAID_ORDER : ''
  }
  return async ({ kind, record }) => {
    if (!['refunds', 'exchange_tokens'].includes(kind) || !isServerId(record.sale_id)) return ''
    const id = Number(record.sale_id)
    const words = bills.get(id) ?? wordsOf(record.business_id, id)
    bills.set(id, words)
    return words
  }
}

type Receipt = Pick<ShopRecord, 'id' | 'local_id'> & Fields

export const isReceiptOf = (receipt: Fields, { local_id, amount }: ShopRecord) =>
  local_id === String(receipt.refund_id) && readCents(amount) === -readCents(receipt.total_amount)

/**
 * A refund of a bill that was sold without a network waits for that bill, and owners have heard of its receipt, which does
 * not. Nobody hears of what an owner gives back, one that was edited may have been told with another sum, and that nobody
 * was paid for an order only the refund tells.
 */
export async function withoutTold(
  queries: Queries,
  businessId: number,
  wordsOfUnpaid: ReturnType<typeof knowsUnpaid>,
  news: Happening[],
): Promise<Happening[]> {
  const receiptOf = ({ kind, record, before }: Happening) =>
    kind === 'refunds' && !before ? `${record.local_id}-receipt` : ''
  const ids = news.map(receiptOf).filter(Boolean)
  if (ids.length === 0) return news
  // Not whole: tens of thousands of refunds may have long ones, and what cannot be read would silence all of the push.
  const receipts = await queries.query<Receipt>(
    `select id, local_id, left(data->>'refund_id', ${LONGEST_ID}) as refund_id, left(data->>'total_amount', 100) as total_amount
       from sales
      where business_id = $1 and local_id = any($2) and deleted_at is null
        and coalesce(data->'is_recovered', 'null') in ('null', 'false', '0', '""')
        and coalesce(data->'original_bill_data', 'null') in ('null', '""')`,
    [businessId, ids],
  )
  const known = new Map(receipts.map(one => [one.local_id, one]))
  const isNew = new Set(news.map(({ kind, record, before }) => kind === 'sales' && !before && record.id))
  const left: Happening[] = []
  const pause = pauses()
  for (const one of news) {
    await pause()
    const receipt = known.get(receiptOf(one))
    const isTold =
      receipt && !isNew.has(receipt.id) && isReceiptOf(receipt, one.record) && !(await wordsOfUnpaid(one))
    if (!isTold) left.push(one)
  }
  return left
}

/** Of the refunds that came with them, each speaks for the one receipt of its sum. */
export function takeRefundOf(receipt: ShopRecord, refunds: ShopRecord[] = []): ShopRecord | undefined {
  const place = refunds.findIndex(refund => isReceiptOf(receipt, refund))
  return place < 0 ? undefined : refunds.splice(place, 1)[0]
}
