// The first generation of label templates: one row of equal cells, and ten fixed lines that are switched on and placed.
// Lengths are millimetres; font sizes and the bar width are printer dots.

type Named<Line extends string, Ending extends string, Value> = Record<`${Line}_${Ending}`, Value>
type Placed<Line extends string> = Named<Line, 'enabled' | 'center_align', boolean> &
  Named<Line, 'y_position' | 'x_position', number> &
  Named<Line, 'rotation', string>

function placed<Line extends string>(line: Line, enabled: boolean, y_position: number) {
  const fields = { enabled, center_align: true, y_position, x_position: 0, rotation: 'N' }
  // Computed keys lose their names.
  return Object.fromEntries(
    Object.entries(fields).map(([ending, value]) => [`${line}_${ending}`, value]),
  ) as Placed<Line>
}

const DEFAULTS = {
  template_name: '',
  is_default: false,
  page_width: 99,
  page_height: 17,
  cells_per_page: 3,
  cell_width: 31,
  cell_height: 17,
  cell_gap: 1.7,
  page_left_margin: 1.5,
  page_top_margin: 1.7,
  darkness: 30,
  speed: 2,
  auto_print_interval: 10,
  ...placed('company_name', false, 1.7),
  company_name_font_size: 30,
  company_name_show_background: false,
  company_name_height: 4,
  ...placed('product_name', true, 5.7),
  product_name_font_size: 20,
  product_name_max_length: 18,
  product_name_show_item_code: false,
  ...placed('item_code', true, 7.5),
  item_code_font_size: 18,
  ...placed('barcode', true, 8.7),
  barcode_height: 5,
  barcode_width: 1.7,
  ...placed('price', true, 14.7),
  price_font_size: 22,
  price_format: 'with_decimal',
  price_prefix: 'Rs.',
  price_suffix: '/=',
  show_first_sticker_dot: false,
  ...placed('variant_name', false, 6.5),
  variant_name_font_size: 18,
  ...placed('expiry_date', false, 11.5),
  expiry_date_font_size: 16,
  ...placed('manufacture_date', false, 12.5),
  manufacture_date_font_size: 16,
  ...placed('custom_text', false, 15.5),
  custom_text_font_size: 16,
  custom_text_content: '',
  ...placed('display_price', false, 13.5),
  display_price_font_size: 18,
  display_price_cross_out: false,
}

export type StickerTemplate = typeof DEFAULTS

type LineWith<Ending extends string, Field = keyof StickerTemplate> = Field extends `${infer Line}_${Ending}`
  ? Line
  : never
export type StickerLine = LineWith<'enabled'>
export type StickerTextLine = LineWith<'font_size'>

export const STICKER_TEMPLATE_FIELDS = Object.keys(DEFAULTS)

const WHOLE = /^(cells_per_page|darkness|speed|auto_print_interval)$|_(font_size|max_length)$/
const MAY_BE_ZERO = /^(variant_name|expiry_date|manufacture_date|custom_text|display_price)_._position$/

/**
 * Every field in its own type, whatever was typed or stored. An empty text and 0 count as not set and take the default.
 * Some places may be stored as 0, yet `forPrint` these take it too.
 */
export function completeStickerTemplate(
  given: { [Field in keyof StickerTemplate]?: unknown } = {},
  { forPrint = false } = {},
): StickerTemplate {
  const fields = Object.entries(DEFAULTS).map(([field, usual]) => {
    const text = String(Reflect.get(given, field) ?? usual).trim()
    if (typeof usual === 'boolean') return [field, ['true', 't', '1'].includes(text)]
    if (field.endsWith('_rotation')) return [field, /^[NRIB]$/.test(text) ? text : usual]
    if (typeof usual === 'string') return [field, text || usual]
    const number = WHOLE.test(field) ? Math.trunc(Number(text)) : Number(text)
    const isSet = number !== 0 || (!forPrint && text !== '' && MAY_BE_ZERO.test(field))
    return [field, Number.isFinite(number) && isSet ? number : usual]
  })
  return Object.fromEntries(fields)
}
