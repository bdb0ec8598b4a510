/*
 * Runs codes of business 12 through the memory and reads back what each branch keeps.
 */
import { beforeEach, expect, test } from 'vitest'
import { getCachedLatestItemCode, rememberItemCode, setServerLatestItemCode } from './itemCodeMemory'

beforeEach(() => localStorage.clear())

test('the newest code of each branch is remembered', () => {
  expect(rememberItemCode(' 0042 ', 12, 3)).toBe('42')
  expect(rememberItemCode('40', 12, 3)).toBe('42')
  // A refused code returns before anything is written, so 42 stays.
  expect(rememberItemCode('A-7', 12, 3)).toBeNull()
  expect(rememberItemCode('5', 12, 4)).toBe('5')
  expect([getCachedLatestItemCode(12, 3), getCachedLatestItemCode(12, 4)]).toEqual(['42', '5'])
  expect(setServerLatestItemCode('41', 12, 3)).toBe('41')
  // Here a code that is no number removes the stored one.
  setServerLatestItemCode('none', 12, 3)
  expect(getCachedLatestItemCode(12, 3)).toBeNull()
})
