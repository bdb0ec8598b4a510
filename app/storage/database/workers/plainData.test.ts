/*
 * Checks `isPlainData` with rows that JSON keeps and rows it would alter.
 */
import { expect, test } from 'vitest'
import { isPlainData } from './plainData'

/**
 * Both rows of the last case hold this one object.
 */
const shared = { a: 1 }

test.each([
  [true, [{ pk: 'a', n: 1.5, ok: true, none: null, list: [1, { b: 'c' }] }]],
  [false, [{ at: new Date(0) }]],
  [false, [{ absent: undefined }]],
  [false, [{ n: Number.NaN }]],
  [false, [{ part: shared }, { part: shared }]],
])('%s for %j', (isPlain, rows) => {
  expect(isPlainData(rows)).toBe(isPlain)
})
