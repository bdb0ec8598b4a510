/*
 * Checks how `groupBranches` names, counts and cuts its groups, with three branches in two
 * businesses.
 */
import { expect, test } from 'vitest'
import type { Branch } from '../../auth/types'
import { groupBranches } from './groupBranches'

test('branches of several businesses stand under their names, at first only those of the present one', () => {
  const branches = [1, 2, 1].map((business_id, index) => ({ id: index, business_id }) as Branch) // All that counts here.
  // With no business known by name, the made-up 'Business 1' must appear.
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
  // Business 9 has no branches, so nothing is cut.
  expect(shown(9)[1]).toBe(false)
})
