/*
 * Turns a stored label template of uncertain content into one that can be drawn. Two tables give
 * each known field a reader, which returns the usable value or undefined. `soundTemplate` sends
 * the fields through `soundFields`, which hands `elements` to `soundElement`, and that calls
 * `soundFields` again, so nested elements are treated alike at every depth. Fields without a
 * reader in the table at hand pass unchanged, while known ones with a useless value are dropped.
 */
import type { BarcodeTemplateElement } from './template'
import { isFontFilePath } from './zplText'

type Fields = Record<string, unknown>
/** Gives the value as the design may hold it, or nothing when it is of no use. */
type Reader = (value: unknown) => unknown

const text: Reader = value => (typeof value === 'string' ? value : undefined)
const flag: Reader = value => (typeof value === 'boolean' ? value : undefined)
/**
 * Numeric text becomes a number, '12' giving 12. Blank text is left as it is and then refused,
 * since Number('') would make it 0.
 */
const number: Reader = value => {
  const read = typeof value === 'string' && value.trim() ? Number(value) : value
  return Number.isFinite(read) ? read : undefined
}
/**
 * Refuses zero and negative values as well; an undefined from `number` turns into NaN, which is
 * not above 0.
 */
const size: Reader = value => (Number(number(value)) > 0 ? number(value) : undefined)
const orNull =
  (read: Reader): Reader =>
  value =>
    value === null ? null : read(value)
const textThat =
  (holds: (text: string) => boolean): Reader =>
  value =>
    typeof value === 'string' && holds(value) ? value : undefined
const each = (read: Reader, names: string) => Object.fromEntries(names.split(' ').map(name => [name, read]))

/** In the order of the file; `elements` comes last. */
export const TEMPLATE_FIELDS: Record<string, Reader> = {
  template_name: text,
  is_default: flag,
  ...each(size, 'page_width page_height cells_per_page'),
  ...each(orNull(number), 'columns_per_page row_gap'),
  print_cells: orNull(value => (Array.isArray(value) ? value.filter(Number.isInteger) : undefined)),
  cell_border_enabled: flag,
  ...each(number, 'cell_border_width_mm cell_border_inset_mm'),
  ...each(size, 'cell_width cell_height'),
  ...each(number, 'cell_gap page_left_margin page_top_margin'),
  last_cell_marker_enabled: flag,
  ...each(text, 'last_cell_marker_shape last_cell_marker_style'),
  ...each(
    number,
    'last_cell_marker_size_mm last_cell_marker_offset_right_mm last_cell_marker_offset_bottom_mm',
  ),
  ...each(number, 'darkness speed auto_print_interval'),
  ...each(text, 'print_protocol zpl_text_mode'),
  zpl_font_file_preset: textThat(path => path === 'custom' || isFontFilePath(path)),
  zpl_font_file: textThat(isFontFilePath),
  zpl_font_letter: textThat(letter => /^[a-z0-9]$/i.test(letter)),
}

export const ELEMENT_FIELDS: Record<string, Reader> = {
  ...each(size, 'width height font_size'),
  ...each(number, 'x y rotation_deg max_length box_gap_mm layout_weight'),
  barcode_module_width: orNull(number),
  ...each(flag, 'enabled auto_fit show_background barcode_show_text barcode_fake_bars price_cross_out'),
  ...each(text, 'id type rotation text_align font_family font_weight font_style color background_color'),
  ...each(text, 'content preview_content barcode_symbology date_format image_data image_url image_fit'),
  ...each(text, 'price_prefix price_suffix price_format price_cross_style box_content box_layout box_token'),
}

export function readFields(source: Fields, readers: Record<string, Reader>): Fields {
  // Walks the readers, not the source, so the result has the table's order and holds no unknown
  // field.
  const read = Object.entries(readers).map(([name, reader]) => [name, reader(source[name])])
  // Only undefined drops a field: null, 0, false and '' stay when their reader returns them.
  return Object.fromEntries(read.filter(([, value]) => value !== undefined))
}

/** Without the known fields whose values no label could be drawn with. */
function soundFields(stored: Fields, readers: Record<string, Reader>): Fields {
  // `elements` has no reader, so left among the fields it would count as unknown and be copied
  // unread.
  const { elements, ...fields } = stored
  const unknown = Object.entries(fields).filter(([name]) => !Object.hasOwn(readers, name))
  return {
    ...Object.fromEntries(unknown),
    ...readFields(fields, readers),
    ...(Array.isArray(elements) && { elements: elements.flatMap(soundElement) }),
  }
}

/**
 * Gives a list of one or none, so that flatMap leaves out an unusable element. The preset position
 * and size stand in for dropped ones: a width of '0' fails its reader, and 28 remains.
 */
function soundElement(stored: unknown): BarcodeTemplateElement[] {
  // typeof null is 'object' too, but Object(null) is an empty object without a type, so null ends
  // here instead of throwing.
  if (typeof stored !== 'object' || typeof Object(stored).type !== 'string') return []
  // Every known field has passed its reader.
  return [
    {
      x: 1,
      y: 1,
      width: 28,
      height: 4,
      ...soundFields({ ...stored }, ELEMENT_FIELDS),
    } as BarcodeTemplateElement,
  ]
}

/** What any member has sent must not close the label screens of all others. */
export const soundTemplate = <Template extends object>(stored: Template): Template =>
  soundFields({ ...stored } as Fields, TEMPLATE_FIELDS) as Template // its fields, as far as they are sound
