/*
 * Checks that malformed logos are refused and that receipts are cut where they should be.
 */
import { expect, test } from 'vitest'
import { readLogoBitmap } from './escpos/logo'
import { paginateA4Receipt } from './page/paginate'

test.each([
  [{ width: 100, height: 1, bytesPerRow: 10, data: Array(20).fill(0) }],
  [{ width: 8, height: 2, data: [1, 256] }],
  [{ width: 8, height: 2, data: [1] }],
  [null],
])('%j is no logo', logo => expect(readLogoBitmap(logo)).toBeNull())

test('sheets end between rows, and rows go on under the head of their table', () => {
  const rowEnds = Array.from({ length: 9 }, (_, row) => 130 + (row + 1) * 20)
  const boxes = {
    ends: [100, 310, 350, ...rowEnds],
    head: { top: 100, height: 30 },
    rows: { top: 130, end: 310 },
  }
  // The first page reaches to 200, and the last end within it is 190. The second gives 30 to the
  // head, so it could reach 360 and ends with the content at 350.
  expect(paginateA4Receipt(boxes, 200)).toEqual([
    { start: 0, height: 190, repeatsHead: false },
    { start: 190, height: 160, repeatsHead: true },
  ])
  const oneHighBlock = { ends: [450], head: { top: 0, height: 0 }, rows: { top: 0, end: 0 } }
  expect(paginateA4Receipt(oneHighBlock, 200).map(({ height }) => height)).toEqual([200, 200, 50])
})
