/*
 * Checks the order of columns and rows, the text of single values and the rounding of sizes.
 */
import { expect, test } from 'vitest'
import { formatBytes, formatViewerValue, orderViewerColumns, sortViewerRows } from './viewerCells'

test('the usual columns come first, the others by their kind', () => {
  const ordered = [
    'branch_id',
    'id',
    'source_branch_id',
    'item_size',
    'created_by',
    'product_name',
    'closed_at',
  ]
  // Reversed on the way in, so the test cannot pass by merely keeping the order of the fields.
  const row = Object.fromEntries([...ordered].reverse().map(name => [name, 1]))
  expect(orderViewerColumns([row])).toEqual(ordered)
})

test('numbers in keys are ordered as numbers, the newest first', () => {
  // Compared as plain text, `sales:9` would count as the greater and come first.
  expect(sortViewerRows([{ pk: 'sales:9' }, { pk: 'sales:10' }])).toEqual([
    { pk: 'sales:10' },
    { pk: 'sales:9' },
  ])
})

test.each([
  [false, 'is_active', '✗'],
  ['', 'closed_at', '—'],
  ['soon', 'closed_at', 'soon'],
  [['a'.repeat(100)], 'tags', `["${'a'.repeat(78)}…`],
])('%j in %s reads %s', (value, column, text) => expect(formatViewerValue(value, column)).toBe(text))

test('sizes', () => {
  // 1 MB shows that a trailing `.0` is dropped, 151 KB that sizes from 100 up are rounded to whole
  // numbers.
  expect([900, 1536, 1_048_576, 150.6 * 1024].map(formatBytes)).toEqual(['900 B', '1.5 KB', '1 MB', '151 KB'])
})
