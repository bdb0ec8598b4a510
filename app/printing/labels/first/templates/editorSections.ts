/*
 * Describes the template editor as data: which sections it has, which fields they hold and in what
 * order they appear. Small builders make the fields that the printed lines share, such as
 * centring, font size, place and rotation, from the name of the line. The editor draws the result
 * and adds no fields itself.
 */
import type {
  StickerLine,
  StickerTemplate,
  StickerTextLine,
} from '../../../../../common/labels/stickerTemplate'

/** The value of a field says what it is entered in, unless it has a range or options. */
export interface EditorField {
  /**
   * Also the key under which the form keeps the value, so it has to be a field of StickerTemplate.
   */
  name: keyof StickerTemplate
  label: string
  help?: string
  placeholder?: string
  /**
   * Turns the number field into a slider with these ends.
   */
  range?: { min: number; max: number }
  options?: { value: string; label: string }[]
}

/**
 * The title serves as the key of the section on screen as well, so no two may be the same.
 */
interface EditorSection {
  title: string
  /** While this switch is off, the fields are hidden and keep their values. */
  shownBy?: EditorField
  fields: EditorField[]
}

const one = (name: EditorField['name'], label: string, more?: Partial<EditorField>): EditorField => ({
  name,
  label,
  ...more,
})

/**
 * The order counts: the place in this list times 90 gives the degrees in the label. The letters
 * are the ones ZPL takes for the orientation of a field.
 */
const TURNS = [
  ['N', 'Normal'],
  ['R', 'Rotate Right'],
  ['I', 'Inverted'],
  ['B', 'Rotate Left'],
] as const

/**
 * For "R", the second entry, the long form reads "R - 90° (Rotate Right)" and the short one "R -
 * 90°". The stored value is the letter in both.
 */
const rotation = (line: StickerLine, length: 'long' | 'short') =>
  one(`${line}_rotation`, 'Rotation', {
    options: TURNS.map(([value, word], quarters) => ({
      value,
      label: `${value} - ${quarters * 90}°${length === 'long' ? ` (${word})` : ''}`,
    })),
  })

const centre = (line: StickerLine) => one(`${line}_center_align`, 'Center Align')
/**
 * The editor allows negative numbers by the ending "_position", which both of these names have. A
 * negative X offset moves a line to the left.
 */
const place = (line: StickerLine) => [
  one(`${line}_y_position`, 'Y Position (mm)'),
  one(`${line}_x_position`, 'X Offset (mm)', { help: '+ right, - left' }),
]
/**
 * For text lines only: a bar code has no font size, so its section takes the place fields
 * directly.
 */
const row = (line: StickerTextLine) => [one(`${line}_font_size`, 'Font Size'), ...place(line)]
const plain = (line: StickerTextLine) => [centre(line), ...row(line), rotation(line, 'short')]

/**
 * Makes a section with a switch of its own. The switch is the "_enabled" field of the line, the
 * same one that decides whether the line is printed.
 */
const element = (
  line: StickerLine,
  title: string,
  switchLabel: string,
  fields: EditorField[],
): EditorSection => ({
  title,
  shownBy: one(`${line}_enabled`, switchLabel),
  fields,
})

/**
 * The values are stored in the template, and the generator compares them with 'without_decimal'. A
 * changed word here would bring the decimals back in print.
 */
const PRICE_FORMATS = [
  { value: 'with_decimal', label: 'With Decimal' },
  { value: 'without_decimal', label: 'Without' },
]

/**
 * Sections and fields are shown in this order. Those without shownBy are open at all times, while
 * the others show just their switch until it is turned on.
 */
export const EDITOR_SECTIONS: EditorSection[] = [
  {
    title: 'Template Info',
    fields: [
      one('template_name', 'Template Name', { placeholder: 'e.g., Standard 3-Cell Layout' }),
      one('is_default', 'Set as Default Template'),
    ],
  },
  {
    title: 'Page Layout',
    fields: [
      one('page_width', 'Page Width (mm)'),
      one('page_height', 'Page Height (mm)'),
      one('cells_per_page', 'Cells Per Page'),
      one('cell_width', 'Cell Width (mm)'),
      one('cell_height', 'Cell Height (mm)'),
      one('cell_gap', 'Cell Gap (mm)'),
      one('page_left_margin', 'Left Margin (mm)'),
      one('page_top_margin', 'Top Margin (mm)'),
    ],
  },
  {
    title: 'Printer Settings',
    fields: [
      one('darkness', 'Darkness (0-30)', { range: { min: 0, max: 30 } }),
      one('speed', 'Speed (2-14)', { range: { min: 2, max: 14 } }),
      one('auto_print_interval', 'Auto-Print Interval (seconds)'),
    ],
  },
  element('company_name', 'Company Name', 'Show Company Name', [
    one('company_name_show_background', 'Show Background'),
    centre('company_name'),
    ...row('company_name'),
    one('company_name_height', 'Height (mm)'),
    rotation('company_name', 'long'),
  ]),
  element('product_name', 'Product Name', 'Show Product Name', [
    one('product_name_show_item_code', 'Show Item Code with Name'),
    centre('product_name'),
    ...row('product_name'),
    one('product_name_max_length', 'Max Length'),
    rotation('product_name', 'long'),
  ]),
  element('item_code', 'Item Code', 'Show Item Code (Separate Line)', plain('item_code')),
  element('barcode', 'Barcode', 'Show Barcode', [
    one('barcode_center_align', 'Center Align Barcode'),
    ...place('barcode'),
    one('barcode_height', 'Height (mm)'),
    one('barcode_width', 'Bar Width'),
    rotation('barcode', 'long'),
  ]),
  element('price', 'Price Display', 'Show Price', [
    centre('price'),
    ...row('price'),
    one('price_format', 'Format', { options: PRICE_FORMATS }),
    one('price_prefix', 'Prefix'),
    one('price_suffix', 'Suffix'),
    rotation('price', 'long'),
  ]),
  element('variant_name', 'Variant Name', 'Show Variant Name', plain('variant_name')),
  element('expiry_date', 'Expiry Date', 'Show Expiry Date', plain('expiry_date')),
  element('manufacture_date', 'Manufacture Date', 'Show Manufacture Date', plain('manufacture_date')),
  element('custom_text', 'Custom Text', 'Show Custom Text', [
    one('custom_text_content', 'Custom Text Content', { placeholder: 'Enter custom text to print' }),
    ...plain('custom_text'),
  ]),
  element('display_price', 'Display Price', 'Enable Display Price', [
    centre('display_price'),
    one('display_price_cross_out', 'Cross Out Price (Offer Price)'),
    ...row('display_price'),
    rotation('display_price', 'short'),
  ]),
  { title: 'Additional', fields: [one('show_first_sticker_dot', 'First Sticker Indicator Dot')] },
]
