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
import {
  cutAt,
  isRecent,
  joined,
  KNOWN_FOR_MS,
  LOWERED_TO,
  later,
  type PriceDrop,
  readDrops,
  withDrop,
} from './priceDrops'

/** A price that was raised, and until when tills may still ask it. */
interface FormerPrice {
  price: number
  until: string
}

const MOST_FORMER = 30

/** The lowest first, which tills forget first. Older products have one. */
const formerPricesOf = ({ former_prices, former_price, former_until }: Fields, now: Date): FormerPrice[] =>
  readStoredList<FormerPrice>(former_prices ?? [{ price: former_price, until: former_until }]).filter(
    ({ until }) => until > now.toISOString(),
  )

/** What a till may have sold the product for. */
export const lowestPriceOf = (product: ShopRecord, now: Date): number =>
  Math.min(readNumber(product.selling_price) ?? 0, ...formerPricesOf(product, now).map(({ price }) => price))

/**
 * What the shop asks for the goods of a line that names less: tills sell at the price of the shop, and discounts stand beside
 * it. An edited bill keeps its `former` prices.
 */
export function shelfPriceOf(line: Fields, product: ShopRecord | undefined, now: Date, former = Infinity) {
  const price = product ? Math.min(lowestPriceOf(product, now), former) : 0
  return unitPriceOf(line) < price ? { shelf_price: price } : {}
}

/**
 * What the shop asks for goods that are sold far below it, at a price from more than a day before: a till may not have heard
 * of the new one, or the bill was put aside. Nobody can tell, so the owner hears of it.
 */
export function askedPriceOf(line: Fields, product: ShopRecord, now: Date) {
  const price = readNumber(product.selling_price) ?? 0
  const isLow = lowestPriceOf(product, now) <= unitPriceOf(line) && unitPriceOf(line) <= price * LOWERED_TO
  const former = formerPricesOf(product, now).findLast(one => one.price <= unitPriceOf(line))
  const isOld = String(former?.until) < later(now, KNOWN_FOR_MS - DAY_MS)
  return isLow && isOld ? { asked_price: price } : {}
}

/** What a product keeps of its price once that changes. */
export async function keptPrice(
  records: RecordWriter,
  product: ShopRecord,
  changes: Fields,
  personId: number,
): Promise<Fields> {
  const { selling_price, ...others } = changes
  if (selling_price !== undefined && leavesLists('products', product, others)) {
    // It may come back at the price that it was given as it went.
    const priced = await keptPrice(records, product, { selling_price }, personId)
    const after = { ...product, selling_price, ...priced }
    return { ...priced, ...(await keptPrice(records, after, others, personId)) }
  }
  const before = readNumber(product.selling_price) ?? 0
  // Nobody raises it any more: the same goods may be entered anew, at the price from before.
  const isGone = leavesLists('products', product, changes)
  const price = isGone ? Number.POSITIVE_INFINITY : (readNumber(selling_price) ?? 0)
  // An online order that was placed meanwhile may be confirmed much later.
  const drops = readDrops(product).filter(drop => drop.raised_no || isRecent(drop, records.time))
  const known_until = later(records.time, KNOWN_FOR_MS)
  const former =
    (readNumber(selling_price) ?? 0) > before
      ? {
          former_prices: [
            ...formerPricesOf(product, records.time).filter(one => one.price < before),
            { price: before, until: known_until },
          ].slice(-MOST_FORMER),
        }
      : {}
  if (isGone ? drops.length === 0 : selling_price === undefined || price === before) return former
  // He could have entered his new goods at that.
  const isOwn = !product.priced_at && enteredBy(product) === personId
  if (price < before && isOwn && product.created_at > later(records.time, -DAY_MS / 24)) return former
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
const LONGEST_NAME = 100

interface PriceChange {
  no: number
  by: number
  day: string
  /** What the price had been before, or before somebody lowered it. */
  top: number
}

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

const enteredBy = ({ sent_by, created_by }: ShopRecord) => Number(sent_by ?? created_by)

/** Goods can also be entered at less than their cost, sold, and get their price after that. */
async function firstPriceOf(records: RecordWriter, product: ShopRecord, price: number) {
  const first = readNumber(product.selling_price) ?? 0
  const isLow = first <= price * LOWERED_TO && first < (readNumber(product.average_cost) ?? 0)
  const day = String(product.created_at).slice(0, 10)
  if (product.priced_at || !isLow || !isRecent({ day }, records.time)) return undefined
  const by = await staffOrShop(records, product, enteredBy(product))
  return { no: 0, by, day }
}
