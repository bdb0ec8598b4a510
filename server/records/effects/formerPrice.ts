import type { ShopRecord } from '../../../common/records/kinds'
import { unitPriceOf } from '../../../common/sale/returnValue'
import { isFullRole } from '../../../common/staff/permissions'
import { firstText } from '../../../common/text/cleanText'
import { readNumber } from '../../../common/text/numbers'
import { readStoredList } from '../../../common/text/storedJson'
import { findMemberById } from '../../accounts/rights'
import type { RecordWriter } from '../write'
import { DAY_MS } from './closeFigures'
import { withDayChange } from './dayChanges'
import type { Fields } from './effects'
import { leavesLists } from './listed'

/** So long after a price was raised, a till without a network and bills that were put aside may still ask the one before. */
const KNOWN_FOR_MS = 30 * DAY_MS

/** What a till may have sold the product for. */
export function lowestPriceOf(product: ShopRecord, now: Date): number {
  const price = readNumber(product.selling_price) ?? 0
  const isKnown = String(product.former_until ?? '') > now.toISOString()
  return isKnown ? Math.min(price, readNumber(product.former_price) ?? price) : price
}

/**
 * What the shop asks for the goods of a line that names less: tills sell at the price of the shop, and discounts stand beside
 * it. An edited bill keeps its `former` prices.
 */
export function shelfPriceOf(line: Fields, product: ShopRecord | undefined, now: Date, former = Infinity) {
  const price = product ? Math.min(lowestPriceOf(product, now), former) : 0
  return unitPriceOf(line) < price ? { shelf_price: price } : {}
}

/** What a product keeps of its price once that changes. */
export async function keptPrice(
  records: RecordWriter,
  product: ShopRecord,
  changes: Fields,
  personId: number,
): Promise<Fields> {
  const { selling_price } = changes
  const stored = readStoredList<PriceDrop>(product.price_drops)
  // Nobody raises it any more: the same goods may be entered anew, at the price from before.
  if (stored.length > 0 && leavesLists('products', product, changes))
    return { price_drops: withRaise(records, product, stored, Math.max(...stored.map(drop => drop.price))) }
  const price = readNumber(selling_price) ?? 0
  const before = readNumber(product.selling_price) ?? 0
  if (selling_price === undefined || price === before) return {}
  const kept = await keptDrops(records, product, price, personId)
  const drops = kept.length === 0 && price > before ? firstPriceOf(product, price, records.time) : kept
  const price_drops =
    price < before
      ? await withDrop(records, product, drops, price, personId)
      : withRaise(records, product, drops, price)
  const former_price = lowestPriceOf(product, records.time)
  // What staff had made of it for a while, until now, was never the price of the shop.
  const ended = drops.find(({ ended_no }) => price > before && ended_no === nextNo(records, product))
  return {
    stood_price: ended?.far_from ?? stoodPriceOf(product, records.time),
    priced_at: records.time.toISOString(),
    ...(price_drops.length > 0 && { price_drops }),
    ...(price > before && { former_price, former_until: later(records.time, KNOWN_FOR_MS) }),
  }
}

/** As lists show it: of some goods only the variant tells a television from its cable. */
export const fullNameOf = ({ product_name, variant_name }: Fields) =>
  [product_name, variant_name]
    .map(name => firstText(name))
    .filter(Boolean)
    .join(' ')

/** What a product was called for the last month, until somebody has given it another name. */
export interface FormerName {
  name: string
  at: string
  by: number
  no: number
}

export function keptName(records: RecordWriter, product: ShopRecord, changes: Fields, by: number): Fields {
  const [now, before] = [{ ...product, ...changes }, product].map(fullNameOf)
  if (now === before) return {}
  const former = product.former_name as FormerName | undefined
  const isKnown = former && former.at > later(records.time, -KNOWN_FOR_MS)
  const first = isKnown
    ? former
    : { name: before?.slice(0, LONGEST_NAME).toWellFormed() ?? '', at: records.time.toISOString() }
  return { former_name: first.name === now ? null : { ...first, by, no: nextNo(records, product) } }
}

/** The last price that has stood for a day: one that was mistyped is put right sooner. */
function stoodPriceOf({ priced_at, created_at, selling_price, stood_price }: ShopRecord, now: Date): number {
  const hasStood = String(priced_at ?? created_at) <= later(now, -DAY_MS)
  return readNumber(hasStood ? selling_price : stood_price) ?? 0
}

const nextNo = (records: RecordWriter, { business_id }: ShopRecord) => records.lastNumber(business_id) + 1
const later = (time: Date, ms: number) => new Date(time.getTime() + ms).toISOString()

