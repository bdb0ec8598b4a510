/*
 * Fixes by tables of cases which batch numbers carry a time and which sticker statuses count as
 * waiting.
 */
import { expect, test } from 'vitest'
import { hasPendingStickers } from '../../../common/products/stickers'
import { batchTimeFromNumber, createV2BatchBase, formatV2BatchNumber } from './batchNumbers'

// 30 February fits the pattern but is no real day, so it gives null; lower case and a third
// numeric suffix already fail the pattern.
test.each([
  [
    formatV2BatchNumber(createV2BatchBase(new Date('2025-01-31T14:25:01.123Z')), 1),
    '2025-01-31T14:25:01.123Z',
  ],
  ['MARKED-20250131T142501', '2025-01-31T14:25:01Z'],
  ['BATCH-20250131-142501', '2025-01-31T14:25:01'],
  ['CANCELLED-20250230-101010', null],
  ['batch-20250131-142501', null],
  ['BATCH-V2-20250131T142501123-1-2-3', null],
])('%s carries the time %s', (batch, time) => {
  expect(batchTimeFromNumber(batch)).toBe(time)
})

// A finished status outweighs a count of 5, while 'Processing' waits even at 0.
test.each([
  ['printed', 5, false],
  ['cancelled', 5, false],
  ['null', 0, false],
  [null, 2, true],
  [' TRUE ', 0, true],
  ['Processing', 0, true],
  [1, 0, true],
])('status %s with %i stickers waits: %s', (barcode_sticker_status, barcode_sticker_count, isPending) => {
  expect(hasPendingStickers({ barcode_sticker_status, barcode_sticker_count })).toBe(isPending)
})
