/**
 * Defines the shape of a shop's home page design, with its limits, its allowed words and the
 * starting values of a section. The keys of the font and label tables are also the types FontKey
 * and SectionType, so a new entry widens both the type and what normalizeShopDesign accepts.
 * createSection supplies a complete section, moveSection reorders a design without changing the
 * one it was given, and chosen reads the fields that have a fixed set of words.
 */
export const FONT_STACKS = {
  modern: 'Inter, system-ui, sans-serif',
  editorial: 'Georgia, serif',
  classic: 'Verdana, sans-serif',
  mono: 'ui-monospace, monospace',
}
export type FontKey = keyof typeof FONT_STACKS

export const SECTION_TYPE_LABELS = {
  hero: 'Hero',
  products: 'Product collection',
  collections: 'Category / brand / tag links',
  image: 'Photo',
  gallery: 'Photo gallery',
  video: 'Video',
  text: 'Text',
  banner: 'Announcement',
  spacer: 'Space',
}
export type SectionType = keyof typeof SECTION_TYPE_LABELS

/**
 * normalizeShopDesign cuts longer lists to these two limits and keeps the entries that come first.
 */
export const MOST_SECTIONS = 40
export const MOST_GALLERY_PHOTOS = 12

/** A stored design may hold other words in these fields: only the listed ones are drawn, else the first. */
export const SECTION_CHOICES = {
  layout: ['split', 'stack', 'cover'],
  align: ['left', 'center', 'right'],
  filterBy: ['all', 'category', 'brand', 'tag'],
  sort: ['name', 'newest', 'price_asc', 'price_desc'],
  groupBy: ['category', 'brand', 'tag'],
  imageFit: ['cover', 'contain'],
  imagePosition: ['center', 'top', 'bottom', 'left', 'right'],
} as const
type ChoiceField = keyof typeof SECTION_CHOICES

/**
 * Read these fields through here when drawing: normalizeShopDesign passes them on as stored. An
 * imageFit of "url(x)" gives "cover", and the result has the narrow type of the listed words.
 */
export function chosen<Field extends ChoiceField>(
  section: ShopDesignSection,
  field: Field,
): (typeof SECTION_CHOICES)[Field][number] {
  const choices: readonly (typeof SECTION_CHOICES)[Field][number][] = SECTION_CHOICES[field]
  return choices.find(choice => choice === section[field]) ?? SECTION_CHOICES[field][0]
}

export interface ShopDesignTheme {
  background: string
  surface: string
  text: string
  accent: string
  accentText: string
  font: FontKey
  radius: number
  width: number
  gap: number
  mobileGap: number
}

/** Every section carries every field; its type ignores those that it does not use. */
export interface ShopDesignSection extends Record<ChoiceField, string> {
  /**
   * Unique within a normalized design; moveSection finds a section by it.
   */
  id: string
  type: SectionType
  title: string
  text: string
  eyebrow: string
  image: string
  video: string
  images: string[]
  alt: string
  button: string
  link: string
  /**
   * Empty or a colour of six hex digits once normalized, and so is the foreground.
   */
  background: string
  foreground: string
  padding: number
  mobilePadding: number
  columns: number
  mobileColumns: number
  limit: number
  filterValue: string
  hidden: boolean
  mobileHidden: boolean
  mobileImageFirst: boolean
}

/** The home page of a shop. */
export interface ShopDesign {
  /**
   * The mark by which isShopDesign knows a design. Raising it means changing that check too, or
   * stored designs give way to the default template.
   */
  version: 2
  template: string
  theme: ShopDesignTheme
  announcement: string
  footer: string
  sections: ShopDesignSection[]
}

/** What the server keeps for a business. A save names the `revision` that its edits started from. */
export interface ShopDesignRecord {
  draft: ShopDesign | null
  published: ShopDesign | null
  revision: number
  saved_at: string | null
  published_at: string | null
}

export type MediaField = 'image' | 'video' | 'images'

/**
 * Counted in units of 1024, so a photo may have 10,485,760 bytes. The message below states the
 * same limits in words and must change with them.
 */
export const MOST_MEDIA_BYTES = { photo: 10 * 1024 * 1024, video: 40 * 1024 * 1024 }
export const MEDIA_TOO_LARGE = 'Maximum size: 10 MB for each photo, 40 MB for each video.'

/** A page that came by plain http has no `randomUUID`. */
export const newSectionId = () =>
  `s_${globalThis.crypto?.randomUUID?.() ?? `${Date.now()}_${Math.random().toString(36).slice(2)}`}`

/**
 * Also the source of fallbacks for normalizeSection, so a new default here changes how stored
 * sections with missing fields are read. The words for the choice fields are the first ones in
 * SECTION_CHOICES, which keeps both fallbacks alike.
 */
export function createSection(type: SectionType = 'text'): ShopDesignSection {
  const isHero = type === 'hero'
  return {
    id: newSectionId(),
    type,
    title: isHero ? 'Good things, chosen for you.' : SECTION_TYPE_LABELS[type],
    text: isHero ? 'Discover your next favourite. Shop our latest collection.' : '',
    eyebrow: isHero ? 'WELCOME TO OUR STORE' : '',
    image: '',
    video: '',
    images: [],
    alt: '',
    button: isHero ? 'Explore the collection' : '',
    link: '#catalog',
    layout: 'split',
    align: 'left',
    background: '',
    foreground: '',
    padding: 32,
    mobilePadding: 20,
    columns: 4,
    mobileColumns: 2,
    limit: 8,
    filterBy: 'all',
    filterValue: '',
    sort: 'name',
    groupBy: 'category',
    hidden: false,
    mobileHidden: false,
    mobileImageFirst: false,
    imageFit: 'cover',
    imagePosition: 'center',
  }
}

/** Exchanges a section with the one `offset` places further down; those between stay where they are. */
export function moveSection(design: ShopDesign, id: string, offset: number): ShopDesign {
  // An unknown id gives -1, and the entry at -1 is undefined.
  const from = design.sections.findIndex(section => section.id === id)
  const moved = design.sections[from]
  const other = design.sections[from + offset]
  // Both must be checked: with an unknown id and an offset of 1, `other` would be the first
  // section although nothing is to be moved. Returning the same object lets a caller see by
  // identity that nothing changed.
  if (!moved || !other) return design
  // Of A, B, C, moving A by 2 gives C, B, A.
  const exchange = (section: ShopDesignSection) =>
    section === moved ? other : section === other ? moved : section
  return { ...design, sections: design.sections.map(exchange) }
}
