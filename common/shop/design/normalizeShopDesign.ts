/*
 * Rebuilds a design from a value of unknown shape, such as stored JSON. Small readers each turn
 * one unknown value into a text, number, colour or list with a fallback, and normalizeShopDesign
 * applies them to the theme and to each usable section. The sections share one set of used ids, so
 * their order decides which of two equal ids survives. A finished design passes through unchanged,
 * so it may be normalized again.
 */
import {
  createSection,
  FONT_STACKS,
  type FontKey,
  MOST_GALLERY_PHOTOS,
  MOST_SECTIONS,
  SECTION_TYPE_LABELS,
  type SectionType,
  type ShopDesign,
  type ShopDesignSection,
} from './design'
import { sanitizeDesignLink } from './links'

type Fields = Record<string, unknown>

/**
 * Null counts as an object too, but spreading it gives an empty record, so reading a field of the
 * result does not throw.
 */
const fieldsOf = (value: unknown): Fields => (typeof value === 'object' ? { ...value } : {})
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

/** A cut through an emoji takes its first half too: no database stores half a letter. */
function textOf(value: unknown, mostLetters?: number): string {
  // Lists, objects, booleans and null become the empty text, so callers can add a default with ||.
  const text = typeof value === 'string' || typeof value === 'number' ? String(value) : ''
  return text.slice(0, mostLetters).replace(/[\ud800-\udbff]$/, '')
}

const colour = (value: unknown, fallback: string) =>
  typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value) ? value : fallback

/**
 * Numbers out of range are moved to the nearest limit, not replaced: a width of 500 becomes 760,
 * and 9 columns become 6. The fallback is for what is no number at all.
 */
function within(value: unknown, least: number, most: number, fallback: number): number {
  // Objects are turned away first, as Number([5]) would be 5. Null and the empty text convert to 0
  // and then meet the limits, while a missing value gives NaN and so the fallback.
  const number = value === null || typeof value !== 'object' ? Number(value) : Number.NaN
  return Number.isFinite(number) ? Math.min(most, Math.max(least, number)) : fallback
}

/**
 * Own keys only: "toString" is inherited by every plain object and would otherwise pass as a font.
 */
const isFont = (value: unknown): value is FontKey =>
  typeof value === 'string' && Object.hasOwn(FONT_STACKS, value)

export function isSection(value: unknown): value is Fields & { type: SectionType } {
  const { type } = fieldsOf(value)
  return typeof type === 'string' && Object.hasOwn(SECTION_TYPE_LABELS, type)
}

/** Only a document of the present version is read as a design. */
export const isShopDesign = (value: unknown): value is Fields => fieldsOf(value).version === 2

function normalizeSection(given: Fields & { type: SectionType }, usedIds: Set<string>): ShopDesignSection {
  // Gives both the defaults and a spare id, for a given id that is missing, malformed or taken.
  const fresh = createSection(given.type)
  const id =
    typeof given.id === 'string' && /^[\w-]{1,80}$/.test(given.id) && !usedIds.has(given.id)
      ? given.id
      : fresh.id
  // Recorded for the sections that follow, so the first holder of an id keeps it.
  usedIds.add(id)
  // Given fields lie over the defaults, which is how unknown fields, the choice fields and the
  // hidden flags survive unchecked. A missing button text therefore takes its default, whereas
  // title, text and link are read from `given` below and become empty.
  const laid = { ...fresh, ...given }
  return {
    ...laid,
    id,
    title: textOf(given.title, 200),
    text: textOf(given.text, 5000),
    // Drawn as they are: a list or an object in their place would bring the whole page down.
    eyebrow: textOf(laid.eyebrow),
    alt: textOf(laid.alt),
    button: textOf(laid.button),
    filterValue: textOf(laid.filterValue),
    image: sanitizeDesignLink(given.image, true),
    video: sanitizeDesignLink(given.video, true),
    link: sanitizeDesignLink(given.link),
    images: listOf(given.images)
      .slice(0, MOST_GALLERY_PHOTOS)
      .map(address => sanitizeDesignLink(address, true))
      .filter(Boolean),
    padding: within(given.padding, 0, 100, fresh.padding),
    mobilePadding: within(given.mobilePadding, 0, 60, fresh.mobilePadding),
    columns: within(given.columns, 1, 6, fresh.columns),
    mobileColumns: within(given.mobileColumns, 1, 2, fresh.mobileColumns),
    limit: within(given.limit, 1, 24, fresh.limit),
    background: colour(given.background, ''),
    foreground: colour(given.foreground, ''),
  }
}

/** Makes a design of anything. It repairs and never fails; fields of a section that it does not know stay. */
export function normalizeShopDesign(value?: unknown): ShopDesign {
  const given = fieldsOf(value)
  const theme = fieldsOf(given.theme)
  // Filled while the sections are mapped in order. Entries without a known type are filtered out
  // before the cut to MOST_SECTIONS, so they take up no place.
  const usedIds = new Set<string>()
  return {
    version: 2,
    template: textOf(given.template) || 'studio',
    theme: {
      background: colour(theme.background, '#f7f6f2'),
      surface: colour(theme.surface, '#ffffff'),
      text: colour(theme.text, '#202a27'),
      accent: colour(theme.accent, '#27664e'),
      accentText: colour(theme.accentText, '#ffffff'),
      font: isFont(theme.font) ? theme.font : 'modern',
      radius: within(theme.radius, 0, 32, 18),
      width: within(theme.width, 760, 1600, 1200),
      gap: within(theme.gap, 8, 48, 20),
      mobileGap: within(theme.mobileGap, 8, 28, 12),
    },
    announcement: textOf(given.announcement, 200),
    footer: textOf(given.footer, 500) || 'Thank you for shopping with us.',
    sections: listOf(given.sections)
      .filter(isSection)
      .slice(0, MOST_SECTIONS)
      .map(section => normalizeSection(section, usedIds)),
  }
}
