/*
 * Feeds plain values to the functions that judge a device by what it reports: whether it is weak,
 * which camera comes first and what it is called.
 */
import { expect, test } from 'vitest'
import { rearCamerasFirst } from './camera'
import { deviceNameOf } from './device'
import { isWeakDevice } from './performance'

// A missing figure does not make a device without touch weak, but a touch device passes here only
// with both figures given and high.
test.each([
  [{ memoryGb: 8, cores: 4, isTouch: false }, true],
  [{ memoryGb: 2, cores: 8, isTouch: false }, true],
  [{ isTouch: false }, false],
  [{ isTouch: true }, true],
  [{ memoryGb: 8, isTouch: true }, true],
  [{ memoryGb: 8, cores: 8, isTouch: true }, false],
])('a device that reports %o is weak: %s', (report, weak) => {
  expect(isWeakDevice(report)).toBe(weak)
})

test('the camera that sees the product comes first, all others stay in order', () => {
  const cameras = ['Camera 1', 'Front', 'Camera 2', 'Back wide'].map(label => ({ deviceId: label, label }))
  expect(rearCamerasFirst(cameras).map(({ label }) => label)).toEqual([
    'Back wide',
    'Camera 1',
    'Front',
    'Camera 2',
  ])
})

// Without a user agent the system's name stands alone, with no separator after it.
test.each([
  ['Mozilla/5.0 (Linux; Android 14)', 'Linux armv8l', 'Android · Mozilla/5.0 (Linux; Android 14)'],
  ['Mozilla/5.0 (Macintosh)', 'MacIntel', 'Mac · Mozilla/5.0 (Macintosh)'],
  ['', 'Win32', 'Windows'],
])('a device with "%s" is named', (userAgent, platform, name) => {
  expect(deviceNameOf(userAgent, platform)).toBe(name)
})
