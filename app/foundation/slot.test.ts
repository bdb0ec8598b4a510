/*
 * Checks which slot a base path belongs to and how storage keys are rewritten for the current
 * slot.
 */
import { expect, test } from 'vitest'
import { lsColon, lsUnderscore, slotOfBasePath } from './slot'

test.each([
  ['/test/', 'test'],
  ['/app/', 'app'],
  ['/', 'main'],
  ['/shop/', 'main'],
  ['/app/test/', 'test'],
  ['/myapp/', 'main'],
  ['/apptest/', 'app'],
])('%s is served to slot %s', (basePath, slot) => {
  expect(slotOfBasePath(basePath)).toBe(slot)
})

test('a key written for any slot becomes a key of this one, and different names stay different', () => {
  expect(lsColon('tavro_test:generalSettings')).toBe(lsColon('generalSettings'))
  expect(lsUnderscore('tavro_user')).toBe(lsUnderscore('user'))
  expect(lsUnderscore('tavro_test_device_perf_mode')).toBe(lsUnderscore('device_perf_mode'))
  // Taking off any word after `tavro_test_` would turn both names into `mode`, and two settings
  // would share one key.
  expect(lsUnderscore('tavro_test_device_perf_mode')).not.toBe(lsUnderscore('mode'))
})
