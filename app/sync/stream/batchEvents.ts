import { productIdsFromChanges } from '../../data/received/announceChanges'
import type { DataUpdatedDetail } from '../../foundation/events'
import { isRecord } from '../../storage/outbox/payloadTimes'
import type { ServerRow } from '../apply/applyServerRows'

/** They change with what they belong to and are never news of their own. */
const PARTS = /^(sale_item|sale_payment|exchange_token_item|refund_item)s?$/
const NEWS =
  /^(sale|product|expense|customer|held_bill|supplier_bill|stock_movement|timecard|employee|cash_register|account|transaction|exchange_token)s?$/
const isSale = (kind: string) => /^sales?$/.test(kind)
const isSaleLine = (kind: string) => /^sale_items?$/.test(kind)

/**
 * What the screens hear of changes from elsewhere: once for the whole batch, with what the till needs to show a bill at
 * once. Only the first of these events counts as news for the people; the others let lists be read again.
 */
export function batchEvents(rows: readonly ServerRow[]): DataUpdatedDetail[] {
  const kindOf = ({ entity }: ServerRow) => entity.toLowerCase()
  const dataOf = (matches: (kind: string) => boolean) =>
    rows.filter(row => matches(kindOf(row))).flatMap(({ data }) => (isRecord(data) ? [data] : []))
  const liveSales = dataOf(isSale)
  const liveSaleItems = dataOf(isSaleLine)
  const isNews = (row: ServerRow) =>
    // A new price or stock is no news.
    NEWS.test(kindOf(row)) && (!/^products?$/.test(kindOf(row)) || row.action === 'create')
  const news = rows.filter(isNews)
  const last = news.at(-1)
  const product_ids = productIdsFromChanges(rows) ?? undefined
  const counts = { _batched_sales_rows: liveSales.length, _batched_sale_items_rows: liveSaleItems.length }
  const shared = { action: 'batch_sync', source: 'websocket', catchup: false }
  const refresh = { ...shared, silent: true, timestamp: new Date().toISOString() }

  const events: DataUpdatedDetail[] = []
  if (last) {
    events.push({
      ...shared,
      entity: last.entity,
      entity_id: last.entity_id,
      timestamp: last.timestamp ?? undefined,
      data: { ...last.data, product_ids, ...counts, _batched_activity_rows: news.length },
      liveSales,
      liveSaleItems,
    })
  }
  const others = new Set(rows.map(kindOf).filter(kind => !PARTS.test(kind) && !isSale(kind)))
  if (last) others.delete(kindOf(last))
  for (const entity of others) {
    events.push({
      ...refresh,
      entity,
      entity_id: `batch_ui:${entity}:${news.length}`,
      data: { _batched_activity_rows: 0, _ui_refresh_only: true, product_ids },
    })
  }
  if (liveSaleItems.length > 0) {
    events.push({
      ...refresh,
      entity: 'sale_items',
      entity_id: `batch_items:${liveSaleItems.length}`,
      data: { ...counts, _batched_activity_rows: 0, _ui_refresh_only: true },
      liveSaleItems,
    })
  }
  return events
}
