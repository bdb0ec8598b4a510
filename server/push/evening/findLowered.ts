import { formatRupeesCompact, sumOf, toCents } from '../../../common/money'
import { stockOf } from '../../../common/products/summary'
import type { ShopRecord } from '../../../common/records/kinds'
import { isReportableSale } from '../../../common/sale/classification'
import { isRefundLine } from '../../../common/sale/lineKinds'
import { soldQuantityOf, unitPriceOf } from '../../../common/sale/returnValue'
import { readNumber } from '../../../common/text/numbers'
import type { Queries } from '../../database/database'
import type { Fields } from '../../records/effects/effects'
import { type FormerName, fullNameOf } from '../../records/effects/formerPrice'
import { findOrderOf } from '../../records/effects/intoDrawers'
import { isListed } from '../../records/effects/listed'
import {
  farFrom,
  findFarLowering,
  findLowering,
  isRecent,
  LOWERED_TO,
  type Lowering,
  type PriceDrop,
  raisedBy,
  readDrops,
} from '../../records/effects/priceDrops'
import { ROUNDED_CENTS } from '../../records/effects/returns'
import { type RecordRow, toRecord } from '../../records/read'
import { type BookedOut, bookedOut, wordsOfGoods } from './findDeleted'
import { isSameName } from './findOpened'
import {
  BILL_OF_LINE,
  goodsCents,
  hasJustLeft,
  isWithin,
  type Span,
  type Stray,
  type Strays,
  withFormerName,
} from './strays'

interface Sold {
  no: number
  /** When its price was agreed. */
  at: string
  isOrdered: boolean
  price: number
  quantity: number
}

/** Lines that bills have sold of a product. */
async function soldLines(queries: Queries, productId: number, ...span: Span): Promise<Sold[]> {
  const rows = await queries.query<RecordRow & { bill: Fields; sold_no: number; changed_at: Date }>(
    `select line.*, bill.created_no as sold_no, bill.data || jsonb_build_object(
              'business_id', bill.business_id, 'id', bill.id, 'local_id', bill.local_id) as bill
       from sale_items line
       join ${BILL_OF_LINE}
      where line.business_id = $1 and line.deleted_at is null and line.data->>'product_id' = $4
        and line.change_no > $2 and bill.created_no > $2 and bill.created_no <= $3`,
    [...span, String(productId)],
  )
  const sold: Sold[] = []
  for (const { data, bill, sold_no, changed_at } of rows) {
    if (isRefundLine(data) || !isReportableSale({ ...bill, total_amount: 1 })) continue
    const order = bill.original_bill_data ? undefined : await findOrderOf(queries, bill)
    sold.push({
      no: sold_no,
      at: (order?.created_at ?? changed_at).toISOString(),
      isOrdered: Boolean(order),
      // What is less than the price of that day is told by itself, but for what was ordered on another.
      price: Math.max(unitPriceOf(data), (!order && readNumber(data.shelf_price)) || 0),
      quantity: soldQuantityOf(data),
    })
  }
  return sold
}

/**
 * What was sold while somebody had lowered its price for some hours or days: no report shows that it was ever another. It
 * is told once the price is raised again; where it was lowered very far, as soon as something is sold.
 */
export async function findLowered(queries: Queries, span: Span): Promise<Strays[]> {
  const [businessId, afterNo, untilNo] = span
  const rows = await queries.query<RecordRow>(
    `select * from products where business_id = $1 and change_no > $2
        and (jsonb_path_exists(data->'price_drops', '$[*] ? (@.by > 0)') or data->>'former_name' is not null) order by id`,
    [businessId, afterNo],
  )
  // Whatever was called otherwise months ago is known by its name.
  const isRenamed = ({ data }: RecordRow) =>
    isRecent({ day: String(Object(data.former_name).at ?? '') }, new Date())
  const booked = await bookedOut(
    queries,
    businessId,
    rows.filter(isRenamed).map(({ id }) => id),
  )
  const taken: Stray[] = []
  const renamed: Stray[] = []
  const madeCheap: Stray[] = []
  for (const row of rows) {
    const product = toRecord<'products'>(row)
    const hidden = hiddenGoods(span, product, booked.get(row.id))
    if (hidden) (hidden.sent_by === Object(product.former_name).by ? renamed : madeCheap).push(hidden)
    const drops = readDrops(product).filter(drop => drop.raised_no || isRecent(drop, new Date()))
    const open = drops.filter(({ by, raised_no }) => by && !raised_no)
    const isFar = farFrom({ by: 0, low: Math.min(...open.map(({ low }) => low)), parts: open })
    const lowered = drops.filter(({ by, raised_no }) => by && (raised_no || isFar))
    if (lowered.length === 0) continue
    // What was raised before was told then, but for what comes late.
    const news = lowered.filter(({ raised_no = untilNo }) => raised_no > afterNo)
    const since = Math.min(afterNo, ...news.map(({ no }) => no))
    const sold = (await soldLines(queries, row.id, businessId, since, untilNo)).flatMap(line => {
      const lowering = findLowering(dropsAt(line, drops), line.price, line.no)
      return lowering ? [{ ...line, ...lowering, far: farFrom(lowering) }] : []
    })
    const known = isRenamed(row) ? withFormerName(product, Object(product.former_name)) : product
    for (const by of new Set(sold.map(line => line.by))) {
      const own = sold.filter(line => line.by === by)
      taken.push(...farLowered(span, known, own), ...raisedAgain(span, product, own))
    }
  }
  return [
    { title: 'Sold at a lowered price', done: 'lowered', taken },
    { title: 'Please check', done: 'renamed', taken: renamed },
    { title: 'Please check', done: 'lowered', taken: madeCheap },
  ]
}

