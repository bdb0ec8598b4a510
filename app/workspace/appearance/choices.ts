/** What a person can choose from, each list in the order in which it is offered. */

interface AccentPair {
  /**
   * Compared with the saved `accent` and used as a React key, so it has to be unique and should
   * not change once people have chosen it.
   */
  id: string
  label: string
  color: string
  secondary: string
}

/** Stands in for an unknown pair. */
export const DEFAULT_PAIR: AccentPair = {
  id: 'orange',
  label: 'Orange',
  color: '#ff6b35',
  secondary: '#f7931e',
}

/**
 * The default is the same object as above, so its colours are written once and it is offered
 * first.
 */
export const ACCENT_PAIRS: readonly AccentPair[] = [
  DEFAULT_PAIR,
  { id: 'blue', label: 'Blue', color: '#3b82f6', secondary: '#06b6d4' },
  { id: 'green', label: 'Green', color: '#22c55e', secondary: '#a3e635' },
  { id: 'violet', label: 'Purple', color: '#8b5cf6', secondary: '#ec4899' },
  { id: 'rose', label: 'Red', color: '#ef4444', secondary: '#f97316' },
  { id: 'cyan', label: 'Ocean', color: '#06b6d4', secondary: '#3b82f6' },
  { id: 'teal', label: 'Lagoon', color: '#14b8a6', secondary: '#6366f1' },
  { id: 'mint', label: 'Mint', color: '#10b981', secondary: '#38bdf8' },
  { id: 'lime', label: 'Citrus', color: '#84cc16', secondary: '#facc15' },
  { id: 'gold', label: 'Gold', color: '#eab308', secondary: '#fb923c' },
  { id: 'amber', label: 'Sunset', color: '#f59e0b', secondary: '#e879f9' },
  { id: 'coral', label: 'Coral', color: '#fb7185', secondary: '#fbbf24' },
  { id: 'pink', label: 'Candy', color: '#ec4899', secondary: '#22d3ee' },
  { id: 'indigo', label: 'Twilight', color: '#6366f1', secondary: '#2dd4bf' },
  { id: 'slate', label: 'Steel', color: '#68788f', secondary: '#38bdf8' },
]

/**
 * Each row is an id and the label shown for it. The ids also select the drawing, so a new row
 * without an entry there is drawn as orbs.
 */
export const BACKGROUNDS = [
  ['particles', 'Antigravity'],
  ['flow', 'Flow'],
  ['network', 'Network'],
  ['orbs', 'Orbs'],
  ['aurora', 'Aurora'],
  ['off', 'Plain'],
] as const
/**
 * Index 0 takes the ids, not the labels; a new row widens the type by itself.
 */
export type Background = (typeof BACKGROUNDS)[number][0]

export const TEXTURES = ['none', 'grain', 'dots', 'grid', 'waves', 'halftone', 'contour', 'hex'] as const
export type Texture = (typeof TEXTURES)[number]
