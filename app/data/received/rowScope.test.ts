/*
 * Puts each row through both branch checks for a user of branch 3; they differ only on a row
 * without branch.
 */
import { expect, test } from 'vitest'
import { isRelayRowInUserBranch, isRowInBranchScope } from './rowScope'

const user = { business_id: 1, branch_id: 3 }

// The first row has its branch as the text '3', which must match the number 3. A row without
// branch is heard but not cleared.
test.each([
  { name: 'of this branch', table: 'sales', row: { branch_id: '3' }, cleared: true, heard: true },
  { name: 'of another branch', table: 'sales', row: { branch_id: 4 }, cleared: false, heard: false },
  { name: 'without branch', table: 'sales', row: {}, cleared: false, heard: true },
  { name: 'of every branch', table: 'customer', row: { branch_id: 4 }, cleared: true, heard: true },
  {
    name: 'with what a customer paid elsewhere',
    table: 'transactions',
    row: { branch_id: 4, customer_id: 5 },
    cleared: true,
    heard: true,
  },
])('a row $name', ({ table, row, cleared, heard }) => {
  expect(isRowInBranchScope(table, row, 3)).toBe(cleared)
  expect(isRelayRowInUserBranch(table, row, user)).toBe(heard)
})
