/*
 * Checks which stored photo addresses become public ones, and which give an empty text.
 */
import { expect, test } from 'vitest'
import { publicImageUrl } from './publicImageUrl'

test.each([
  [' /test/upload/products/a.jpg ', 'https://pos.example/upload/products/a.jpg'],
  ['http://10.0.0.2:8080/upload/products/a.jpg?v=2', 'https://pos.example/upload/products/a.jpg'],
  ['https://cdn.example/a.jpg?size=9', 'https://cdn.example/a.jpg'],
  ['data:image/png;base64,AA', ''],
  ['/assets/a.jpg', ''],
  ['https://', ''],
])('the public address of %s', (stored, wanted) => {
  expect(publicImageUrl(stored, 'https://pos.example')).toBe(wanted)
})
