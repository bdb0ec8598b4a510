import { formatRupeesCompact, sumOf, toCents } from '../../../common/money'
import { stockOf } from '../../../common/products/summary'
import type { ShopRecord } from '../../../common/records/kinds'
import { isReportableSale } from '../../../common/sale/classification'
import { isRefundLine } from '../../../common/sale/lineKinds'
import { soldQuantityOf, unitPriceOf } from '../../../common/sale/returnValue'
import { isFullRole } from '../../../common/staff/permissions'
import { readNumber } from '../../../common/text/numbers'
import { readStoredList } from '../../../common/text/storedJson'
import { findMemberById } from '../../accounts/rights'
import type { Queries } from '../../database/database'
import type { Fields } from '../../records/effects/effects'
import {
  type FormerName,
  fullNameOf,
  isRecent,
  LOWERED_TO,
  type PriceDrop,
} from '../../records/effects/formerPrice'
import { findOrderOf } from '../../records/effects/intoDrawers'
import { isListed } from '../../records/effects/listed'
import { ROUNDED_CENTS } from '../../records/effects/returns'
import { type RecordRow, toRecord } from '../../records/read'
import { type BookedOut, bookedOut, wordsOfGoods } from './findDeleted'
import { isSameName } from './findOpened'
import {
  goodsCents,
  hasJustLeft,
  hasNumberIn,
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
  price: number
  quantity: number
}

