/*
 * Checks the pure helpers behind the banner: shop names, counting times and swipe directions.
 */
import { expect, test } from 'vitest'
import { shopDisplayName } from './figures'
import { amountMs, billsMs } from './useCount'
import { swipeDirection } from './useSwipeAway'

const shop = (business_id: number, business_name: string, branch_name: string | null) => ({
  business_id,
  business_name,
  branch_name,
})

test('a shop goes by the shortest name that tells it from the others', () => {
  const names = (...shops: ReturnType<typeof shop>[]) => shops.map(one => shopDisplayName(one, shops))
  expect(names(shop(1, 'Perera', 'Kandy'), shop(1, 'Perera', ' '))).toEqual(['Kandy', 'Perera'])
  expect(names(shop(1, 'Perera', 'Kandy'), shop(1, 'Perera', 'Galle'), shop(2, 'Silva', 'Main'))).toEqual([
    'Perera · Kandy',
    'Perera · Galle',
    'Silva',
  ])
})

test('larger changes count for longer, within limits', () => {
  // 100 gives 550 + 32 × 10 = 870; 1 gives 582, raised to 800; a million gives 32,550, cut to
  // 2400.
  expect([100, 1, 1_000_000].map(amountMs)).toEqual([870, 800, 2400])
  expect([1, 20].map(billsMs)).toEqual([620, 1600])
})

// A push must reach 56 pixels, upward ones do not count, and down wins when it is at least as far
// as sideways.
test.each([
  [-60, 0, 'left'],
  [-50, 0, null],
  [70, -200, 'right'],
  [0, -200, null],
  [40, 60, 'down'],
  [70, 90, 'down'],
])('a card pushed by %i and %i goes %s', (x, y, direction) => expect(swipeDirection(x, y)).toBe(direction))
