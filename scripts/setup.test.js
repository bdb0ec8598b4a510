/*
 * Checks that the fingerprint of the sources follows settings that enter the build, and ignores
 * those that do not.
 */
import { expect, test, vi } from 'vitest'
import { describeSources } from './setup.js'

test('a changed support phone is a reason to build anew, another port is none', () => {
  const before = describeSources()
  vi.stubEnv('PORT', '9000')
  expect(describeSources()).toBe(before)
  vi.stubEnv('VITE_SUPPORT_PHONE', '0812223344')
  expect(describeSources()).not.toBe(before)
})
