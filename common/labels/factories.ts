/*
 * Builds new label templates and their elements, complete with defaults. An element is layered
 * from common values, then those of its type, then the caller's overrides. A text box may also get
 * two children, made by the same function, and the default template is put together from three
 * such elements.
 */
import { DEFAULT_BOX_CONTENT, DEFAULT_BOX_PRICE_FORMAT, DEFAULT_DATE_FORMAT } from './catalogues'
import { LAST_CELL_MARKER_DEFAULTS } from './layoutDefaults'
import type { BarcodeTemplateElement, BarcodeTemplateV2, ElementType } from './template'
import { DEFAULT_FONT_FILE } from './zplText'

type Fields = Partial<BarcodeTemplateElement>

/** For templates and for their elements. */
export function newTemplateId(): string {
  // Seven base 36 digits, about 78 billion combinations, keep apart ids made in the same
  // millisecond, as happens when a template's elements are created together.
  const letters = Array.from({ length: 7 }, () => Math.floor(Math.random() * 36).toString(36))
  return `v2_${Date.now().toString(36)}_${letters.join('')}`
}

const RUPEES = { price_prefix: 'Rs.', price_suffix: '/=' }
/**
 * Spread first in its users, so that `print_date` can replace the font size with 9.
 */
const DATE = { font_size: 12, height: 3, date_format: DEFAULT_DATE_FORMAT }

/**
 * Only what differs from the common values in `createTemplateElement`. The record type demands an
 * entry for each element type, even a new one.
 */
const TYPE_DEFAULTS: Record<ElementType, Fields> = {
  company_name: { font_size: 24, font_weight: 'bold', height: 4 },
  product_name: { font_size: 18, height: 3.5, max_length: 18 },
  item_code: { font_size: 14, height: 3 },
  barcode: { height: 5, barcode_symbology: 'CODE128', barcode_show_text: false, barcode_fake_bars: true },
  qrcode: { width: 8, height: 8 },
  price: { font_size: 22, font_weight: 'bold', height: 4, ...RUPEES, price_format: 'with_decimal' },
  display_price: {
    font_size: 16,
    height: 3.5,
    ...RUPEES,
    price_cross_out: true,
    price_cross_style: 'single',
  },
  display_profit_percent: { font_size: 14, height: 3 },
  variant_name: { font_size: 14, height: 3 },
  expiry_date: { ...DATE, content: 'EXP: ' },
  manufacture_date: { ...DATE, content: 'MFG: ' },
  print_date: { ...DATE, width: 18, font_size: 9 },
  warranty: { font_size: 12, height: 3, content: 'Warranty: ' },
  custom_text: { font_size: 14, height: 3, content: 'Custom text' },
  text_box: {
    height: 3.5,
    font_size: 9,
    content: DEFAULT_BOX_CONTENT,
    price_format: DEFAULT_BOX_PRICE_FORMAT,
  },
  image: { width: 10, height: 10, image_data: '', image_url: '', image_fit: 'contain' },
}

/** The overrides change anything but `id` and `type`. A text box that is given a `content` has no children. */
export function createTemplateElement(type: ElementType, overrides: Fields = {}): BarcodeTemplateElement {
  // Spread again at the end, because overrides could carry another element's `id` or `type`.
  const identity = { id: newTemplateId(), type }
  const element: BarcodeTemplateElement = {
    ...identity,
    enabled: true,
    x: 1,
    y: 1,
    width: 28,
    height: 4,
    rotation: 'N',
    text_align: 'center',
    font_family: 'Arial',
    font_size: 18,
    font_weight: 'normal',
    font_style: 'normal',
    color: '#000000',
    content: '',
    show_background: false,
    background_color: '#ffffff',
    ...TYPE_DEFAULTS[type],
    ...overrides,
    ...identity,
  }
  // Even an empty `content` counts as given. The children made below are no text boxes, so they
  // return here and the recursion ends.
  if (type !== 'text_box' || overrides.elements || typeof overrides.content === 'string') return element

  const { font_family, font_size, font_weight, font_style } = element
  // Taken from the finished box, so an overridden font size of 12 reaches both children.
  const font = { font_family, font_size, font_weight, font_style }
  // Blanks the "Rs." and "/=" that a price has by default: 1250 prints without them inside a box.
  const barePrice = { price_prefix: '', price_suffix: '', price_format: DEFAULT_BOX_PRICE_FORMAT }
  return {
    ...element,
    elements: [
      createTemplateElement('price', { ...font, ...barePrice }),
      createTemplateElement('item_code', font),
    ],
    box_content: overrides.box_content ?? DEFAULT_BOX_CONTENT,
    box_gap_mm: overrides.box_gap_mm ?? 0,
  }
}

/** Until somebody names it. */
export const NEW_TEMPLATE = 'New Template'

/**
 * Each call makes new element ids. The cells fit the page's width: 1.5 margin, three cells of 31
 * and two gaps of 1.7 make 97.9 of 99.
 */
export function createDefaultTemplateV2(): BarcodeTemplateV2 {
  return {
    template_name: NEW_TEMPLATE,
    is_default: false,
    page_width: 99,
    page_height: 17,
    cells_per_page: 3,
    cell_border_enabled: false,
    cell_border_width_mm: 0.25,
    cell_border_inset_mm: 0,
    cell_width: 31,
    cell_height: 17,
    cell_gap: 1.7,
    page_left_margin: 1.5,
    page_top_margin: 1.7,
    ...LAST_CELL_MARKER_DEFAULTS,
    darkness: 30,
    speed: 2,
    auto_print_interval: 10,
    print_protocol: 'zpl_image',
    zpl_text_mode: 'unicode_font',
    zpl_font_file_preset: DEFAULT_FONT_FILE,
    zpl_font_file: DEFAULT_FONT_FILE,
    zpl_font_letter: 'Z',
    elements: [
      createTemplateElement('product_name', { x: 1, y: 1, width: 29, height: 3 }),
      createTemplateElement('barcode', { x: 1, y: 5, width: 29, height: 6 }),
      createTemplateElement('price', { x: 1, y: 12, width: 29, height: 4 }),
    ],
  }
}
