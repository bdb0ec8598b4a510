import { emitAppEvent } from '../../foundation/events'
import { readRecordSetting } from '../../foundation/settingsStore'
import { lsColon } from '../../foundation/slot'
import { ICON_STYLES, type IconStyle } from '../../ui/page/icons/iconStyles'
import { ACCENT_PAIRS, BACKGROUNDS, type Background, TEXTURES, type Texture } from './choices'

/** How one person wants the application to look on this device. It is never sent anywhere. */
export interface AppearancePreferences {
  /** "inherit" follows the application's theme, "system" the device. */
  theme: 'inherit' | 'dark' | 'light' | 'system'
  accent: string
  /** These two take the place of the colours of the accent pair. */
  primaryColor: string | null
  secondaryColor: string | null
  effects: Effects
  density: 'compact' | 'comfortable'
  textSize: 90 | 100 | 110
  motion: 'auto' | 'low' | 'high' | 'reduced'
  background: Background
  iconStyle: IconStyle
  animationSpeed: 'slow' | 'normal' | 'fast'
  texture: Texture
}

export type Effects = Record<'ripple' | 'glow' | 'glass' | 'shimmer' | 'parallax', boolean>

const DEFAULT_EFFECTS: Effects = {
  ripple: true,
  glow: true,
  glass: true,
  shimmer: true,
  parallax: true,
}

export const DEFAULT_APPEARANCE: AppearancePreferences = {
  theme: 'inherit',
  accent: 'orange',
  primaryColor: null,
  secondaryColor: null,
  effects: DEFAULT_EFFECTS,
  density: 'compact',
  textSize: 100,
  motion: 'auto',
  background: 'particles',
  iconStyle: 'multicolor',
  animationSpeed: 'normal',
  texture: 'none',
}

type UserId = string | number | null | undefined

/** Before somebody signs in, the device looks as the last person left it. */
export const appearanceStorageKey = (userId?: UserId) => lsColon(`appearance:v1:${userId ?? 'guest'}`)

export const isHexColor = (value: unknown): value is string =>
  typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value)

const toRecord = (value: unknown) =>
  (typeof value === 'object' && value !== null ? value : {}) as Record<string, unknown> // checked just here

/** One bad field costs only itself. */
export function normalizeAppearance(value: unknown): AppearancePreferences {
  const given = toRecord(value)
  const effects = toRecord(given.effects)
  const choose = <Field extends keyof AppearancePreferences>(
    field: Field,
    allowed: readonly AppearancePreferences[Field][],
    wanted: unknown = given[field],
  ) => allowed.find(option => option === wanted) ?? DEFAULT_APPEARANCE[field]
  const color = (wanted: unknown) => (isHexColor(wanted) ? wanted.toLowerCase() : null)
  const isOn = (effect: keyof Effects) => effects[effect] !== false

  return {
    theme: choose('theme', ['inherit', 'dark', 'light', 'system']),
    accent: choose(
      'accent',
      ACCENT_PAIRS.map(pair => pair.id),
    ),
    primaryColor: color(given.primaryColor),
    secondaryColor: color(given.secondaryColor),
    effects: {
      ripple: isOn('ripple'),
      glow: isOn('glow'),
      glass: isOn('glass'),
      shimmer: isOn('shimmer'),
      parallax: isOn('parallax'),
    },
    density: choose('density', ['compact', 'comfortable']),
    textSize: choose('textSize', [90, 100, 110], Number(given.textSize)),
    motion: choose('motion', ['auto', 'low', 'high', 'reduced']),
    background: choose(
      'background',
      BACKGROUNDS.map(([id]) => id),
    ),
    iconStyle: choose(
      'iconStyle',
      ICON_STYLES.map(style => style.id),
    ),
    animationSpeed: choose('animationSpeed', ['slow', 'normal', 'fast']),
    texture: choose('texture', TEXTURES),
  }
}

export const loadAppearance = (userId?: UserId): AppearancePreferences =>
  normalizeAppearance(readRecordSetting(appearanceStorageKey(userId)))

export function saveAppearance(userId: UserId, wanted: AppearancePreferences): AppearancePreferences {
  const preferences = normalizeAppearance(wanted)
  const key = appearanceStorageKey(userId)
  try {
    for (const place of new Set([key, appearanceStorageKey()]))
      localStorage.setItem(place, JSON.stringify(preferences))
  } catch {
    // This window shows it all the same, until it is loaded again.
  }
  emitAppEvent('tavro-appearance-changed', { key, preferences })
  return preferences
}

/** Somebody who comes here for the first time begins with the defaults, not with what the last person chose. */
export function beginAppearance(userId: string | number): void {
  if (Object.keys(readRecordSetting(appearanceStorageKey(userId))).length) return
  saveAppearance(userId, DEFAULT_APPEARANCE)
  try {
    localStorage.setItem(lsColon(`appearance:setup:2026-10-icons:${userId}`), 'done')
  } catch {
    // Only a mark.
  }
}
