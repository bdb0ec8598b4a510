/*
 * Checks that vendor and product numbers become the text and come back from it, in lower case too.
 */
import { expect, test } from 'vitest'
import { formatUsbPrinterId, parseUsbPrinterId } from './usbPrinterId'

test.each([
  [{ vendorId: 1208, productId: 514 }, 'USB-04B8-0202'],
  [{ vendorId: 0, productId: 1 }, 'USB-0000-0001'],
])('the device %j is %s', (device, id) => {
  expect(formatUsbPrinterId(device)).toBe(id)
  expect(parseUsbPrinterId(id.toLowerCase())).toEqual(device)
})

test('anything else names no device', () => {
  expect(formatUsbPrinterId(null)).toBe('')
  // One digit short, a space in front, more text behind: the pattern must match from end to end.
  for (const text of ['USB-4B8-0202', ' USB-04B8-0202', 'USB-04B8-0202-1', null])
    expect(parseUsbPrinterId(text)).toBeNull()
})