/** Lines that bills have sold of a product. */
async function soldLines(queries: Queries, productId: number, ...span: Span): Promise<Sold[]> {
  const rows = await queries.query<RecordRow & { bill: Fields; sold_no: number; changed_at: Date }>(
    `select line.*, bill.created_no as sold_no, bill.data || jsonb_build_object(
              'business_id', bill.business_id, 'id', bill.id, 'local_id', bill.local_id) as bill
       from sale_items line
       join sales bill on bill.business_id = $1 and bill.id::text = line.data->>'sale_id' and bill.deleted_at is null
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
        and (${hasNumberIn(`data->'price_drops'`, '$[*].raised_no', '0', '$3')}
             or jsonb_path_exists(data->'price_drops', '$[*].far_from')
             or data->>'former_name' is not null) order by id`,
    span,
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
  const owners = await ownersAmong(queries, businessId, rows)
  for (const row of rows) {
    const product = toRecord<'products'>(row)
    const stored = readStoredList<PriceDrop>(product.price_drops)
    const isStaffs = ({ by }: PriceDrop) => !owners.has(by)
    const hidden = hiddenGoods(span, product, stored.filter(isStaffs), booked.get(row.id))
    if (hidden) (hidden.sent_by === Object(product.former_name).by ? renamed : madeCheap).push(hidden)
    const isRaised = ({ raised_no }: PriceDrop) => Boolean(raised_no && raised_no <= untilNo)
    const standing = stored.find(drop => !isRaised(drop))
    const drops = stored
      .filter(isRaised)
      .map(({ no, by, day, price, raised_no, raised_to = 0, known_until = '' }) => ({
        ...{ no, by, day, known_until },
        // What came earlier was told before, unless the price was still low.
        since: isWithin(span, raised_no) ? no : Math.max(no, afterNo),
        price: Math.min(price, raised_to),
      }))
    const farDrops = stored.filter(drop => drop.far_from && isStaffs(drop) && isRecent(drop, new Date()))
    if (drops.length + farDrops.length === 0) continue
    const since = Math.min(...drops.map(drop => drop.since), ...farDrops.map(({ far_no = 0 }) => far_no))
    const sinceThen = await soldLines(queries, row.id, businessId, since, untilNo)
    const farDropOf = ({ no, at, price }: Sold) => {
      const isIn = ({ far_no = 0, ended_no = untilNo, day }: PriceDrop) =>
        far_no < no && no <= ended_no && day <= at
      const far = stored.findLast(drop => drop.far_from && isStaffs(drop) && isIn(drop))
      // What somebody else takes off the low price for a while is his own.
      const isFurther = drops.some(
        drop => drop.no > Number(far?.far_no) && drop.since < no && price <= drop.price * LOWERED_TO,
      )
      return isFurther ? undefined : far
    }
    for (const drop of farDrops) {
      const lines = sinceThen.filter(line => farDropOf(line) === drop)
      const lostBy = (some: Sold[]) =>
        lossOf(withFormerName(product, drop), drop.by, some, drop.far_from ?? 0, 'was')
      // The owner has heard of it once, and may leave it so.
      const isTold = lostBy(lines.filter(({ no }) => no <= afterNo)).length > 0
      if (!isTold) taken.push(...lostBy(lines))
    }
    // What is still low may be the price of the shop.
    const lines = sinceThen.filter(
      line =>
        !farDropOf(line) &&
        !(standing && standing.no < line.no && line.price >= Number(product.selling_price)),
    )
    const dropOf = ({ no, at, price }: Sold) => {
      const inForce = drops.filter(
        ({ since, day, known_until }) => since < no && day <= at && at <= known_until,
      )
      // What an owner has made of it since was the price of the shop. One change stands for all that somebody does in a day.
      const isReplaced = ({ no }: PriceDrop, place: number) =>
        inForce.slice(place).some(later => owners.has(later.by) && later.no >= no)
      return mostLowered(
        inForce.filter((drop, place) => !isReplaced(drop, place)),
        price,
      )
    }
    for (const drop of drops) {
      const ofDrop = lines.filter(line => drop === dropOf(line))
      taken.push(
        ...lossOf(product, drop.by, ofDrop, drop.price, isListed('products', product) ? 'now at' : 'was'),
      )
    }
  }
  return [
    { title: 'Sold at a lowered price', done: 'lowered', taken },
    { title: 'Please check', done: 'renamed', taken: renamed },
    { title: 'Please check', done: 'lowered', taken: madeCheap },
  ]
}

/** Whose lower prices are the shop's own. */
async function ownersAmong(
  queries: Queries,
  businessId: number,
  products: RecordRow[],
): Promise<Set<number>> {
  const drops = products.flatMap(({ data }) => readStoredList<PriceDrop>(data.price_drops))
  const owners = new Set<number>()
  for (const by of new Set(drops.map(drop => drop.by)))
    if (isFullRole((await findMemberById(queries, by, businessId))?.role)) owners.add(by)
  return owners
}

/** The first drop of whoever has lowered the price the most until it was `sold`. */
function mostLowered<Drop extends Pick<PriceDrop, 'by' | 'price'>>(
  drops: readonly Drop[],
  sold: number,
): Drop | undefined {
  const steps = drops.toSorted((one, other) => other.price - one.price)
  const lowered = new Map<number, number>()
  for (const [place, { by, price }] of steps.entries())
    lowered.set(by, (lowered.get(by) ?? 0) + price - (steps[place + 1]?.price ?? sold))
  const most = Math.max(...lowered.values())
  return steps.find(({ by }) => lowered.get(by) === most)
}

/**
 * Goods that were made cheap and given another name: the same ones can be entered anew with some less, and every count
 * agrees. Where most were removed, the list of removed goods has them under the new name.
 */
function hiddenGoods(
  span: Span,
  product: ShopRecord,
  drops: readonly PriceDrop[],
  out: BookedOut = { quantity: 0, no: 0 },
): Stray | undefined {
  const former = product.former_name as FormerName | null | undefined
  if (!former || hasJustLeft(span, product)) return undefined
  const far = drops.filter(drop => drop.far_from && !drop.ended_no)
  const stock = Math.max(0, stockOf(product))
  const isSince = (...numbers: number[]) => isWithin(span, Math.max(former.no, ...numbers))
  const isCheap =
    far.length > 0 && stock + out.quantity > 0 && isSince(...far.map(({ far_no = 0 }) => far_no))
  const isGone =
    out.no > 0 && out.quantity > stock && isSince(out.no) && !isSameName(former.name, fullNameOf(product))
  if (!isCheap && !isGone) return undefined
  const price = readNumber(product.selling_price) ?? 0
  const before = Math.max(price, ...far.map(({ far_from = 0 }) => far_from))
  const trouble = `with ${wordsOfGoods(stock, out.quantity)}, was ${formatRupeesCompact(before)}`
  const cents = toCents((before - price) * stock) + goodsCents(product, out.quantity)
  const by = (!isGone && far.at(-1)?.by) || former.by
  return { ...withFormerName(product, former), kind: 'products', sent_by: by, cents, trouble }
}

function lossOf(product: ShopRecord, by: number, lines: Sold[], price: number, word: string): Stray[] {
  const sold = lines.filter(line => line.price <= price * LOWERED_TO)
  const cents = sumOf(sold, line => toCents((price - line.price) * line.quantity))
  const [lowest, other] = [Math.min(...sold.map(line => line.price)), price].map(formatRupeesCompact)
  const trouble = `sold at ${lowest}, ${word} ${other}`
  return cents > ROUNDED_CENTS ? [{ ...product, kind: 'products', sent_by: by, cents, trouble }] : []
}
