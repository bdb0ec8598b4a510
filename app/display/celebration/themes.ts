/*
 * Holds the look of each celebration as plain data: a label, a hue for the light, the shapes that
 * fall and a count. Nothing is computed here. The record is keyed by `CelebrationTheme`, so the
 * type check fails when a theme of the preferences has no entry.
 */
import type { CelebrationTheme } from '../../../common/display/prefs'
import type { Shape } from './Drawing'

/**
 * The tuple type of `shapes` demands at least one entry, so the first can be read without a check
 * for an empty list.
 */
interface Theme {
  label: string
  /** Of the light behind the scene, in degrees. */
  hue: number
  /** What falls, in turn. The first stands for the theme. */
  shapes: [Shape, ...Shape[]]
  count: number
}

/**
 * A shape listed twice takes two turns: roses go rose, rose, blossom, so two in three are roses.
 */
export const THEMES: Record<CelebrationTheme, Theme> = {
  hearts: { label: 'Hearts', hue: 345, shapes: ['heart', 'pinkHeart'], count: 36 },
  flowers: { label: 'Flowers', hue: 320, shapes: ['blossom', 'daisy', 'rose'], count: 36 },
  roses: { label: 'Roses', hue: 355, shapes: ['rose', 'rose', 'blossom'], count: 28 },
  lotus: { label: 'Lotus', hue: 190, shapes: ['lotus', 'blossom', 'lotus', 'drop'], count: 28 },
  butterflies: { label: 'Butterflies', hue: 220, shapes: ['butterfly', 'sparkle', 'blossom'], count: 28 },
  balloons: { label: 'Balloons', hue: 200, shapes: ['balloon', 'blueBalloon', 'goldBalloon'], count: 28 },
  confetti: { label: 'Confetti', hue: 280, shapes: ['paper'], count: 48 },
  fireworks: { label: 'Fireworks', hue: 250, shapes: ['star', 'sparkle'], count: 28 },
  sparkle: { label: 'Sparkle', hue: 45, shapes: ['sparkle', 'star'], count: 28 },
  rainbow: { label: 'Rainbow', hue: 160, shapes: ['rainbow', 'sparkle', 'blossom', 'pinkHeart'], count: 28 },
  lanterns: { label: 'Lanterns', hue: 20, shapes: ['lantern', 'sparkle', 'lantern', 'moon'], count: 28 },
  gifts: { label: 'Gifts', hue: 270, shapes: ['gift', 'bow', 'heart', 'sparkle'], count: 28 },
  space: { label: 'Space', hue: 235, shapes: ['rocket'], count: 56 },
}
