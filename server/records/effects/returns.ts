import { isServerId } from '../../../common/records/ids'
import type { ShopRecord } from '../../../common/records/kinds'
import { isExchangeReturn, isRefundLine } from '../../../common/sale/lineKinds'
import {
  hasCompleteSourceLine,
  type SourceLine,
  saleLineMatchesSnapshot,
} from '../../../common/sale/sourceLine'
import { readNumber } from '../../../common/text/numbers'
import { Refusal } from '../../http/refusal'
import { findRecord, type RecordRow, toRecord } from '../read'
import type { NewRow, RecordWriter } from '../write'
import type { Conflict, Effects, Fields, Place } from './effects'
import { findAlike } from './find'

/** The line that reads like this on the bill of that number. Two lines that read alike are no answer. */
async function findSaleLine(
  records: RecordWriter,
  data: Fields,
  place: Place,
): Promise<ShopRecord | undefined> {
  if (!hasCompleteSourceLine(data)) return undefined
  const sales = await findAlike(records, 'sales', place, { sale_number: data.source_sale_number })
  const lines = (await Promise.all(sales.map(sale => linesOfSale(records, sale.business_id, sale.id)))).flat()
  const source = data.source_line as SourceLine // `hasCompleteSourceLine` has looked at it
  const [line, another] = lines.filter(candidate => saleLineMatchesSnapshot(candidate, source))
  return another ? undefined : line
}

async function linesOfSale(
  records: RecordWriter,
  businessId: number,
  saleId: unknown,
): Promise<ShopRecord[]> {
  const rows = await records.query<RecordRow>(
    `select * from sale_items where business_id = $1 and data->>'sale_id' = $2 and deleted_at is null`,
    [businessId, String(saleId)],
  )
  return rows.map(row => toRecord<'sale_items'>(row))
}

/** Refunded lines name their refund and the line that was sold; until both are here, the device keeps them. */
async function createRefundItems(records: RecordWriter, rows: NewRow[]): Promise<ShopRecord[]> {
  const items: NewRow[] = []
  for (const row of rows) {
    const refund = isServerId(row.refund_id)
      ? await findRecord(records, 'refunds', row.business_id, Number(row.refund_id))
      : undefined
    if (!refund)
      throw new Refusal(409, `Refund with local_id ${row.local_refund_id ?? row.refund_id} not found`)
    const place = { business_id: row.business_id, branch_id: refund.branch_id }
    const line = isServerId(row.sale_item_id) ? undefined : await findSaleLine(records, row, place)
    const sale_item_id = line?.id ?? row.sale_item_id ?? null
    if (!isServerId(sale_item_id) && (sale_item_id || row.local_sale_item_id))
      throw new Refusal(409, 'Could not resolve sale_item_id')
    items.push({ ...row, ...place, sale_item_id })
  }
  const created = await records.createAll(items)
  for (const lineId of new Set(created.map(item => item.sale_item_id).filter(isServerId)))
    await markRefunded(records, created[0]?.business_id ?? 0, Number(lineId))
  return created
}

/** Quantities keep their fractions, whose sums are not exact. */
const ROUNDING = 0.0001

/** How much of a line has come back, in all or up to one refunded item. */
async function refundedOf(records: RecordWriter, line: ShopRecord, lastId?: number): Promise<number> {
  const items = await records.query<{ quantity: unknown }>(
    `select data->'quantity' as quantity from refund_items
      where business_id = $1 and data->>'sale_item_id' = $2 and deleted_at is null and id <= coalesce($3, id)`,
    [line.business_id, String(line.id), lastId ?? null],
  )
  return items.reduce((sum, item) => sum + (readNumber(item.quantity) ?? 0), 0)
}

/** Two tills without a network may refund the same goods. The money is paid out, so both count and staff are told. */
async function findOverRefund(records: RecordWriter, item: ShopRecord): Promise<Conflict | undefined> {
  if (!isServerId(item.sale_item_id)) return undefined
  const line = await findRecord(records, 'sale_items', item.business_id, Number(item.sale_item_id))
  if (!line) return undefined
  const sold = readNumber(line.quantity) ?? 0
  const refunded = await refundedOf(records, line, item.id)
  if (refunded <= sold + ROUNDING) return undefined
  const sale = await findRecord(records, 'sales', item.business_id, Number(line.sale_id))
  return {
    stored: { sale_item_id: line.id, quantity: sold },
    wanted: { sale_item_id: line.id, refunded_quantity: refunded },
    storedAt: line.updated_at,
    message: `More of ${line.product_name ?? 'an item'} was refunded than bill ${sale?.sale_number} sold. Every refund was kept: please check the bill.`,
  }
}

export const refundItems: Effects = { create: createRefundItems, conflictOf: findOverRefund }

export const saleLines: Effects = {
  find: findSaleLine,
  // Each till knows only what it has refunded itself, so its "no" takes no mark away.
  change: (_records, _line, { is_refund, ...changes }) => (is_refund ? { ...changes, is_refund } : changes),
}

/** Two tills may each have refunded half of a line, so whether all of it came back is worked out here. */
async function markRefunded(records: RecordWriter, businessId: number, lineId: number): Promise<void> {
  const line = await findRecord(records, 'sale_items', businessId, lineId)
  if (!line || line.is_refund) return
  if ((await refundedOf(records, line)) < (readNumber(line.quantity) ?? 0) - ROUNDING) return
  await records.updateAll('sale_items', [{ record: line, changes: { is_refund: true } }])

  const lines = await linesOfSale(records, businessId, line.sale_id)
  const sold = lines.filter(
    other => !isExchangeReturn(other as Fields) && !isRefundLine({ item_code: other.item_code }),
  )
  const sale = await findRecord(records, 'sales', businessId, Number(line.sale_id))
  if (sale && !sale.is_refund && sold.every(other => other.is_refund))
    await records.updateAll('sales', [{ record: sale, changes: { is_refund: true } }])
}

const findToken: NonNullable<Effects['find']> = async (records, { token_id, token_number }, place) =>
  (await findAlike(records, 'exchange_tokens', place, token_id ? { token_id } : { token_number }))[0]

/** The first bill that redeems a token keeps it. A second one has been paid already, so it is only reported. */
export const exchangeTokens: Effects = {
  find: findToken,
  findTwin: (records, { token_id }, place) => findToken(records, { token_id }, place),
  change(_records, token, changes) {
    if (token.status !== 'completed') return changes
    const { status, new_bill_number, completed_at, ...others } = changes
    const isOtherBill = new_bill_number !== undefined && new_bill_number !== token.new_bill_number
    return isOtherBill ? null : others
  },
}
