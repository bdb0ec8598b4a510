/*
 * Turns preferences and a theme into the CSS variables of a surface. The theme picks a fixed set
 * of ground colours, `resolveAccentPair` picks the two accents, and the rest is derived from
 * these: the text colour on the accent, the mixed icon colours and the transparent tints. The
 * functions keep no state, so equal input gives equal variables.
 */
import { ACCENT_PAIRS, DEFAULT_PAIR } from './choices'
import type { AppearancePreferences } from './preferences'

export type Theme = 'dark' | 'light'

/**
 * Both themes need the same keys, since `buildAppearanceVariables` reads either one. `softShare`
 * is a percentage for `mix`, not a colour.
 */
const SURFACES = {
  light: {
    bg: '#ffffff',
    surface: '#f6f5f4',
    raised: '#ecebe9',
    line: '#dcdad7',
    text: '#141414',
    muted: '#5f5f5f',
    texture: 'rgba(0,0,0,.12)',
    softShare: 30,
  },
  dark: {
    bg: '#000000',
    surface: '#111111',
    raised: '#1a1a1a',
    line: '#2a2a2a',
    text: '#f5f5f5',
    muted: '#9a9a9a',
    texture: 'rgba(255,255,255,.14)',
    softShare: 46,
  },
}

/**
 * Each own colour replaces its half alone: with `primaryColor` set and `secondaryColor` null, the
 * second colour still comes from the pair.
 */
export function resolveAccentPair(
  preferences: Pick<AppearancePreferences, 'accent' | 'primaryColor' | 'secondaryColor'>,
): [primary: string, secondary: string] {
  const pair = ACCENT_PAIRS.find(({ id }) => id === preferences.accent) ?? DEFAULT_PAIR
  return [preferences.primaryColor ?? pair.color, preferences.secondaryColor ?? pair.secondary]
}

export type Channels = [red: number, green: number, blue: number]

/**
 * Expects '#' and six hex digits, the form `isHexColor` demands: '#ff8000' gives [255, 128, 0]. A
 * short form such as '#fff' would give NaN.
 */
export function toChannels(color: string): Channels {
  const channel = (start: number) => Number.parseInt(color.slice(start, start + 2), 16)
  return [channel(1), channel(3), channel(5)]
}

/** As WCAG 2 defines it for sRGB. */
export function relativeLuminance(color: string): number {
  // Undoes the sRGB curve, because only linear light can be weighted and added. Channel 128 is a
  // share of about 0.502 but only about 0.216 of the light.
  const linear = (channel: number) => {
    const share = channel / 255
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  }
  const [red, green, blue] = toChannels(color)
  return 0.2126 * linear(red) + 0.7152 * linear(green) + 0.0722 * linear(blue)
}

/** Black or white, whichever can be read on both colours. */
export function contrastTextColor(first: string, second = first): '#000000' | '#ffffff' {
  const lights = [first, second].map(color => relativeLuminance(color) + 0.05)
  // Black reads worst on the darker colour and white on the lighter one, so each is judged by its
  // worst case. For '#808080' alone black reaches about 5.3 and white about 3.9, so black wins; a
  // tie also goes to black.
  const black = Math.min(...lights) / 0.05
  const white = 1.05 / Math.max(...lights)
  return black >= white ? '#000000' : '#ffffff'
}

/** Each value goes by the names of both generations of style sheets. */
export function buildAppearanceVariables(preferences: AppearancePreferences, theme: string) {
  // Any theme other than 'light' gets the dark colours.
  const { bg, surface, raised, line, text, muted, texture, softShare } =
    SURFACES[theme === 'light' ? 'light' : 'dark']
  const [primary, secondary] = resolveAccentPair(preferences)
  const onAccent = contrastTextColor(primary, secondary)
  const channels = toChannels(primary).join(', ')
  const isRoomy = preferences.density === 'comfortable'
  const mix = (share: number, ground: string) => `color-mix(in srgb, ${primary} ${share}%, ${ground})`
  return {
    '--ui-bg': bg,
    '--ui-surface': surface,
    '--ui-raised': raised,
    '--ui-line': line,
    '--ui-text': text,
    '--ui-muted': muted,
    '--ui-accent': primary,
    '--ui-accent2': secondary,
    '--ui-icon-primary': primary,
    '--ui-icon-secondary': secondary,
    '--ui-icon-soft': mix(softShare, bg),
    '--ui-icon-detail': onAccent,
    '--ui-icon-tile': mix(11, surface),
    '--ui-texture': texture,
    '--ui-on-accent': onAccent,
    '--ui-scale': String(preferences.textSize / 100),
    '--ui-space': isRoomy ? '20px' : '12px',
    '--ui-tile': isRoomy ? '64px' : '52px',
    '--accent': primary,
    '--accent-hover': primary,
    '--accent-rgb': channels,
    '--accent-light': `rgba(${channels}, .10)`,
    '--accent-medium': `rgba(${channels}, .18)`,
    '--accent-strong': `rgba(${channels}, .30)`,
    '--border-focus': primary,
    '--bg-primary': bg,
    '--bg-secondary': raised,
    '--bg-card': surface,
    '--bg-card-light': surface,
    '--text-primary': text,
    '--text-secondary': muted,
    '--text-muted': muted,
    '--border': line,
    '--border-medium': line,
  }
}
export type AppearanceVariables = ReturnType<typeof buildAppearanceVariables>
