import type { ShopRecord } from '../../../common/records/kinds'
import { unitPriceOf } from '../../../common/sale/returnValue'
import { readNumber } from '../../../common/text/numbers'
import { DAY_MS } from './closeFigures'
import type { Fields } from './effects'

/** So long after a price was raised, a till without a network may still sell at the one before. */
const KNOWN_FOR_MS = 7 * DAY_MS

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

/** What a product keeps of its price once that is raised. */
export function keptPrice(product: ShopRecord, { selling_price }: Fields, now: Date): Fields {
  const former_price = lowestPriceOf(product, now)
  if ((readNumber(selling_price) ?? 0) <= former_price) return {}
  return { former_price, former_until: new Date(now.getTime() + KNOWN_FOR_MS).toISOString() }
}
