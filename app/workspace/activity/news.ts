import type { ActivityPage } from './feed'
import type { ActivityItem } from './items'

/** What a sale brings with it (the drawer, the customer's balance) is written within this time. */
const AFTER_SALE_MS = 3_000

/** The line for the bar: the newest, unless that only followed from a sale. */
export function headOf(items: readonly ActivityItem[]): ActivityItem | undefined {
  const [newest] = items
  const sale = items.find(item => item.entity === 'sales')
  return sale && newest && newest.sort_ms - sale.sort_ms < AFTER_SALE_MS ? sale : newest
}

/** A sale of twenty products is one piece of news, not twenty-one. */
export function countOf(news: readonly ActivityItem[], items: readonly ActivityItem[]): number {
  const sales = items.filter(item => item.entity === 'sales')
  const followsSale = ({ sort_ms }: ActivityItem) =>
    sales.some(sale => sort_ms >= sale.sort_ms && sort_ms - sale.sort_ms < AFTER_SALE_MS)
  return news.filter(item => item.entity === 'sales' || !followsSale(item)).length
}

/** Lines that have come or say something else. Those that only moved up from below the former page are none. */
export function newsOf(
  former: ActivityPage,
  items: readonly ActivityItem[],
  sinceMs: number,
): ActivityItem[] {
  const known = new Map(former.items.map(item => [item.id, item.message]))
  const endMs = former.has_more ? (former.items.at(-1)?.sort_ms ?? 0) : 0
  return items.filter(item => item.sort_ms > Math.max(endMs, sinceMs) && known.get(item.id) !== item.message)
}