/** Those of its price when it was sold come first, the latest before others. Tills may not have heard that it was raised. */
function dropsAt({ no, at, isOrdered }: Sold, drops: readonly PriceDrop[]): PriceDrop[] {
  const lowered = drops
    .filter(({ no: since, day, known_until }) => since < no && day <= at && at <= (known_until || at))
    .toReversed()
  const isLow = ({ raised_no = no }: PriceDrop) => !isOrdered && raised_no >= no
  const others = lowered.filter(drop => !isLow(drop)).toSorted((one, other) => other.low - one.low)
  return [...lowered.filter(isLow), ...others]
}

type LowSold = Sold & Lowering & { far: number | undefined }

/** The owner hears of it once, and may leave it so. */
function farLowered([, afterNo]: Span, product: ShopRecord, sold: LowSold[]): Stray[] {
  const lossOfFar = (lines: LowSold[]) =>
    lossOf(
      product,
      lines.flatMap(line => (line.far ? [{ ...line, before: line.far }] : [])),
      'was',
    )
  const earlier = sold.filter(({ far, no }) => far && no <= afterNo)
  const told = lossOfFar(earlier).length > 0 ? earlier : []
  const isKnown = ({ parts, low }: LowSold) =>
    told.some(one => {
      const same = parts.find(part => part.price > Math.max(low, one.low))
      return (
        low > one.low * LOWERED_TO && same?.no === one.parts[0]?.no && one.no > Number(same?.back_no ?? 0)
      )
    })
  return lossOfFar(sold.filter(line => line.no > afterNo && !isKnown(line)))
}

/** It may be raised little by little. */
function raisedAgain([, afterNo, untilNo]: Span, product: ShopRecord, sold: LowSold[]): Stray[] {
  const lines = sold.flatMap(line => {
    const priceAt = (until: number) =>
      raisedBy(
        line.low,
        line.parts.filter(({ raised_no = Number.POSITIVE_INFINITY }) => raised_no <= until),
      )
    const told = line.no > afterNo ? line.low : priceAt(afterNo)
    const before = priceAt(untilNo)
    return !line.far && fifthsOf(line.low, before) > fifthsOf(line.low, told) ? [{ ...line, before }] : []
  })
  return lossOf(product, lines, isListed('products', product) ? 'now at' : 'was')
}

/** How often a fifth was taken off a price. */
const fifthsOf = (low: number, before: number) =>
  Math.floor(Math.log(Math.max(before, 0.01) / Math.max(low, 0.01)) / -Math.log(LOWERED_TO) + 1e-6)

/**
 * Goods that were made cheap and given another name: the same ones can be entered anew with some less, and every count
 * agrees. Where most were removed, the list of removed goods has them under the new name.
 */
function hiddenGoods(
  span: Span,
  product: ShopRecord,
  out: BookedOut = { quantity: 0, no: 0 },
): Stray | undefined {
  const former = product.former_name as FormerName | null | undefined
  if (!former || hasJustLeft(span, product)) return undefined
  const far = findFarLowering(product)
  const stock = Math.max(0, stockOf(product))
  const isSince = (...numbers: number[]) => isWithin(span, Math.max(former.no, ...numbers))
  const isCheap = far && stock + out.quantity > 0 && isSince(...far.parts.map(({ no }) => no))
  const isGone =
    out.no > 0 && out.quantity > stock && isSince(out.no) && !isSameName(former.name, fullNameOf(product))
  if (!isCheap && !isGone) return undefined
  const price = readNumber(product.selling_price) ?? 0
  const before = Math.max(price, far?.before ?? 0)
  const trouble = `with ${wordsOfGoods(stock, out.quantity)}, was ${formatRupeesCompact(before)}`
  const cents = toCents((before - price) * stock) + goodsCents(product, out.quantity)
  const by = (!isGone && far?.by) || former.by
  return { ...withFormerName(product, former), kind: 'products', sent_by: by, cents, trouble }
}

function lossOf(product: ShopRecord, sold: (LowSold & { before: number })[], word: string): Stray[] {
  const cents = sumOf(sold, line => toCents((line.before - line.low) * line.quantity))
  const prices = [Math.min(...sold.map(({ low }) => low)), Math.max(...sold.map(({ before }) => before))]
  const [lowest, other] = prices.map(formatRupeesCompact)
  const trouble = `sold at ${lowest}, ${word} ${other}`
  return cents > ROUNDED_CENTS ? [{ ...product, kind: 'products', sent_by: sold[0]?.by, cents, trouble }] : []
}
