/*
 * Holds the ready-made looks of a shop and builds a full design from one of them.
 * buildTemplateDesign picks a template, puts its colours and the store's name into a fixed run of
 * sections, and sends the result through normalizeShopDesign like a stored design. designOrDefault
 * chooses between a stored design and the first template.
 */
import {
  createSection,
  type FontKey,
  type SectionType,
  type ShopDesign,
  type ShopDesignSection,
} from './design'
import { isShopDesign, normalizeShopDesign } from './normalizeShopDesign'

export interface ShopTemplate {
  id: string
  name: string
  subtitle: string
  /**
   * The page colour becomes the theme's background, the accent also fills the banner, and the tint
   * lies behind the hero.
   */
  colors: readonly [page: string, accent: string, tint: string]
  font: FontKey
  layout: 'split' | 'stack' | 'cover'
  /** Without one the hero keeps its usual heading. */
  headline?: string
}

export interface StoreNames {
  shop_name?: string | null
  business_name?: string | null
}

/**
 * The type demands at least one entry, so the fallback to the first is never undefined. The order
 * matters for that: an unknown template id gets whichever template stands first.
 */
export const SHOP_TEMPLATES: readonly [ShopTemplate, ...ShopTemplate[]] = [
  {
    id: 'studio',
    name: 'Everyday studio',
    subtitle: 'Calm, considered and welcoming',
    colors: ['#f7f6f2', '#27664e', '#e4ebe5'],
    font: 'modern',
    layout: 'split',
  },
  {
    id: 'boutique',
    name: 'The boutique',
    subtitle: 'Editorial style for fashion & beauty',
    colors: ['#fcf2ec', '#9c3f56', '#efd5d9'],
    font: 'editorial',
    layout: 'cover',
    headline: 'A little more you.',
  },
  {
    id: 'market',
    name: 'Fresh market',
    subtitle: 'Bright shelves for everyday essentials',
    colors: ['#f6faef', '#426522', '#e9f1cf'],
    font: 'classic',
    layout: 'split',
    headline: 'Fresh finds. Everyday favourites.',
  },
  {
    id: 'tech',
    name: 'Future store',
    subtitle: 'Bold contrast for devices & accessories',
    colors: ['#111827', '#b7ee62', '#243347'],
    font: 'modern',
    layout: 'split',
    headline: 'Make room for what’s next.',
  },
  {
    id: 'journal',
    name: 'The collection',
    subtitle: 'A story-led home for craft & lifestyle',
    colors: ['#f4eee3', '#6d4933', '#e6d8c5'],
    font: 'editorial',
    layout: 'stack',
    headline: 'Objects with a story.',
  },
  {
    id: 'minimal',
    name: 'Pure essentials',
    subtitle: 'Clean lines. Products in the spotlight.',
    colors: ['#ffffff', '#222222', '#f0f0f0'],
    font: 'mono',
    layout: 'stack',
  },
]

/**
 * Colours that must stay readable together. accentText is drawn dark here because the accent that
 * goes with it is a light one.
 */
const ON_DARK = { surface: '#1d293b', text: '#f5f8ff', accentText: '#111827' }
const ON_LIGHT = { surface: '#ffffff', text: '#292922', accentText: '#ffffff' }

/**
 * Each call makes a new section id, so two designs built from one template share no ids.
 */
const section = (type: SectionType, fields: Partial<ShopDesignSection>) => ({
  ...createSection(type),
  ...fields,
})

/**
 * The store's names are optional. An empty shop_name falls through to business_name, and without
 * either the hero says "YOUR STORE".
 */
export function buildTemplateDesign(templateId: string, store: StoreNames = {}): ShopDesign {
  const { id, colors, font, layout, headline } =
    SHOP_TEMPLATES.find(one => one.id === templateId) ?? SHOP_TEMPLATES[0]
  const [background, accent, tint] = colors
  // Tied to the id, not worked out from the colours: another template with a dark page has to be
  // named here to get light text.
  const inks = id === 'tech' ? ON_DARK : ON_LIGHT
  // Normalizing sets the version and drops the `false` that stands in the list when a template has
  // no story section. So "studio" ends with 5 sections and "journal" with 6. Without a headline
  // nothing is spread, and the hero keeps the title from createSection.
  return normalizeShopDesign({
    template: id,
    theme: { background, accent, ...inks, font, radius: id === 'minimal' || id === 'journal' ? 0 : 18 },
    announcement: 'Welcome to our online store',
    sections: [
      section('hero', {
        eyebrow: store.shop_name || store.business_name || 'YOUR STORE',
        ...(headline && { title: headline }),
        layout,
        background: tint,
      }),
      section('collections', { title: 'Find your favourites', padding: 24 }),
      section('products', { title: 'The latest collection', sort: 'newest' }),
      section('banner', {
        title: 'A store you can make your own.',
        text: 'Thoughtfully selected. Ready to discover.',
        background: accent,
        foreground: inks.accentText,
        align: 'center',
      }),
      (id === 'journal' || id === 'boutique') &&
        section('text', {
          title: 'Our story',
          text: 'Tell customers what makes your store special.',
          align: 'center',
        }),
      section('products', { title: 'More to love', limit: 4 }),
    ],
  })
}

/**
 * A stored value of another version is replaced by the template, not converted; one of the present
 * version is still repaired before use.
 */
export const designOrDefault = (value: unknown, store: StoreNames): ShopDesign =>
  isShopDesign(value) ? normalizeShopDesign(value) : buildTemplateDesign('studio', store)
