import type { ShopRecord } from '../../../common/records/kinds'
import { unitPriceOf } from '../../../common/sale/returnValue'
import { readNumber } from '../../../common/text/numbers'
import { readStoredList } from '../../../common/text/storedJson'
import type { RecordWriter } from '../write'
import { DAY_MS } from './closeFigures'
import { withDayChange } from './dayChanges'
import type { Fields } from './effects'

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
export function keptPrice(
  records: RecordWriter,
  product: ShopRecord,
  { selling_price }: Fields,
  personId: number,
): Fields {
  const price = readNumber(selling_price) ?? 0
  const before = readNumber(product.selling_price) ?? 0
  if (selling_price === undefined || price === before) return {}
  if (price < before) return { price_drops: withDrop(records, product, price, personId) }
  const price_drops = withRaise(records, product, price)
  const former_price = lowestPriceOf(product, records.time)
  return {
    ...(price_drops.length > 0 && { price_drops }),
    ...(price > former_price && { former_price, former_until: later(records.time, KNOWN_FOR_MS) }),
  }
}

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
  /** Until when tills may still sell at it. */
  known_until?: string
}

/** A price that stays low for longer is the price of the shop. */
const isRecent = ({ day }: PriceDrop, now: Date) => day >= later(now, -KNOWN_FOR_MS).slice(0, 10)

/** An online order that was placed meanwhile may be confirmed much later. */
const keptDrops = ({ price_drops }: ShopRecord, now: Date) =>
  readStoredList<PriceDrop>(price_drops).filter(drop => drop.raised_no || isRecent(drop, now))

function withDrop(records: RecordWriter, product: ShopRecord, price: number, by: number): Fields[] {
  const drops = withDayChange(records, product, keptDrops(product, records.time), by)
  const drop = drops.pop() ?? {}
  const before = Math.max(...[drop.price, product.selling_price].map(one => readNumber(one) ?? 0))
  // One that was raised stays so: a small step down would hide it.
  return [...drops, { ...drop, price: before, raised_to: price }]
}

function withRaise(records: RecordWriter, product: ShopRecord, raised_to: number): PriceDrop[] {
  const raised = {
    raised_no: records.lastNumber(product.business_id) + 1,
    raised_to,
    known_until: later(records.time, KNOWN_FOR_MS),
  }
  return keptDrops(product, records.time).map(drop =>
    Number(drop.raised_to) >= drop.price || !isRecent(drop, records.time) ? drop : { ...drop, ...raised },
  )
}
