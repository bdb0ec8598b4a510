/*
 * The leading "v" goes before a dotted number or ten digits, but stays before nine.
 */
import { expect, test } from 'vitest'
import { formatVersionLabel } from './formatVersionLabel'

test.each([
  ['v1.20260115.930', '1.20260115.930'],
  ['v1234567890', '1234567890'],
  ['v123456789', 'v123456789'],
  ['', '—'],
])('version "%s" reads "%s"', (version, label) => expect(formatVersionLabel(version)).toBe(label))
