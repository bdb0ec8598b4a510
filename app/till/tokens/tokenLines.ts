/*
 * Turns an exchange token into negative cart lines and picks out those the cart still lacks.
 * Values are worked out in cents, and lines worth nothing are dropped before a row is built. The
 * comparison with the cart goes by exchangeLineIdentity, because cart_item_id holds the time of
 * building and differs between attempts.
 */
import { readCents, sumOf, toCents, toRupees } from '../../../common/money'
import { exchangeLineIdentity, exchangeLineKey } from '../../../common/sale/exchangeLines'
import type { ExchangeToken, ExchangeTokenLine } from '../../data/returns/exchangeTokens'
import { type CartLine, toCartLine } from '../cart/line'

/**
 * A line total above zero wins. Without one, a price of 250, quantity 2 and discount 50 give 45000
 * cents; a missing or zero quantity counts as 1.
 */
function valueCentsOf({ line_total, unit_price, quantity, discount_amount }: ExchangeTokenLine): number {
  const total = readCents(line_total)
  return total > 0
    ? total
    : toCents(Number(unit_price) * (Number(quantity) || 1)) - readCents(discount_amount)
}

/** One negative line for each returned line that is worth something. */
export function buildExchangeReturnRows(token: ExchangeToken): CartLine[] {
  const { token_id, original_bill_number } = token
  const now = Date.now()
  // The position is taken before the filter, so that a dropped line does not shift the keys: with
  // the second of three gone, the third keeps position 2 but gets count 1.
  return token.products
    .map((line, position) => ({ line, position, cents: valueCentsOf(line) }))
    .filter(({ cents }) => cents > 0)
    .map(({ line, position, cents }, count) =>
      toCartLine({
        cart_item_id: `exch:${token_id}:${count}:${now}`,
        product_id: line.product_id,
        item_code: 'EXCH-RETURN',
        product_name: `Exchange Return: ${line.product_name || 'Item'}`,
        variant_name: `Bill: ${original_bill_number}`,
        barcode: '',
        quantity: line.quantity,
        line_total: -toRupees(cents),
        cost_price: line.cost_price,
        exchange_sale_item_id: line.sale_item_id || null,
        exchange_line_id: exchangeLineKey(token_id, line, position),
        is_exchange: true,
        is_exchange_return: true,
        exchange_token_id: token_id,
        exchange_original_bill: original_bill_number,
      }),
    )
}

/** Those of a token's rows that the cart does not have yet. */
export function newExchangeRows(cart: readonly CartLine[], rows: readonly CartLine[]) {
  const there = new Set(cart.filter(line => line.exchange_token_id).map(exchangeLineIdentity))
  const toAdd = rows.filter(row => !there.has(exchangeLineIdentity(row)))
  // Rows are negative, so the sign is turned: -450 and -50 rupees give 50000 cents.
  return { toAdd, addedCents: -sumOf(toAdd, row => readCents(row.line_total)) }
}
