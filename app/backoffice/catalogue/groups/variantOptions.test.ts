/*
 * Checks how rows become options, chips and totals, on small tables that can be worked out by
 * hand. Rows are numbered by position and the results joined into a string, so an expected '14'
 * means row 1 followed by row 4. The shirts serve both the grouping and the search test.
 */
import { expect, test } from 'vitest'
import type { Product } from '../../../data/products/product'
import {
  buildVariantOptions,
  chipRowsOf,
  findActiveOption,
  inRepresentativeOrder,
  totalsOf,
} from './variantOptions'

const numbered = (...rows: Product[]) => rows.map((row, at) => ({ local_id: String(at), ...row }))
/**
 * The joined text is unambiguous only while a table has at most ten rows.
 */
const ids = (rows: readonly Product[]) => rows.map(row => row.local_id).join('')

/**
 * Rows 1 and 4 differ only in case and spaces, rows 5 and 7 hold one price as number and as text,
 * and rows 2 and 6 lack a price in two ways.
 */
const shirts = numbered(
  { selling_price: '1500.50' },
  { variant_name: 'Size 10', barcode: 'A-1' },
  { selling_price: null },
  { variant_name: 'size 9' },
  { variant_name: ' size  10', barcode: 'ABC-9' },
  { selling_price: 1500 },
  { selling_price: '' },
  { selling_price: '1500.00' },
)

test('variants stand before prices, and rows that only lack a price are no duplicates', () => {
  expect(buildVariantOptions(shirts).map(one => [one.label, ids(one.products), one.isDuplicate])).toEqual([
    ['size 9', '3', false],
    ['Size 10', '14', true],
    ['Rs. 1,500', '57', true],
    ['Rs. 1,500.50', '0', false],
    ['No price', '26', false],
  ])
})

test.each([
  ['', undefined, 'Rs. 1,500.50'],
  ['abc', undefined, 'Rs. 1,500.50'],
  ['abc-9', undefined, 'Size 10'],
  ['abc-9', 3, 'size 9'],
])('searched for %j with row %j chosen, the option is %j', (query, chosen, label) => {
  // Without a choice the index is -1, which reads undefined. 'abc' is only part of a code, so the
  // first row decides.
  expect(findActiveOption(buildVariantOptions(shirts), shirts, query, shirts[chosen ?? -1])?.label).toBe(
    label,
  )
})

test.each([
  [[2, 0], [100, 200], 100],
  [[3, -5, 1], [100, 900, 200], 125],
  [[0, 0], [100, 200], 150],
  [[1, 1], [null, ''], null],
])('stocks %j at costs %j average %j', (stocks, costs, average) => {
  // A stock of -5 weighs nothing: (3 × 100 + 1 × 200) / 4 = 125.
  const rows = stocks.map((stock, at) => ({ stock, average_cost: costs[at] }))
  expect(totalsOf(rows).cost.value).toBe(average)
})

test('rows share a price only when each has it', () => {
  const shared = (...prices: (number | null)[]) =>
    totalsOf(prices.map(selling_price => ({ selling_price }))).sharedPrice
  expect([shared(100, 100), shared(100, 120), shared(100, null)]).toEqual([100, null, null])
})

test('the active, best stocked, last changed and oldest row stands for the others', () => {
  // Each row beats the one above it by one rule, from the bottom up: stock, time of change, lower
  // server id, being active.
  const rows = numbered(
    { stock: 50, status: ' Inactive' },
    { stock: 0, server_id: 10 },
    { stock: 0, server_id: 9 },
    { stock: 0, updated_at: '2026-01-01T00:00:00.000Z' },
    { stock: 2 },
  )
  expect(ids(inRepresentativeOrder(rows))).toBe('43210')
})

test('a category has a chip for each variant, the scarce ones first if wanted, or else for each price', () => {
  const variants = numbered(
    { variant_name: 'B', stock: 6, min_stock_level: 7 },
    { variant_name: 'A', stock: 4 },
    { variant_name: 'C', stock: 0 },
    {},
  )
  // C with 0 and B with 6 of at least 7 are scarce, so they precede A. Row 3 has no variant and
  // gets no chip.
  expect([ids(chipRowsOf(variants, false)), ids(chipRowsOf(variants, true))]).toEqual(['102', '201'])
  const prices = numbered(...[120, 80, 100, 80].map(selling_price => ({ selling_price })))
  // Rows 1 and 3 both cost 80, and the later one takes the place in the map.
  expect(ids(chipRowsOf(prices, false))).toBe('023')
})
