/*
 * Checks the sums, the grouping and the search over three removals of one product. They go through
 * `toRemoval` first, so its fallbacks are tested along with the rest.
 */
import { expect, test } from 'vitest'
import { findRemovals, groupRemovals, toRemoval, totalsOf } from './removals'

const removals = [
  { quantity: 3, stock_remove_category: 'Damaged', stock_remove_return_status: 'need_return' },
  {
    quantity: 2,
    cost: 0,
    stock_remove_category: 'damaged',
    stock_remove_return_status: 'need_return',
    supplier_name: 'Zain',
  },
  {
    quantity: 4,
    cost: 5,
    stock_remove_category: 'Damage Stock Balance',
    stock_remove_return_status: 'Returned',
    notes: 'Wet [pos-ref:x1]',
  },
].map(fields =>
  toRemoval({ pk: '', product_id: 7, ...fields }, { id: 7, product_name: 'Tea', average_cost: 10 }),
)

// The first has no cost and takes the average: 3 × 10. The second keeps its cost of 0, and the
// third adds 4 × 5, which makes 50.
test('removals are summed up, at the average cost where they have none', () => {
  expect(totalsOf(removals)).toEqual({
    records: 3,
    quantity: 9,
    suppliers: 2,
    items: 1,
    value: 50,
    needReturn: 5,
    returned: 4,
  })
})

test('groups stand by their names, and those without a supplier last', () => {
  expect(groupRemovals(removals, 'category').map(({ name }) => name)).toEqual(['Damaged', 'Stock Balance'])
  expect(groupRemovals(removals, 'supplier').map(({ name }) => name)).toEqual(['Zain', 'No supplier'])
})

// The last case finds nothing because the bracketed tag is taken out of the notes before they are
// searched.
test.each([
  ['Damaged', '', 2],
  ['need_return', 'zain', 1],
  ['all', 'wet', 1],
  ['all', 'pos-ref', 0],
])('the filter %s with the search "%s" leaves %i', (filter, search, count) => {
  expect(findRemovals(removals, filter, search)).toHaveLength(count)
})
