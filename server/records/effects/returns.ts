import { readCents, sumOf } from '../../../common/money'
import { moveStock, takesStock } from '../../../common/products/stock'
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
  type ReturnSums,
  returnCounter,
  returnedQuantities,
  soldQuantityOf,
} from '../../../common/sale/returnValue'
import {
  hasCompleteSourceLine,
  type SourceLine,
  saleLineMatchesSnapshot,
} from '../../../common/sale/sourceLine'
import { plainText } from '../../../common/text/cleanText'
import { readNumber } from '../../../common/text/numbers'
import { readStoredList } from '../../../common/text/storedJson'
import { getGiftVoucherCodeFromLine } from '../../../common/vouchers/saleLines'
import type { Queries } from '../../database/database'
import { pauses } from '../../http/pauses'
import { Refusal } from '../../http/refusal'
import { findRecord, type RecordRow, readKnown, toRecords } from '../read'
import type { NewRow, RecordWriter } from '../write'
import type { Conflict, Effects, Fields, Place } from './effects'
import { isOfOtherBranch } from './find'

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
  const rows = await records.query<RecordRow>(
    `select * from sale_items where business_id = $1 and deleted_at is null and data->>'sale_id' in (
       select id::text from sales where business_id = $1 and ($2::bigint is null or branch_id = $2)
          and deleted_at is null and lower(data->>'sale_number') = $3)
      order by id`,
    [place.business_id, place.branch_id, plainText(sale_number) || null],
  )
  return toRecords<'sale_items'>(rows)
}

/** Parts of a bill never go over to another one. */
export const OF_SALE = `business_id = $1 and data->>'sale_id' = $2`

export async function linesOfSale(
  records: Queries,
  businessId: number,
  saleId: unknown,
  which: 'standing' | 'replaced' = 'standing',
): Promise<ShopRecord[]> {
  const lines = await readKnown(records, 'sale_items', OF_SALE, [businessId, String(saleId)])
  return lines.filter(({ deleted_at }) => !deleted_at === (which === 'standing'))
}

