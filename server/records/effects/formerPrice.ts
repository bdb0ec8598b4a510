import type { ShopRecord } from '../../../common/records/kinds'
import { unitPriceOf } from '../../../common/sale/returnValue'
import { isFullRole } from '../../../common/staff/permissions'
import { firstText } from '../../../common/text/cleanText'
import { readNumber } from '../../../common/text/numbers'
import { readStoredList } from '../../../common/text/storedJson'
import { findMemberById } from '../../accounts/rights'
import type { RecordWriter } from '../write'
import { DAY_MS } from './closeFigures'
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
  const before = readNumber(product.selling_price) ?? 0
  // Nobody raises it any more: the same goods may be entered anew, at the price from before.
  const isGone = leavesLists('products', product, changes)
  const price = isGone ? Number.POSITIVE_INFINITY : (readNumber(selling_price) ?? 0)
  // An online order that was placed meanwhile may be confirmed much later.
  const drops = readDrops(product).filter(drop => drop.raised_no || isRecent(drop, records.time))
  const known_until = later(records.time, KNOWN_FOR_MS)
  const former =
    (readNumber(selling_price) ?? 0) > before
      ? { former_price: lowestPriceOf(product, records.time), former_until: known_until }
      : {}
  if (isGone ? drops.length === 0 : selling_price === undefined || price === before) return former
  const by = await staffOrShop(records, product, personId)
  const day = records.time.toISOString().slice(0, 10)
  const now = nextNo(records, product)
  const top = Math.max(before, ...drops.filter(drop => !drop.raised_no).map(drop => drop.price))
  // What somebody does on one day, while nobody else changes it, is one change: no crowd of them hides the first.
  const last = product.priced_in as PriceChange | undefined
  const priced_in = last?.by === by && last.day === day ? last : { no: now, by, day, top }
  const stood = stoodPriceOf(product, records.time)
  const priced = { priced_at: records.time.toISOString(), priced_in }
  const change = { no: priced_in.no, by, day, stood, cost: readNumber(product.average_cost) ?? 0 }
  // What an owner leaves of it is the price of the shop.
  const kept = (changed: PriceDrop[]) =>
    joined(changed.map(drop => (by || !drop.by || drop.raised_no ? drop : { ended_no: now, ...drop })))
  if (price < before) {
    // Whoever takes back what he has just put on it has not lowered it.
    const drop = { ...change, low: price, price: Math.min(before, priced_in.top) }
    return { ...priced, price_drops: kept(withDrop(drops, drop, now)), stood_price: stood }
  }
  const raise = { raised_no: now, raised_in: change.no, known_until }
  const raised = cutAt(price, drops).map(drop =>
    !drop.raised_no && drop.price <= price ? { ...drop, ...raise } : drop,
  )
  if (isGone) return { ...former, price_drops: joined(raised) }
  const first = await firstPriceOf(records, product, price)
  if (first) raised.push({ ...change, ...first, ...raise, low: before, price })
  // What staff had made of it for a while was never that.
  const ended = raised.filter(drop => drop.by && drop.raised_no === now)
  return {
    ...priced,
    price_drops: kept(raised),
    stood_price: Math.max(stood, ...ended.map(drop => drop.stood)),
    ...former,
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

const LONGEST_NAME = 100

/** Somebody has taken a price down from `price` to `low`. Once it is raised by less, that part is a drop of its own. */
export interface PriceDrop {
  no: number
  /** 0 where it was an owner, whose prices are those of the shop. */
  by: number
  day: string
  price: number
  low: number
  /** The price that had stood until then, and what the goods had cost. */
  stood: number
  cost: number
  raised_no?: number
  /** The first number of the change that has raised it. */
  raised_in?: number
  /** Since when it is low again: whoever had raised it has taken that back. */
  back_no?: number
  /** Since when it is an owner's price. */
  ended_no?: number
  /** Until when tills may still sell at it. */
  known_until?: string
}

interface PriceChange {
  no: number
  by: number
  day: string
  /** What the price had been before, or before somebody lowered it. */
  top: number
}

/** Prices go up and down by less than this each week, as those of vegetables do. */
export const LOWERED_TO = 0.8

/** A price that stays low for longer is the price of the shop. */
export const isRecent = ({ day }: Pick<PriceDrop, 'day'>, now: Date) =>
  day >= later(now, -KNOWN_FOR_MS).slice(0, 10)

/** Older ones tell what the price was since, and not how low it had been. */
export const readDrops = ({ price_drops }: Fields): PriceDrop[] =>
  readStoredList<PriceDrop & { raised_to?: number }>(price_drops).map(({ raised_to = 0, ...drop }) => ({
    ...{ stood: 0, cost: 0, low: drop.raised_no ? 0 : raised_to },
    ...drop,
    ...(drop.raised_no && raised_to && { price: Math.min(drop.price, raised_to) }),
  }))

/** Of those who change many prices at a time. */
const known = new WeakMap<RecordWriter, Map<number, number>>()

async function staffOrShop(records: RecordWriter, { business_id }: ShopRecord, personId: number) {
  const people = known.get(records) ?? new Map<number, number>()
  known.set(records, people)
  const isFull = async () => isFullRole((await findMemberById(records, personId, business_id))?.role)
  const by = people.get(personId) ?? ((await isFull()) ? 0 : personId)
  people.set(personId, by)
  return by
}

/** Goods can also be entered at less than their cost, sold, and get their price after that. */
async function firstPriceOf(records: RecordWriter, product: ShopRecord, price: number) {
  const first = readNumber(product.selling_price) ?? 0
  const isLow = first <= price * LOWERED_TO && first < (readNumber(product.average_cost) ?? 0)
  const day = String(product.created_at).slice(0, 10)
  if (product.priced_at || !isLow || !isRecent({ day }, records.time)) return undefined
  const by = await staffOrShop(records, product, Number(product.sent_by ?? product.created_by))
  return { no: 0, by, day }
}

const cutAt = (price: number, drops: readonly PriceDrop[]) =>
  drops.flatMap(drop => {
    const isCut = drop.low < price && price < drop.price
    return isCut
      ? [
          { ...drop, price },
          { ...drop, low: price },
        ]
      : [drop]
  })

/** What somebody has just raised and takes back was never raised: it was mistyped, or is to look so. */
function withDrop(earlier: readonly PriceDrop[], change: PriceDrop, back_no: number): PriceDrop[] {
  const drops = cutAt(change.low, earlier)
  const isBack = ({ raised_in, low }: PriceDrop) => raised_in === change.no && low >= change.low
  const back = drops
    .filter(isBack)
    .map(({ raised_no, raised_in, known_until, ...drop }) => ({ ...drop, back_no }))
    .toSorted((one, other) => one.low - other.low)
  const added: PriceDrop[] = []
  let low = change.low
  for (const one of [...back, { low: change.price, price: change.price }]) {
    if (one.low > low) added.push({ ...change, low, price: one.low })
    low = Math.max(low, one.price)
  }
  return [...drops.filter(drop => !isBack(drop)), ...back, ...added]
}

const MOST_DROPS = 40

/** Parts of one drop that were raised together are one. */
function joined(drops: readonly PriceDrop[]): PriceDrop[] {
  const all: PriceDrop[] = []
  for (const drop of drops.toSorted((one, other) => one.low - other.low)) {
    const same = all.find(
      one =>
        one.no === drop.no &&
        one.by === drop.by &&
        one.raised_in === drop.raised_in &&
        one.ended_no === drop.ended_no &&
        one.price === drop.low,
    )
    if (!same) all.push({ ...drop })
    else {
      same.price = drop.price
      for (const name of ['stood', 'raised_no', 'back_no'] as const)
        if (drop[name]) same[name] = Math.max(same[name] ?? 0, drop[name])
    }
  }
  return all.toSorted((one, other) => one.no - other.no).slice(-MOST_DROPS)
}

/** What somebody has taken off a price. */
export interface Lowering {
  by: number
  /** Where his part ends. Others may have lowered it a little further. */
  low: number
  parts: PriceDrop[]
}

/** Who was the last to take a fifth or more off a `price`, at a time: of several `drops` the first counts. */
export function findLowering(
  drops: readonly PriceDrop[],
  price: number,
  no = Number.POSITIVE_INFINITY,
): Lowering | undefined {
  const parts: PriceDrop[] = []
  for (let low = price; ; low = parts.at(-1)?.price ?? low) {
    const drop = drops.find(one => one.low <= low && low < one.price)
    if (!drop?.by || Number(drop.ended_no) < no) break
    parts.push({ ...drop, low })
  }
  for (const { by, low } of parts) {
    const own = parts.filter(part => part.by === by)
    if (low <= raisedBy(low, own) * LOWERED_TO) return { by, low, parts: own }
  }
  return undefined
}

/** What a price was before these have taken it down to `low`. */
export const raisedBy = (low: number, parts: readonly Pick<PriceDrop, 'low' | 'price'>[]) =>
  low + parts.reduce((sum, part) => sum + Math.max(0, part.price - part.low), 0)

/** What a price was before somebody has lowered it very far from what had stood. */
export function farFrom({ low, parts }: Lowering): number | undefined {
  const stood = raisedBy(
    low,
    parts.map(part => ({ ...part, price: Math.min(part.price, part.stood) })),
  )
  const isFar = low <= stood / 2 || (low <= stood * LOWERED_TO && low < (parts[0]?.cost ?? 0))
  return isFar ? raisedBy(low, parts) : undefined
}

/** As it is now. */
export function findFarLowering(product: ShopRecord) {
  const drops = readDrops(product).filter(drop => !drop.raised_no && isRecent(drop, new Date()))
  const lowering = findLowering(drops.toReversed(), readNumber(product.selling_price) ?? 0)
  const before = lowering && farFrom(lowering)
  return before ? { ...lowering, before } : undefined
}
