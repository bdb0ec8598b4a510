/*
 * Checks the bill number read from typed, pasted or scanned text; input without a usable one, such
 * as a malformed escape, must give an empty string instead of an error.
 */
import { expect, test } from 'vitest'
import { billLink, sanitizeBillLookupId } from './billLink'

test.each([
  ['##ab12cd', 'ab12cd'],
  [' ab12cd\\ \r\n', 'ab12cd'],
  ['https://shop.example/b/ab12cd/', 'ab12cd'],
  [billLink('#ab 12', 'https://shop.example', 7), 'ab 12'],
  ['HTTPS://shop.example/api/v1/public/bills/ab%2012/view?business_id=1', 'ab 12'],
  ['https://sho.rt/x-ab12cd', 'ab12cd'],
  ['https://shop.example/app', ''],
  ['https://shop.example/b/%zz', ''],
  [null, ''],
])('%j names the bill %j', (entered, id) => {
  expect(sanitizeBillLookupId(entered)).toBe(id)
})