/** Refunded lines name their refund and the line that was sold; until both are here, the device keeps them. */
async function createRefundItems(records: RecordWriter, rows: NewRow[]): Promise<ShopRecord[]> {
  const items: NewRow[] = []
  const known = new Map<unknown, ShopRecord[]>()
  for (const row of rows) {
    const refund = isServerId(row.refund_id)
      ? await findRecord(records, 'refunds', row.business_id, Number(row.refund_id))
      : undefined
    if (!refund || isOfOtherBranch(refund, row))
      throw new Refusal(409, `Refund with local_id ${row.local_refund_id ?? row.refund_id} not found`)
    const place = { business_id: row.business_id, branch_id: refund.branch_id }
    const line = isServerId(row.sale_item_id) ? undefined : await findSaleLine(records, row, place, known)
    const sale_item_id = line?.id ?? row.sale_item_id ?? null
    const sold = isServerId(sale_item_id)
      ? await findRecord(records, 'sale_items', row.business_id, Number(sale_item_id))
      : undefined
    const isUnknown = !isServerId(sale_item_id) && (sale_item_id || row.local_sale_item_id)
    if (isUnknown || (sold && [refund, row].some(one => isOfOtherBranch(sold, one))))
      throw new Refusal(409, 'Could not resolve sale_item_id')
    // An edit may give its line another id, and then only this says what has come back.
    const goods = sold && {
      product_id: isServerId(sold.product_id) ? sold.product_id : null,
      product_name: sold.product_name,
    }
    items.push({ ...row, ...place, sale_item_id, ...goods })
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
  const refunds = await readKnown(
    records,
    'refund_items',
    `business_id = $1 and data->>'sale_item_id' in (select id::text from sale_items where ${OF_SALE})`,
    [last.business_id, String(saleId)],
  )
  return refunds.filter(({ id, deleted_at }) => !deleted_at && id <= last.id)
}

export const productsOf = (token: Fields) => readStoredList<EarlierReturn>(token.products)

/** What a token asks for its goods. */
const askedCentsOf = (token: Fields) =>
  Math.max(
    ...[token.amount, token.exchange_value].map(readCents),
    sumOf(productsOf(token), ({ line_total }) => readCents(line_total)),
  )

/** The exchange tokens of a bill once this record was stored. */
async function tokensUpTo(queries: Queries, last: Reference, saleId: unknown): Promise<Fields[]> {
  const tokens = await readKnown(queries, 'exchange_tokens', OF_SALE, [last.business_id, String(saleId)])
  return tokens.filter(({ id, deleted_at }) => !deleted_at && id <= last.id)
}

/** What had come back of a bill once this record was stored, also of lines that an edit has replaced since. */
export async function returnsUpTo(
  records: Queries,
  last: ShopRecord,
  saleId: unknown,
): Promise<EarlierReturn[]> {
  const returns = await refundsUpTo(records, last, saleId)
  const pause = pauses()
  for (const token of await tokensUpTo(records, last, saleId)) {
    if (returns.length > MOST_RETURNED) break
    for (const one of productsOf(token)) returns.push(one)
    await pause()
  }
  return returns
}

/** Far more than any bill has sold. */
const MOST_RETURNED = 50_000

type Sums = ReturnSums<ShopRecord>
export type Goods = Awaited<ReturnType<typeof readGoods>>

const priceOf = (line: ShopRecord) => lineValueCents(line) / soldQuantityOf(line)

/** Where no line is named, the dearest come back first: one piece of several prices pays for one exchange. */
function byPrice(lines: ShopRecord[]): ShopRecord[] {
  const prices = new Map(lines.map(line => [line, priceOf(line)]))
  return [...prices].sort(([, a], [, b]) => b - a).map(([line]) => line)
}

/** What came back of a bill at once: by one line of a refund, or for a token. */
interface Return {
  id: unknown
  back: Sums
  /** What a token asks for it. What a refund does is read from the lines. */
  askedCents: number
  /** What was given for it, less what tills may have rounded. */
  givenCents: number
  isRefund?: boolean
}

/** The lines of a bill and all that came back of it: read once for all tokens of the bill. */
export async function readGoods(records: Queries, business_id: number, saleId: unknown, order = byPrice) {
  const latest = { business_id, id: Number.MAX_SAFE_INTEGER }
  const lines = await linesOfSale(records, business_id, saleId)
  const counter = returnCounter(order(lines))
  const inShort = (token: Fields): Return => {
    const askedCents = askedCentsOf(token)
    const givenCents = token.status === 'cancelled' ? 0 : askedCents - ROUNDED_CENTS
    return { id: token.id, back: counter.sumUp(productsOf(token)), askedCents, givenCents }
  }
  const returned = new Returned()
  const pause = pauses()
  for (const one of await refundsUpTo(records, latest, saleId)) {
    returned.add({
      ...{ id: one.id, back: counter.sumUp([one]), isRefund: true },
      ...{ askedCents: 0, givenCents: Math.max(0, readCents(one.line_total)) - ROUNDED_CENTS },
    })
    await pause()
  }
  for (const token of await tokensUpTo(records, latest, saleId)) {
    returned.add(inShort(token))
    await pause()
  }
  return { lines, counter, inShort, returned }
}

/** Its sums follow each change: a bill may have many tokens, and each of them thousands of goods. */
class Returned {
  readonly sums: Sums = new Map()
  readonly refundSums: Sums = new Map()
  askedCents = 0
  givenCents = 0
  private readonly counted = new Set<Return>()
  private readonly all = new Map<unknown, Return>()

  /** From now on only what had come back before the refund or token of that id. */
  goBefore(id: number): void {
    for (const one of this.all.values()) this.count(one, Number(one.id) < id)
  }

  remove(id: unknown): void {
    const one = this.all.get(id)
    if (one) this.count(one, false)
  }

  add(one: Return): void {
    this.all.set(one.id, one)
    this.count(one)
  }

  private count(one: Return, isIn = true): void {
    if (this.counted.has(one) === isIn) return
    if (isIn) this.counted.add(one)
    else this.counted.delete(one)
    const times = isIn ? 1 : -1
    addTo(this.sums, one.back, times)
    if (one.isRefund) addTo(this.refundSums, one.back, times)
    this.askedCents += times * one.askedCents
    this.givenCents += times * one.givenCents
  }
}

function addTo(sums: Sums, back: Sums, times = 1): Sums {
  for (const [takers, quantity] of back) sums.set(takers, (sums.get(takers) ?? 0) + times * quantity)
  return sums
}

export const editedAndReturned = ({ sale_number }: ShopRecord) =>
  `Bill ${sale_number} was edited at one till while goods of it were taken back at another. Both stand: please check the bill, its payment and the stock.`

/** Finds the lines that returns may name. A bill that was edited often has very many others. */
export function mayBeNamedBy(returns: readonly EarlierReturn[]): (line: ShopRecord) => boolean {
  const localIds = new Set(returns.map(one => String(one.local_sale_item_id ?? one.sale_item_local_id)))
  const ids = new Set(returns.map(one => Number(one.sale_item_id)))
  return line => localIds.has(String(line.local_id)) || ids.has(Number(line.server_id ?? line.id))
}

/** A bill with all that is asked of what came back of it. */
async function readReturnedBill(
  records: Queries,
  businessId: number,
  saleId: unknown,
  mayBeNamed: (line: ShopRecord) => boolean,
) {
  const sale = isServerId(saleId) && (await findRecord(records, 'sales', businessId, Number(saleId)))
  if (!sale) return undefined
  const replaced = await linesOfSale(records, businessId, sale.id, 'replaced')
  const { isNamed: isReplaced } = returnCounter(replaced.filter(mayBeNamed))
  return { sale, isReplaced, ...(await readGoods(records, businessId, sale.id, lines => lines)) }
}

/**
 * Two tills without a network may take the same goods back. The customer has left, so both count and staff are told. Each
 * bill is read once for all that came back of it.
 */
export async function findOverReturns(
  records: Queries,
  created: readonly ShopRecord[],
  billIdOf: (records: Queries, one: ShopRecord) => Promise<unknown>,
  goodsOf: (one: ShopRecord) => readonly EarlierReturn[],
): Promise<(Conflict | undefined)[]> {
  const bills = new Map<unknown, Awaited<ReturnType<typeof readReturnedBill>>>()
  const conflicts = []
  const mayBeNamed = mayBeNamedBy(created.flatMap(goodsOf))
  const pause = pauses()
  for (const one of created) {
    await pause()
    const saleId = await billIdOf(records, one)
    if (!bills.has(saleId))
      bills.set(saleId, await readReturnedBill(records, one.business_id, saleId, mayBeNamed))
    const bill = bills.get(saleId)
    conflicts.push(bill && findOverReturn(bill, one, goodsOf(one)))
  }
  return conflicts
}

function findOverReturn(
  bill: NonNullable<Awaited<ReturnType<typeof readReturnedBill>>>,
  created: ShopRecord,
  goods: readonly EarlierReturn[],
): Conflict | undefined {
  const { sale, counter, returned } = bill
  const isReplaced = goods.some(bill.isReplaced)
  returned.goBefore(created.id)
  counter.count(addTo(new Map(returned.sums), counter.sumUp(goods)))
  for (const one of goods) {
    const { line, returned: quantity } = counter.soldAs(one) ?? {}
    const sold = line ? soldQuantityOf(line) : 0
    const back = moveStock(quantity ?? readNumber(one.quantity) ?? 0, 0)
    if (back <= sold + QUANTITY_ROUNDING) continue
    return {
      stored: { sale_item_id: line?.id, quantity: sold },
      wanted: { sale_item_id: line?.id, refunded_quantity: back },
      storedAt: (line ?? sale).updated_at,
      message: isReplaced
        ? editedAndReturned(sale)
        : `More of ${line?.product_name ?? one.product_name ?? 'an item'} was refunded or exchanged than bill ${sale.sale_number} sold. Everything was kept: please check the bill.`,
    }
  }
  return isReplaced
    ? { stored: {}, wanted: {}, storedAt: sale.updated_at, message: editedAndReturned(sale) }
    : undefined
}

/** Tills round each line to the cent. */
export const ROUNDED_CENTS = 100

/** Goods may bear a code, too. */
export const sellsVoucher = (line: Fields) => Boolean(getGiftVoucherCodeFromLine(line)) && !takesStock(line)

/** What the goods of a token cost on their bill, as far as what came back before has not asked for it. */
export function returnedCents({ back }: Return, { counter, returned }: Goods): number {
  const worthOf = (sums: Sums) =>
    sumOf(counter.count(sums), ({ line, returned: quantity }) => {
      // A voucher may have been spent already.
      if (quantity <= 0 || sellsVoucher(line)) return 0
      const sold = soldQuantityOf(line)
      return Math.max(0, partOf(lineValueCents(line), sold, 0, Math.min(sold, quantity)))
    })
  // The cheap one of two equal goods has asked for less than the dearest.
  const asked = worthOf(returned.refundSums) + returned.askedCents
  const spent = Math.min(worthOf(returned.sums), asked)
  return Math.min(worthOf(back), worthOf(addTo(new Map(returned.sums), back)) - spent)
}

export const refundItems: Effects = {
  create: createRefundItems,
  conflictsOf: (records, items) => findOverReturns(records, items, saleIdOf, item => [item]),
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
  const { soldAs } = returnCounter(lines)
  const taken = new Map<ShopRecord | undefined, unknown>()
  const pause = pauses()
  for (const token of tokens) {
    for (const one of productsOf(token)) {
      const line = soldAs(one)?.line
      taken.set(line, taken.get(line) ?? token.token_id)
    }
    await pause()
  }
  await records.updateAll(
    'sale_items',
    lines
      // What was handed in keeps the token that it was paid with.
      .filter(line => taken.has(line) && !isExchangedLine(line) && !isBillExchangeReturnLine(line))
      .map(record => ({ record, changes: { is_exchange: true, exchange_token_id: taken.get(record) } })),
  )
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
