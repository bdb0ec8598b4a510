/*
 * Pins down the small rules behind the home page: shop names, how long a count runs, swipes,
 * version labels and the grouping of branches. Each is a plain function, so no screen is drawn.
 */
import { expect, test } from 'vitest'
import type { Branch } from '../auth/types'
import { groupBranches } from './branches/groupBranches'
import { shopDisplayName } from './todaySales/figures'
import { amountMs, billsMs } from './todaySales/useCount'
import { swipeDirection } from './todaySales/useSwipeAway'
import { formatVersionLabel } from './version/formatVersionLabel'

const shop = (business_id: number, business_name: string, branch_name: string | null) => ({
  business_id,
  business_name,
  branch_name,
})

test('a shop goes by the shortest name that tells it from the others', () => {
  const names = (...shops: ReturnType<typeof shop>[]) => shops.map(one => shopDisplayName(one, shops))
  // Within one business the branch name is enough, and a blank branch falls back to the business.
  // With two businesses, below, the business name leads, and a business with a single shop needs
  // no branch.
  expect(names(shop(1, 'Perera', 'Kandy'), shop(1, 'Perera', ' '))).toEqual(['Kandy', 'Perera'])
  expect(names(shop(1, 'Perera', 'Kandy'), shop(1, 'Perera', 'Galle'), shop(2, 'Silva', 'Main'))).toEqual([
    'Perera · Kandy',
    'Perera · Galle',
    'Silva',
  ])
})

test('larger changes count for longer, within limits', () => {
  // Growth is far from even: from 1 to 100 adds 70, while a million reaches 2400.
  expect([100, 1, 1_000_000].map(amountMs)).toEqual([870, 800, 2400])
  expect([1, 20].map(billsMs)).toEqual([620, 1600])
})

test.each([
  [-60, 0, 'left'],
  [-50, 0, null],
  [70, -200, 'right'],
  [0, -200, null],
  [40, 60, 'down'],
  [70, 90, 'down'],
])('a card pushed by %i and %i goes %s', (x, y, direction) => expect(swipeDirection(x, y)).toBe(direction))

test.each([
  ['v1.20260115.930', '1.20260115.930'],
  ['v1234567890', '1234567890'],
  ['v123456789', 'v123456789'],
  ['', '—'],
])('version "%s" reads "%s"', (version, label) => expect(formatVersionLabel(version)).toBe(label))

test('branches of several businesses stand under their names, at first only those of the present one', () => {
  const branches = [1, 2, 1].map((business_id, index) => ({ id: index, business_id }) as Branch) // All that counts here.
  // With no business known by name, a group is called by its number, as in "Business 1".
  const businesses: never[] = []
  const shown = (only: number | null) => {
    const { groups, isCut } = groupBranches(businesses, branches, only)
    return [groups.map(group => [group.name, group.branches.length]), isCut]
  }
  expect(shown(null)).toEqual([
    [
      ['Business 1', 2],
      ['Business 2', 1],
    ],
    false,
  ])
  expect(shown(1)).toEqual([[['Business 1', 2]], true])
  // No branch belongs to business 9, so nothing counts as cut off.
  expect(shown(9)[1]).toBe(false)
})
