import { isDeepStrictEqual } from 'node:util'
import { sumOf } from '../../../common/money'
import { isServerId } from '../../../common/records/ids'
import type { ShopRecord } from '../../../common/records/kinds'
import { isExchangeReturn, isRefundLine } from '../../../common/sale/lineKinds'
import {
  type EarlierReturn,
  isBillExchangeReturnLine,
  isExchangedLine,
  isReturnOf,
  isSameGoods,
  lineValueCents,
  partOf,
  QUANTITY_ROUNDING,
  returnedQuantities,
  soldQuantityOf,
} from '../../../common/sale/returnValue'
import {
  hasCompleteSourceLine,
  type SourceLine,
  saleLineMatchesSnapshot,
} from '../../../common/sale/sourceLine'
import { readNumber } from '../../../common/text/numbers'
import { readStoredList } from '../../../common/text/storedJson'
import type { Queries } from '../../database/database'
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

export async function linesOfSale(
  records: Queries,
  businessId: number,
  saleId: unknown,
  which: 'standing' | 'replaced' = 'standing',
): Promise<ShopRecord[]> {
  const rows = await records.query<RecordRow>(
    `select * from sale_items where business_id = $1 and data->>'sale_id' = $2 and (deleted_at is null) = $3`,
    [businessId, String(saleId), which === 'standing'],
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
  const lastOfSale = new Map<unknown, ShopRecord>()
  for (const item of created) lastOfSale.set(await saleIdOf(records, item), item)
  for (const [saleId, last] of lastOfSale) await markRefunded(records, last, saleId)
  return created
}

/** Also when an edit has replaced the line that was refunded. */
async function saleIdOf(records: Queries, item: ShopRecord): Promise<unknown> {
  const [line] = await records.query<{ sale_id: unknown }>(
    `select data->'sale_id' as sale_id from sale_items where business_id = $1 and id = $2`,
    [item.business_id, isServerId(item.sale_item_id) ? item.sale_item_id : null],
  )
  return line?.sale_id
}

/** What had been refunded of a bill once this record was stored. */
export async function refundsUpTo(
  records: Queries,
  last: ShopRecord,
  saleId: unknown,
): Promise<EarlierReturn[]> {
  const rows = await records.query<{ data: Fields }>(
    `select item.data from sale_items line
       join refund_items item on item.business_id = $1 and item.data->>'sale_item_id' = line.id::text
      where line.business_id = $1 and line.data->>'sale_id' = $2 and item.deleted_at is null and item.id <= $3`,
    [last.business_id, String(saleId), last.id],
  )
  return rows.map(({ data }) => data)
}

export const productsOf = (token: Fields) => readStoredList<EarlierReturn>(token.products)

/** The exchange tokens of a bill once this record was stored. */
export async function tokensUpTo(queries: Queries, last: ShopRecord, saleId: unknown): Promise<Fields[]> {
  const rows = await queries.query<{ id: number; data: Fields }>(
    `select id, data from exchange_tokens
      where business_id = $1 and data->>'sale_id' = $2 and deleted_at is null and id <= $3`,
    [last.business_id, String(saleId), last.id],
  )
  return rows.map(({ id, data }) => ({ ...data, id }))
}

/** What had come back of a bill once this record was stored, also of lines that an edit has replaced since. */
export async function returnsUpTo(
  records: Queries,
  last: ShopRecord,
  saleId: unknown,
): Promise<EarlierReturn[]> {
  const tokens = await tokensUpTo(records, last, saleId)
  return [...(await refundsUpTo(records, last, saleId)), ...tokens.flatMap(productsOf)]
}

export const editedAndReturned = ({ sale_number }: ShopRecord) =>
  `Bill ${sale_number} was edited at one till while goods of it were taken back at another. Both stand: please check the bill, its payment and the stock.`

/**
 * Two tills without a network may take the same goods back. The customer has left, so both count and staff are told. The
 * goods of a token that `waits` for its bill don't count yet.
 */
export async function findOverReturn(
  records: Queries,
  created: ShopRecord,
  saleId: unknown,
  goods: readonly EarlierReturn[],
  waits = false,
): Promise<Conflict | undefined> {
  const sale = isServerId(saleId) && (await findRecord(records, 'sales', created.business_id, Number(saleId)))
  if (!sale) return undefined
  const replaced = await linesOfSale(records, sale.business_id, sale.id, 'replaced')
  if (goods.some(one => replaced.some(line => isReturnOf(line, one))))
    return { stored: {}, wanted: {}, storedAt: sale.updated_at, message: editedAndReturned(sale) }
  const lines = await linesOfSale(records, sale.business_id, sale.id)
  const earlier = await returnsUpTo(records, created, sale.id)
  const returned = returnedQuantities(lines, waits ? [...earlier, ...goods] : earlier)
  for (const one of goods) {
    const position = positionOf(lines, one)
    const line = lines[position]
    const sold = line ? soldQuantityOf(line) : 0
    const back = returned[position] ?? readNumber(one.quantity) ?? 0
    if (back <= sold + QUANTITY_ROUNDING) continue
    return {
      stored: { sale_item_id: line?.id, quantity: sold },
      wanted: { sale_item_id: line?.id, refunded_quantity: back },
      storedAt: (line ?? sale).updated_at,
      message: `More of ${line?.product_name ?? one.product_name ?? 'an item'} was refunded or exchanged than bill ${sale.sale_number} sold. Everything was kept: please check the bill.`,
    }
  }
  return undefined
}

/** Tills round each line to the cent. */
export const ROUNDED_CENTS = 100

/**
 * What the goods of a token cost on their bill, as far as nothing else among `all` that came back was the same ones. Where
 * no line is named, the dearest come back first: one piece of several prices pays for one exchange.
 */
export function returnedCents(
  token: Fields,
  lines: readonly ShopRecord[],
  all: readonly EarlierReturn[],
): number {
  const priceOf = (line: ShopRecord) => lineValueCents(line) / soldQuantityOf(line)
  const dearestFirst = [...lines].sort((a, b) => priceOf(b) - priceOf(a))
  const worthOf = (returns: readonly EarlierReturn[]) => {
    const returned = returnedQuantities(dearestFirst, returns)
    return sumOf([...dearestFirst.entries()], ([position, line]) => {
      const sold = soldQuantityOf(line)
      return Math.max(0, partOf(lineValueCents(line), sold, 0, Math.min(sold, returned[position] ?? 0)))
    })
  }
  const others = [...all]
  for (const one of productsOf(token)) {
    const position = others.findIndex(other => isDeepStrictEqual(other, one))
    if (position >= 0) others.splice(position, 1)
  }
  return worthOf(all) - worthOf(others)
}

export const refundItems: Effects = {
  create: createRefundItems,
  conflictOf: async (records, item) => findOverReturn(records, item, await saleIdOf(records, item), [item]),
}

/** What was sold changes with its bill, which keeps what stood there. */
export const saleLines: Effects = {
  find: findSaleLine,
  create: async () => {
    throw new Refusal(409, 'The lines of a bill are stored with it')
  },
  // Whether it came back is read from the refunds and tokens.
  change: (_records, _line, { deleted_at }) => (deleted_at ? { deleted_at } : {}),
}

/** Tills take nothing more back of a line whose goods have a token. */
export async function markExchanged(
  records: RecordWriter,
  token: ShopRecord,
  saleId: unknown,
): Promise<void> {
  const lines = await linesOfSale(records, token.business_id, saleId)
  const taken = productsOf(token).map(one => lines[positionOf(lines, one)])
  const changes = { is_exchange: true, exchange_token_id: token.token_id }
  await records.updateAll(
    'sale_items',
    lines
      // What was handed in keeps the token that it was paid with.
      .filter(line => taken.includes(line) && !isExchangedLine(line) && !isBillExchangeReturnLine(line))
      .map(record => ({ record, changes })),
  )
}

/** Older tills name no line. */
function positionOf(lines: readonly ShopRecord[], one: EarlierReturn): number {
  const own = lines.findIndex(line => isReturnOf(line, one))
  return own >= 0 ? own : lines.findLastIndex(line => isSameGoods(line, one))
}

/**
 * Two tills may each have refunded half of a line, one before an edit and one after it, so whether all of it came back
 * is worked out here.
 */
async function markRefunded(records: RecordWriter, last: ShopRecord, saleId: unknown): Promise<void> {
  const sale = isServerId(saleId) && (await findRecord(records, 'sales', last.business_id, Number(saleId)))
  if (!sale) return
  const lines = await linesOfSale(records, sale.business_id, sale.id)
  const refunded = returnedQuantities(lines, await refundsUpTo(records, last, sale.id))
  const whole = lines.filter((line, position) => {
    const back = refunded[position] ?? 0
    return !line.is_refund && back > 0 && back >= soldQuantityOf(line) - QUANTITY_ROUNDING
  })
  if (whole.length === 0) return
  const changes = { is_refund: true }
  await records.updateAll(
    'sale_items',
    whole.map(record => ({ record, changes })),
  )

  const sold = lines.filter(
    line => !isExchangeReturn(line as Fields) && !isRefundLine({ item_code: line.item_code }),
  )
  if (!sale.is_refund && sold.every(line => line.is_refund || whole.includes(line)))
    await records.updateAll('sales', [{ record: sale, changes }])
}