/** Somebody has lowered a price on one `day`, and it was raised again. */
export interface PriceDrop {
  no: number
  by: number
  day: string
  price: number
  raised_no?: number
  /** The price since. */
  raised_to?: number
  /** The price that had stood until then. */
  stood?: number
  /** Until when tills may still sell at it. */
  known_until?: string
  /** Where it was lowered very far: since when, from which price that had stood, and what the product was called. */
  far_no?: number
  far_from?: number
  name?: string
  /** Since when the price is no longer very low, or is the owner's. */
  ended_no?: number
}

/** Prices go up and down by less than this each week, as those of vegetables do. */
export const LOWERED_TO = 0.8

const isFarBelow = (price: number, before: number, { average_cost }: ShopRecord) =>
  price <= before / 2 || (price <= before * LOWERED_TO && price < (readNumber(average_cost) ?? 0))

/** Goods can also be entered at less than their cost, sold, and get their price after that. */
function firstPriceOf(product: ShopRecord, price: number, now: Date): PriceDrop[] {
  const first = readNumber(product.selling_price) ?? 0
  const isLow = first <= price * LOWERED_TO && first < (readNumber(product.average_cost) ?? 0)
  const day = String(product.created_at).slice(0, 10)
  if (product.priced_at || !isLow || !isRecent({ day }, now)) return []
  return [{ no: 0, by: Number(product.sent_by ?? product.created_by), day, price }]
}

/** A price that stays low for longer is the price of the shop. */
export const isRecent = ({ day }: Pick<PriceDrop, 'day'>, now: Date) =>
  day >= later(now, -KNOWN_FOR_MS).slice(0, 10)

async function keptDrops(records: RecordWriter, product: ShopRecord, price: number, personId: number) {
  const { business_id, price_drops } = product
  // An online order that was placed meanwhile may be confirmed much later.
  const drops = readStoredList<PriceDrop>(price_drops).filter(
    drop => drop.raised_no || isRecent(drop, records.time),
  )
  const isFar = ({ far_from, ended_no }: PriceDrop) => far_from && !ended_no
  if (!drops.some(isFar)) return drops
  const isOwners = isFullRole((await findMemberById(records, personId, business_id))?.role)
  const ended_no = nextNo(records, product)
  return drops.map(drop =>
    isFar(drop) && (isOwners || !isFarBelow(price, drop.far_from ?? 0, product))
      ? { ...drop, ended_no }
      : drop,
  )
}

async function withDrop(
  records: RecordWriter,
  product: ShopRecord,
  earlier: PriceDrop[],
  price: number,
  by: number,
): Promise<Fields[]> {
  const drops = withDayChange(records, product, earlier, by)
  const drop = drops.pop() ?? {}
  const before = Math.max(...[drop.price, product.selling_price].map(one => readNumber(one) ?? 0))
  const stood = Math.min(before, stoodPriceOf(product, records.time))
  const far_from = await loweredFarFrom(
    records,
    product,
    earlier.filter(one => one.no !== drop.no),
    stood,
    price,
  )
  const far = {
    far_no: drop.far_no ?? nextNo(records, product),
    far_from,
    name: drop.name ?? fullNameOf(product).slice(0, LONGEST_NAME).toWellFormed(),
    ended_no: undefined,
  }
  // One that was raised stays so: a small step down would hide it.
  const lowered = { ...drop, price: before, raised_to: price, stood }
  return [...drops, far_from ? { ...lowered, ...far } : lowered]
}
const LONGEST_NAME = 100

/**
 * Which price was lowered very far by this one, if any. Staff may take several days for it: each step alone would be small.
 * After a very low one only as long a way is news, and what an owner has made of it was the price of the shop.
 */
async function loweredFarFrom(
  records: RecordWriter,
  product: ShopRecord,
  earlier: readonly PriceDrop[],
  stood: number,
  price: number,
): Promise<number | undefined> {
  const drops = earlier.filter(drop => drop.stood && isRecent(drop, records.time))
  if (!isFarBelow(price, Math.max(stood, ...drops.map(drop => drop.stood ?? 0)), product)) return undefined
  let [first, highest, isNews] = [stood, stood, true]
  for (const { by, far_from, stood = 0 } of drops.toReversed()) {
    if (isFullRole((await findMemberById(records, by, product.business_id))?.role)) break
    highest = Math.max(highest, far_from ?? stood)
    isNews &&= !far_from
    if (isNews) first = highest
  }
  return isFarBelow(price, first, product) ? highest : undefined
}

function withRaise(
  records: RecordWriter,
  product: ShopRecord,
  drops: PriceDrop[],
  raised_to: number,
): PriceDrop[] {
  const raised = {
    raised_no: nextNo(records, product),
    raised_to,
    known_until: later(records.time, KNOWN_FOR_MS),
  }
  return drops.map(drop =>
    Number(drop.raised_to) >= drop.price || !isRecent(drop, records.time) ? drop : { ...drop, ...raised },
  )
}
