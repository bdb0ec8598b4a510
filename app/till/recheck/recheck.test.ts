/*
 * Runs the pure recheck functions on small bills built in memory, without a till or a store. The
 * cases cover how a line is cut with its share of the money, which lines one check takes along,
 * which quantities are refused, and how a check survives or ends as lines change.
 */
import { expect, test } from 'vitest'
import { toCartLine } from '../cart/line'
import {
  checkedLinesForRecheck,
  checkedOf,
  checkLine,
  NEW_RECHECK,
  settleRecheck,
  splitLineQuantity,
} from './recheck'

/**
 * The item code defaults to the key, so lines are twins only where a test gives them the same
 * code.
 */
function line(key: string, parts: number[], item_code = key) {
  const quantity = parts.reduce((sum, part) => sum + part)
  const ids = { cart_item_id: key, product_id: key, item_code }
  return toCartLine({ ...ids, quantity, quantity_parts: parts, unit_price: 10.01 })
}

// In the weighed row the line comes to 8.01. Its first 0.3 of 0.8 takes 3.00 after rounding, which
// leaves 5.01 for the piece. Asking for 9 after 4 of 5 is cut down to 1.
test.each([
  [[2, 3], 2, 3, [3], 30.03],
  [[2, 3], 1, 3, [1, 2], 30.03],
  [[2, 3], 4, 9, [1], 10.01],
  [[0.1, 0.2, 0.5], 0.3, 0.5, [0.5], 5.01],
  [[2, 3], 5, 1, [], 0],
])('of the parts %j, after %d, %d are %j', (parts, offset, amount, quantity_parts, line_total) => {
  expect(splitLineQuantity(line('rice', parts), offset, amount)).toMatchObject({ quantity_parts, line_total })
})

test('a whole line takes those of its code with it, except one of several parts', () => {
  const soap = line('soap', [2], 'A')
  const lines = [line('tea', [1]), soap, line('twin', [1], 'A'), line('weighed', [1, 1], 'A')]
  const { recheck, units } = checkLine(NEW_RECHECK, lines, soap)
  expect([units, recheck.order]).toEqual([3, ['soap', 'twin']])
  expect(lines.map(one => checkedOf(recheck, one))).toEqual([0, 2, 1, 0])
})

// NaN fails both comparisons in checkLine, which is why that condition is a negated range: a test
// for "too small or too large" would let it through.
test.each([0, -1, 5.1, Number.NaN])('%d of five is not checked', quantity => {
  const rice = line('rice', [2, 3])
  expect(checkLine(NEW_RECHECK, [rice], rice, quantity)).toEqual({ recheck: NEW_RECHECK, units: 0 })
})

test('the check follows the bill, and ends when its goods have left', () => {
  const [rice, soap, tea] = [line('rice', [2, 3]), line('soap', [1]), line('tea', [1])]
  const partly = checkLine(NEW_RECHECK, [rice, soap], rice, 2).recheck
  const { recheck } = checkLine(partly, [rice, soap], soap)
  const shown = (...given: Parameters<typeof checkedLinesForRecheck>) =>
    checkedLinesForRecheck(...given).map(one => `${one.quantity} ${one.product_id}`)
  expect(shown(recheck, [tea, rice, line('soap', [4])])).toEqual(['4 soap', '2 rice'])
  // Soap and tea are not in `order`, so both get place -1 and come before rice; the stable sort
  // keeps their bill order.
  expect(shown({ ...partly, stage: 'parked' }, [rice, soap, tea])).toEqual(['1 soap', '1 tea', '5 rice'])
  // Identity matters here: followRecheck takes the same object to mean that nothing has to be
  // written to the bill.
  expect(settleRecheck(recheck, [rice, soap])).toBe(recheck)

  // Rice shrinks to 1, below the 2 already checked, so nothing of it remains and the check is
  // complete.
  const done = settleRecheck(recheck, [line('rice', [1]), soap]) ?? recheck
  expect(done.stage).toBe('done')
  expect(settleRecheck(done, [tea, soap])).toBe(done)
  expect(settleRecheck(done, [tea])).toBeNull()
})
