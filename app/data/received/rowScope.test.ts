import { expect, test } from 'vitest'
import { isRelayRowInUserBranch, isRowInBranchScope, rowInContextScope } from './rowScope'

const user = { business_id: 1, branch_id: 3 }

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

test('a row is surely of this shop only when it says so', () => {
  expect(rowInContextScope({ business_id: '1', branch_id: 3 }, user)).toBe(true)
  expect(rowInContextScope({ business_id: 1 }, user)).toBe(false)
  expect(rowInContextScope({}, { business_id: null, branch_id: null })).toBe(false)
})
