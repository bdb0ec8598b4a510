import { readCents, sumOf } from '../money'
import { isServerId } from '../records/ids'
import { Refusal } from '../refusal'
import { readNumber } from '../text/numbers'
import { readStoredJson } from '../text/storedJson'

/** A sale line that gives the value of returned goods back, as far as its token is concerned. */
export interface ExchangeReturnLine {
  exchange_token_id?: unknown
  exchange_line_id?: unknown
  exchange_sale_item_id?: unknown
  is_exchange_return?: unknown
  item_code?: unknown
  line_total?: unknown
  product_id?: unknown
  variant_name?: unknown
  product_name?: unknown
  quantity?: unknown
  cost_price?: unknown
  server_id?: unknown
  id?: unknown
  local_id?: unknown
}

export interface ReturnedProduct {
  product_id?: unknown
  item_code?: unknown
  sale_item_id?: unknown
  line_total?: unknown
  unit_price?: unknown
  quantity?: unknown
  discount_amount?: unknown
}

interface ExchangeToken {
  id?: unknown
  token_id?: unknown
  amount?: unknown
  /** A list of returned products; older rows hold it as JSON text. */
  products?: unknown
}

/** The key that the till gives to the line it makes of a token's product. */
export function exchangeLineKey(tokenId: unknown, product: ReturnedProduct, index: number): string {
  return isServerId(product.sale_item_id)
    ? `${tokenId}:source:${product.sale_item_id}`
    : `${tokenId}:line:${index}`
}

/** Two lines of equal identity give back the same goods. Lines written before keys existed are told by content. */
export function exchangeLineIdentity(line: ExchangeReturnLine): string {
  if (line.exchange_line_id) return String(line.exchange_line_id)
  if (isServerId(line.exchange_sale_item_id)) {
    return `${line.exchange_token_id}:source:${line.exchange_sale_item_id}`
  }
  const savedAs = line.server_id || line.id || line.local_id
  if (savedAs) return `${line.exchange_token_id}:saved:${savedAs}`
  return JSON.stringify([
    line.exchange_token_id,
    line.product_id,
    line.variant_name,
    line.product_name,
    line.quantity ?? 1,
    line.line_total ?? 0,
    line.cost_price ?? 0,
  ])
}

/** A sale redeems a token whole: every returned product once, and its full amount. Throws what staff should do. */
export function assertExchangeReturnComplete(
  token: ExchangeToken,
  lines: readonly ExchangeReturnLine[],
): void {
  const returns = lines.filter(
    line =>
      String(line.exchange_token_id) === String(token.token_id) &&
      (line.is_exchange_return || line.item_code === 'EXCH-RETURN'),
  )
  const returnedCents = sumOf(returns, line => Math.abs(readCents(line.line_total)))
  if (Math.abs(returnedCents - readCents(token.amount)) > 1) {
    throw new Refusal(
      'Exchange return items are incomplete. Remove and reload the exchange token before payment.',
    )
  }
  const products = readReturnedProducts(token.products)
  if (!products) return
  const identities = new Set(returns.map(exchangeLineIdentity))
  if (products.filter(hasValue).length !== returns.length || identities.size !== returns.length) {
    throw new Refusal(
      'Exchange return items are incomplete or duplicated. Remove and reload the exchange token before payment.',
    )
  }
}

/** Null when the token's list can't be read. */
export function readReturnedProducts(stored: unknown): ReturnedProduct[] | null {
  const products = readStoredJson(stored)
  return Array.isArray(products) ? products : null
}

function hasValue(product: ReturnedProduct): boolean {
  const total = readNumber(product.line_total)
  if (total) return total > 0
  const price = readNumber(product.unit_price) ?? 0
  return price * (readNumber(product.quantity) ?? 0) - (readNumber(product.discount_amount) ?? 0) > 0
}
