import { readCents, sumOf } from '../../../common/money'
import { isServerId } from '../../../common/records/ids'
import type { ShopRecord } from '../../../common/records/kinds'
import { isExchangeReturn, isRefundLine } from '../../../common/sale/lineKinds'
import {
  type EarlierReturn,
  isBillExchangeReturnLine,
  isExchangedLine,
  lineValueCents,
  partOf,
  QUANTITY_ROUNDING,
  returnedQuantities,
  returnFinder,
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
  known = new Map<unknown, ShopRecord[]>(),
): Promise<ShopRecord | undefined> {
  if (!hasCompleteSourceLine(data)) return undefined
  const { source_sale_number: sale_number } = data
  const lines = known.get(sale_number) ?? (await linesOfNumber(records, place, sale_number))
  known.set(sale_number, lines)
  const source = data.source_line as SourceLine // `hasCompleteSourceLine` has looked at it
  const [line, another] = lines.filter(candidate => saleLineMatchesSnapshot(candidate, source))
  return another ? undefined : line
}

async function linesOfNumber(records: RecordWriter, place: Place, sale_number: unknown) {
  const sales = await findAlike(records, 'sales', place, { sale_number })
  return (await Promise.all(sales.map(sale => linesOfSale(records, sale.business_id, sale.id)))).flat()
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
  const known = new Map<unknown, ShopRecord[]>()
  for (const row of rows) {
    const refund = isServerId(row.refund_id)
      ? await findRecord(records, 'refunds', row.business_id, Number(row.refund_id))
      : undefined
    if (!refund)
      throw new Refusal(409, `Refund with local_id ${row.local_refund_id ?? row.refund_id} not found`)
    const place = { business_id: row.business_id, branch_id: refund.branch_id }
    const line = isServerId(row.sale_item_id) ? undefined : await findSaleLine(records, row, place, known)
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

type Reference = Pick<ShopRecord, 'business_id' | 'id'>

/** What had been refunded of a bill once this record was stored. */
async function refundsUpTo(records: Queries, last: Reference, saleId: unknown): Promise<EarlierReturn[]> {
  const rows = await records.query<{ id: number; data: Fields }>(
    `select item.id, item.data from sale_items line
       join refund_items item on item.business_id = $1 and item.data->>'sale_item_id' = line.id::text
      where line.business_id = $1 and line.data->>'sale_id' = $2 and item.deleted_at is null and item.id <= $3`,
    [last.business_id, String(saleId), last.id],
  )
  return rows.map(({ id, data }) => ({ ...data, id }))
}

export const productsOf = (token: Fields) => readStoredList<EarlierReturn>(token.products)

/** What a token asks for its goods. */
export const askedCentsOf = (token: Fields) =>
  Math.max(
    ...[token.amount, token.exchange_value].map(readCents),
    sumOf(productsOf(token), ({ line_total }) => readCents(line_total)),
  )

/** The exchange tokens of a bill once this record was stored. */
async function tokensUpTo(queries: Queries, last: Reference, saleId: unknown): Promise<Fields[]> {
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

export type Goods = Pick<Awaited<ReturnType<typeof readGoods>>, 'lines' | 'refunds' | 'tokens'>

/** The lines of a bill and all that came back of it, each with its id: read once for all tokens of the bill. */
export async function readGoods(records: Queries, business_id: number, saleId: unknown) {
  const latest = { business_id, id: Number.MAX_SAFE_INTEGER }
  const lines = await linesOfSale(records, business_id, saleId)
  const tokens = await tokensUpTo(records, latest, saleId)
  const inShort = shortener(lines)
  return { lines, refunds: await refundsUpTo(records, latest, saleId), tokens: tokens.map(inShort), inShort }
}

/** A token may name thousands of goods: only those on the bill count, in one sum for each line and for the same goods. */
function shortener(lines: readonly ShopRecord[]) {
  const { namedBy, alike } = returnFinder(lines.map(line => ({ line })))
  return (token: Fields): Fields & { askedCents: number } => {
    const sums = new Map<unknown, EarlierReturn>()
    for (const one of productsOf(token)) {
      const same = alike(one)
      const key = namedBy(one)[0] ?? (same.length > 0 && same)
      const former = sums.get(key)
      const quantity = (readNumber(former?.quantity) ?? 0) + (readNumber(one.quantity) ?? 0)
      if (key) sums.set(key, { ...(former ?? one), quantity })
    }
    return { ...token, askedCents: askedCentsOf(token), products: [...sums.values()] }
  }
}

/** With what had come back before the refund or token of that id. */
export function goodsBefore({ lines, refunds, tokens }: Goods, id: number): Goods {
  const isEarlier = (one: Fields) => Number(one.id) < id
  return { lines, refunds: refunds.filter(isEarlier), tokens: tokens.filter(isEarlier) }
}

const returnsOf = ({ refunds, tokens }: Goods) => [...refunds, ...tokens.flatMap(productsOf)]

export const editedAndReturned = ({ sale_number }: ShopRecord) =>
  `Bill ${sale_number} was edited at one till while goods of it were taken back at another. Both stand: please check the bill, its payment and the stock.`

/** A bill with all that is asked of what came back of it: read once for many of them. */
export async function readReturnedBill(records: Queries, businessId: number, saleId: unknown) {
  const sale = isServerId(saleId) && (await findRecord(records, 'sales', businessId, Number(saleId)))
  if (!sale) return undefined
  const replaced = await linesOfSale(records, businessId, sale.id, 'replaced')
  return { sale, replaced, ...(await readGoods(records, businessId, sale.id)) }
}

/**
 * Two tills without a network may take the same goods back. The customer has left, so both count and staff are told. The
 * goods of a token that `waits` for its bill don't count yet.
 */
export function findOverReturn(
  bill: Awaited<ReturnType<typeof readReturnedBill>>,
  created: ShopRecord,
  goods: readonly EarlierReturn[],
  waits = false,
): Conflict | undefined {
  if (!bill) return undefined
  const { sale, lines } = bill
  if (isAnyNamed(bill.replaced, goods))
    return { stored: {}, wanted: {}, storedAt: sale.updated_at, message: editedAndReturned(sale) }
  const earlier = returnsOf(goodsBefore(bill, created.id + 1))
  const returned = returnedQuantities(lines, waits ? [...earlier, ...goods] : earlier)
  const positionOf = positionsIn(lines)
  for (const one of goods) {
    const position = positionOf(one)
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
 * What the goods of a token cost on their bill, as far as what came back before has not asked for it. Where no line is
 * named, the dearest come back first: one piece of several prices pays for one exchange.
 */
export function returnedCents(token: Fields, before: Goods): number {
  const priceOf = (line: ShopRecord) => lineValueCents(line) / soldQuantityOf(line)
  const dearestFirst = [...before.lines].sort((a, b) => priceOf(b) - priceOf(a))
  const worthOf = (returns: readonly EarlierReturn[]) => {
    const returned = returnedQuantities(dearestFirst, returns)
    return sumOf([...dearestFirst.entries()], ([position, line]) => {
      const sold = soldQuantityOf(line)
      return Math.max(0, partOf(lineValueCents(line), sold, 0, Math.min(sold, returned[position] ?? 0)))
    })
  }
  const [own, others] = [productsOf(token), returnsOf(before)]
  // The cheap one of two equal goods has asked for less than the dearest.
  const asked = worthOf(before.refunds) + sumOf(before.tokens, ({ askedCents }) => askedCents)
  return Math.min(worthOf(own), worthOf([...others, ...own]) - Math.min(worthOf(others), asked))
}

export const refundItems: Effects = {
  create: createRefundItems,
  async conflictsOf(records, items) {
    const bills = new Map<unknown, Awaited<ReturnType<typeof readReturnedBill>>>()
    const conflicts = []
    for (const item of items) {
      const saleId = await saleIdOf(records, item)
      if (!bills.has(saleId)) bills.set(saleId, await readReturnedBill(records, item.business_id, saleId))
      conflicts.push(findOverReturn(bills.get(saleId), item, [item]))
    }
    return conflicts
  },
}

/** What was sold changes with its bill, which keeps what stood there. */
export const saleLines: Effects = {
  find: (records, data, place) => findSaleLine(records, data, place),
  create: async () => {
    throw new Refusal(409, 'The lines of a bill are stored with it')
  },
  // Whether it came back is read from the refunds and tokens.
  change: (_records, _line, { deleted_at }) => (deleted_at ? { deleted_at } : {}),
}

/** Tills take nothing more back of a line whose goods have a token. */
export async function markExchanged(
  records: RecordWriter,
  tokens: readonly ShopRecord[],
  lines: readonly ShopRecord[],
): Promise<void> {
  const positionOf = positionsIn(lines)
  const taken = new Map<ShopRecord | undefined, unknown>()
  for (const token of tokens)
    for (const one of productsOf(token)) {
      const line = lines[positionOf(one)]
      taken.set(line, taken.get(line) ?? token.token_id)
    }
  await records.updateAll(
    'sale_items',
    lines
      // What was handed in keeps the token that it was paid with.
      .filter(line => taken.has(line) && !isExchangedLine(line) && !isBillExchangeReturnLine(line))
      .map(record => ({ record, changes: { is_exchange: true, exchange_token_id: taken.get(record) } })),
  )
}

export const isAnyNamed = (lines: readonly ShopRecord[], returns: readonly EarlierReturn[]) => {
  const { namedBy } = returnFinder(lines.map(line => ({ line })))
  return returns.some(one => namedBy(one).length > 0)
}

function positionsIn(lines: readonly ShopRecord[]): (one: EarlierReturn) => number {
  const { namedBy, alike } = returnFinder(lines.map((line, position) => ({ line, position })))
  // Older tills name no line.
  return one => (namedBy(one)[0] ?? alike(one).at(-1))?.position ?? -1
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
  const whole = new Set(
    lines.filter((line, position) => {
      const back = refunded[position] ?? 0
      return !line.is_refund && back > 0 && back >= soldQuantityOf(line) - QUANTITY_ROUNDING
    }),
  )
  if (whole.size === 0) return
  const changes = { is_refund: true }
  await records.updateAll(
    'sale_items',
    [...whole].map(record => ({ record, changes })),
  )

  const sold = lines.filter(
    line => !isExchangeReturn(line as Fields) && !isRefundLine({ item_code: line.item_code }),
  )
  if (!sale.is_refund && sold.every(line => line.is_refund || whole.has(line)))
    await records.updateAll('sales', [{ record: sale, changes }])
}
