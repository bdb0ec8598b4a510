/*
 * Checks the pure part of the look without a browser: how stored preferences are cleaned, which
 * text colour goes on an accent, and which CSS variables come out.
 */
import { expect, test } from 'vitest'
import { ACCENT_PAIRS } from './choices'
import { DEFAULT_APPEARANCE, normalizeAppearance } from './preferences'
import { buildAppearanceVariables, contrastTextColor, relativeLuminance } from './variables'

// Each row holds what was stored and how the result differs from the defaults. The text '110'
// becomes a number, while the unknown accent and density, the short colour '#f0a' and the 0 for
// glass fall back.
test.each([
  [null, {}],
  [5, {}],
  [[], {}],
  [
    { textSize: '110', accent: 'purple', density: 'spacious', motion: 'reduced' },
    { textSize: 110, motion: 'reduced' },
  ],
  [{ textSize: 120, primaryColor: '#FF00AA', secondaryColor: '#f0a' }, { primaryColor: '#ff00aa' }],
  [
    { effects: { glow: false, sparkle: true, glass: 0 } },
    { effects: { ripple: true, glow: false, glass: true, shimmer: true, parallax: true } },
  ],
])('of %j only what is valid counts', (stored, changes) => {
  const preferences = normalizeAppearance(stored)
  expect(preferences).toEqual({ ...DEFAULT_APPEARANCE, ...changes })
  // Cleaning twice must change nothing, so a cleaned value can be stored and read again.
  expect(normalizeAppearance(preferences)).toEqual(preferences)
})

test('text on an accent can be read on both of its colours', () => {
  for (const { color, secondary } of ACCENT_PAIRS) expect(contrastTextColor(color, secondary)).toBe('#000000')
  // This is the WCAG contrast against black, whose luminance is 0; 4.5 is the least for normal
  // text.
  const isTooDark = (color: string) => (relativeLuminance(color) + 0.05) / 0.05 < 4.5
  expect(ACCENT_PAIRS.flatMap(({ color, secondary }) => [color, secondary]).filter(isTooDark)).toEqual([])
  // On black and white together neither text colour can be read on both, and black is expected.
  expect([contrastTextColor('#000000'), contrastTextColor('#000000', '#ffffff')]).toEqual([
    '#ffffff',
    '#000000',
  ])
})

test('the variables follow theme, sizes and own colours', () => {
  expect(buildAppearanceVariables(DEFAULT_APPEARANCE, 'light')).toMatchObject({
    '--ui-bg': '#ffffff',
    '--ui-accent': '#ff6b35',
    '--ui-accent2': '#f7931e',
    '--accent-rgb': '255, 107, 53',
    '--accent-light': 'rgba(255, 107, 53, .10)',
    '--ui-icon-soft': 'color-mix(in srgb, #ff6b35 30%, #ffffff)',
    '--ui-scale': '1',
    '--ui-tile': '52px',
  })
  // An own primary colour replaces the first accent only; the second still comes from blue.
  const own = {
    ...DEFAULT_APPEARANCE,
    accent: 'blue',
    primaryColor: '#123456',
    density: 'comfortable',
  } as const
  expect(buildAppearanceVariables(own, 'system')).toMatchObject({
    '--ui-bg': '#000000',
    '--ui-accent': '#123456',
    '--ui-accent2': '#06b6d4',
    '--ui-space': '20px',
  })
})
