/*
 * Checks that a bill takes back the products of an exchange token completely and once each, and
 * that their lines can be recognised by a stable key.
 */
import { expect, test } from 'vitest'
import {
  assertExchangeReturnComplete,
  type ExchangeReturnLine,
  exchangeLineIdentity,
  exchangeLineKey,
} from './exchangeLines'

/**
 * The products are worth 100, 2 × 25 and 0, which makes the amount of 150. The one worth nothing
 * needs no line.
 */
const token = {
  token_id: 'T1',
  amount: 150,
  products: JSON.stringify([
    { sale_item_id: 5, line_total: 100 },
    { unit_price: 25, quantity: 2 },
    { line_total: 0 },
  ]),
}
const first: ExchangeReturnLine = {
  exchange_token_id: 'T1',
  exchange_line_id: 'T1:source:5',
  is_exchange_return: true,
  line_total: -100,
}
const second: ExchangeReturnLine = {
  exchange_token_id: 'T1',
  exchange_line_id: 'T1:line:1',
  item_code: 'EXCH-RETURN',
  line_total: -50,
}

// The right sum is not enough: -75 twice makes 150 but names one product twice and the other not
// at all. A cent may be missing, half a rupee may not.
test.each<[string, ExchangeReturnLine[], string | null]>([
  ['every product once', [first, second], null],
  ['a cent less', [first, { ...second, line_total: -49.99 }], null],
  ['a product missing', [first], 'are incomplete. Remove'],
  ['half a rupee less', [first, { ...second, line_total: -49.5 }], 'are incomplete. Remove'],
  [
    'one product twice',
    [
      { ...first, line_total: -75 },
      { ...first, line_total: -75 },
    ],
    'incomplete or duplicated',
  ],
  ['everything in one line', [{ ...first, line_total: -150 }], 'incomplete or duplicated'],
])('a token is redeemed whole: %s', (_, lines, refusal) => {
  // The added line of 900 belongs to no token and must not enter the sum.
  const check = () => assertExchangeReturnComplete(token, [...lines, { line_total: 900 }])
  if (refusal) expect(check).toThrow(refusal)
  else expect(check).not.toThrow()
})

test('a line keeps its identity from the token to the saved bill', () => {
  const key = exchangeLineKey('T1', { sale_item_id: 5 }, 0)
  expect(exchangeLineIdentity({ exchange_line_id: key })).toBe(key)
  expect(exchangeLineIdentity({ exchange_token_id: 'T1', exchange_sale_item_id: 5 })).toBe(key)
  // Without a line id or a sale item, the quantity still has to tell lines apart.
  expect(exchangeLineIdentity({ exchange_token_id: 'T1', quantity: 2 })).not.toBe(
    exchangeLineIdentity({ exchange_token_id: 'T1', quantity: 1 }),
  )
})
