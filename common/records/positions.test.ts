/*
 * Runs stored positions through normalizeSinceWm: digits alone and empty text give null, an offset
 * is converted to UTC, and other texts keep every digit.
 */
import { expect, test } from 'vitest'
import { normalizeSinceWm } from './positions'

test.each([
  [42, null],
  ['42', null],
  ['', null],
  ['2024-05-01 10:00:00+05:30', '2024-05-01T04:30:00.000'],
  ['2025-03-01 10:20:30', '2025-03-01T10:20:30'],
  ['2025-03-01T10:20:30.123456Z', '2025-03-01T10:20:30.123456'],
  [new Date('2025-03-01T10:20:30Z'), '2025-03-01T10:20:30.000'],
])('the position %s', (position, since) => {
  expect(normalizeSinceWm(position)).toBe(since)
})
