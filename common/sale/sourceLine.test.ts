/*
 * Checks that a snapshot finds its sale line again without an id, and when a change carries enough
 * of one to be matched.
 */
import { expect, test } from 'vitest'
import { hasCompleteSourceLine, saleLineMatchesSnapshot, snapshotSaleLine } from './sourceLine'

const line = { id: 5, quantity: '2', unit_price: 49.9, line_total: 99.8, product_id: 7, product_name: 'Soap' }

test('a returned product finds the line it was sold on by what stood there, and no other', () => {
  const snapshot = snapshotSaleLine(line)
  expect(snapshot).toEqual({
    quantity: 2,
    unit_price: 49.9,
    line_total: 99.8,
    product_id: 7,
    product_name: 'Soap',
  })
  // The other id is not compared, and a price off by 0.0000001 lies within the tolerance of
  // 0.000001.
  expect(saleLineMatchesSnapshot({ ...line, id: 900, unit_price: 49.9000001 }, snapshot)).toBe(true)
  for (const other of [
    { quantity: 1 },
    { product_id: 8 },
    { product_name: 'Soap L' },
    { line_total: null },
  ]) {
    expect(saleLineMatchesSnapshot({ ...line, ...other }, snapshot)).toBe(false)
  }
})

// The second case fails because a product name without an item code cannot stand in for the
// product id.
test.each([
  [{ source_sale_number: 'A1', source_line: snapshotSaleLine(line) }, true],
  [{ source_sale_number: 'A1', source_line: { ...snapshotSaleLine(line), product_id: null } }, false],
  [{ source_sale_number: ' ', source_line: snapshotSaleLine(line) }, false],
  [{ source_sale_number: 'A1' }, false],
])('%j names a line: %s', (data, isComplete) => {
  expect(hasCompleteSourceLine(data)).toBe(isComplete)
})
