/*
 * Turns whatever was stored into a complete set of display preferences, field by field, so that
 * one bad value does not cost the others. Numbers are held within PREF_RANGES, lists of words go
 * through chosenOf, and greetings through mergeGreetings. DisplayPrefs is inferred from the
 * result, so a field added to normalizeDisplayPrefs joins the type too.
 */
import { fieldsOf, itemsOf } from './cart'
import { GREETING_LANGS, mergeGreetings } from './greetings'
import type { DisplayMedia } from './media'

// biome-ignore format: a list of words
export const CELEBRATION_THEMES = [
  'hearts', 'flowers', 'roses', 'lotus', 'butterflies', 'balloons', 'confetti',
  'fireworks', 'sparkle', 'rainbow', 'lanterns', 'gifts', 'space',
] as const

export type CelebrationTheme = (typeof CELEBRATION_THEMES)[number]

export const PREF_RANGES = {
  slideshowSeconds: { min: 3, max: 30, usual: 8 },
  gap: { min: 0, max: 64, usual: 16 },
  paddingX: { min: 0, max: 48, usual: 16 },
  keypadWidth: { min: 16, max: 46, usual: 26 },
  cartScale: { min: 80, max: 140, usual: 100 },
  keypadScale: { min: 80, max: 140, usual: 100 },
  fontScale: { min: 80, max: 150, usual: 100 },
  celebrateSeconds: { min: 3, max: 30, usual: 10 },
}

/** Those that are known, each once; all of them in place of none. */
function chosenOf<Word>(stored: unknown, all: readonly Word[]): Word[] {
  // The order is that of the stored list. Comparing with the known words drops strangers: "space"
  // and "snow" leave "space".
  const chosen = [...new Set(itemsOf(stored))].flatMap(word => all.filter(known => known === word))
  return chosen.length > 0 ? chosen : [...all]
}

/** How all displays of a business look. What is named after a keypad steers the panel of photos and videos. */
export type DisplayPrefs = ReturnType<typeof normalizeDisplayPrefs>

export interface DisplaySettings {
  prefs: DisplayPrefs
  media: DisplayMedia[]
}

export function normalizeDisplayPrefs(stored: unknown) {
  const prefs = fieldsOf(stored)
  function number(name: keyof typeof PREF_RANGES): number {
    const { min, max, usual } = PREF_RANGES[name]
    const given = prefs[name]
    // Number() would turn a list such as [5] into 5, so objects count as no number. Null is let
    // through and becomes 0, which ends at the minimum: a fontScale of null gives 80, while a
    // missing one gives the usual 100.
    const value = given && typeof given === 'object' ? Number.NaN : Number(given)
    return Number.isNaN(value) ? usual : Math.min(max, Math.max(min, value))
  }
  // A switch compared with "!== false" is on unless it was stored as false; one compared with "===
  // true" is off unless stored as true. Words must match exactly, so "LEFT" gives "right".
  return {
    idleMediaEnabled: prefs.idleMediaEnabled !== false,
    slideshowSeconds: number('slideshowSeconds'),
    muteVideo: prefs.muteVideo !== false,
    showKeypad: prefs.showKeypad !== false,
    keypadSide: prefs.keypadSide === 'left' ? ('left' as const) : ('right' as const),
    gap: number('gap'),
    paddingX: number('paddingX'),
    keypadWidth: number('keypadWidth'),
    cartScale: number('cartScale'),
    keypadScale: number('keypadScale'),
    fontScale: number('fontScale'),
    celebrateSeconds: number('celebrateSeconds'),
    celebrateHold: prefs.celebrateHold === 'timed' ? ('timed' as const) : ('until_next' as const),
    celebrateThemes: chosenOf(prefs.celebrateThemes, CELEBRATION_THEMES),
    greetingLangs: chosenOf(prefs.greetingLangs, GREETING_LANGS),
    greetings: mergeGreetings(prefs.greetings),
    itemAddVideo: prefs.itemAddVideo === true,
  }
}
