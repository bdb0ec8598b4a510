import type { ShopRecord } from '../../../common/records/kinds'
import { readNumber } from '../../../common/text/numbers'
import { readStoredList } from '../../../common/text/storedJson'
import { DAY_MS } from './closeFigures'
import type { Fields } from './effects'

/** So long after a price was raised, a till without a network and bills that were put aside may still ask the one before. */
export const KNOWN_FOR_MS = 30 * DAY_MS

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

export const later = (time: Date, ms: number) => new Date(time.getTime() + ms).toISOString()

export const cutAt = (price: number, drops: readonly PriceDrop[]) =>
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
export function withDrop(earlier: readonly PriceDrop[], change: PriceDrop, back_no: number): PriceDrop[] {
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

/** Of small ones and of others. No crowd pushes out how low somebody had made it. */
const MOST_DROPS = 40

/** Parts of one drop that were raised together are one. */
export function joined(drops: readonly PriceDrop[]): PriceDrop[] {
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
  const depthOf = ({ low, price }: PriceDrop) => low / price
  const deepest = all.filter(drop => depthOf(drop) <= LOWERED_TO).toSorted((a, b) => depthOf(a) - depthOf(b))
  const small = all.filter(drop => depthOf(drop) > LOWERED_TO).toSorted((a, b) => b.no - a.no)
  return [deepest, small]
    .flatMap(drops => drops.slice(0, MOST_DROPS))
    .toSorted((one, other) => one.no - other.no)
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
