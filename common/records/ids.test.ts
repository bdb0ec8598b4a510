/*
 * Checks that ids given by the server and ids made on a device can't be mistaken for each other.
 */
import { expect, test } from 'vitest'
import { isServerId, newLocalId } from './ids'

// '7.0' fails although its number is whole: text may hold digits only.
test.each([
  [7, true],
  ['7', true],
  [0, false],
  ['0', false],
  [-7, false],
  [7.5, false],
  ['7.0', false],
  ['', false],
  [null, false],
  ['temp-7', false],
  ['3f2b9c1e-0000-4000-8000-000000000000', false],
])('%j is a server id: %s', (value, expected) => {
  expect(isServerId(value)).toBe(expected)
})

test('local ids are standard UUIDs and never server ids', () => {
  const id = newLocalId()
  expect(id).toMatch(/^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/)
  expect(isServerId(id)).toBe(false)
})
