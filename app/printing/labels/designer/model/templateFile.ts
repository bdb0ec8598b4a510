import { newTemplateId } from '../../../../../common/labels/factories'
import type { BarcodeTemplateElement, BarcodeTemplateV2 } from '../../../../../common/labels/template'
import { isFontFilePath } from '../../../../../common/labels/zplText'
import { Refusal } from '../../../../../common/refusal'
import { MOST_BOX_LEVELS, TOO_MANY_LEVELS } from '../../engine/layout/flatten'

type Fields = Record<string, unknown>
/** Gives the value as the design may hold it, or nothing when it is of no use. */
type Reader = (value: unknown) => unknown

const KIND = 'tavro-barcode-template-v2'
const NO_TEMPLATE = 'This file is not a barcode template.'

const isObject = (value: unknown): value is Fields => typeof value === 'object' && value !== null

const text: Reader = value => (typeof value === 'string' ? value : undefined)
const flag: Reader = value => (typeof value === 'boolean' ? value : undefined)
const number: Reader = value => {
  const read = typeof value === 'string' && value.trim() ? Number(value) : value
  return Number.isFinite(read) ? read : undefined
}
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
const TEMPLATE_FIELDS: Record<string, Reader> = {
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

const ELEMENT_FIELDS: Record<string, Reader> = {
  ...each(size, 'width height font_size'),
  ...each(number, 'x y rotation_deg max_length box_gap_mm layout_weight'),
  barcode_module_width: orNull(number),
  ...each(flag, 'enabled auto_fit show_background barcode_show_text barcode_fake_bars price_cross_out'),
  ...each(text, 'id type rotation text_align font_family font_weight font_style color background_color'),
  ...each(text, 'content preview_content barcode_symbology date_format image_data image_url image_fit'),
  ...each(text, 'price_prefix price_suffix price_format price_cross_style box_content box_layout box_token'),
}

function readFields(source: Fields, readers: Record<string, Reader>): Fields {
  const read = Object.entries(readers).map(([name, reader]) => [name, reader(source[name])])
  return Object.fromEntries(read.filter(([, value]) => value !== undefined))
}

function readElements(entries: unknown[], depth: number): BarcodeTemplateElement[] {
  if (depth > MOST_BOX_LEVELS) throw new Refusal(TOO_MANY_LEVELS)
  return entries.flatMap(entry => {
    if (!isObject(entry) || typeof entry.type !== 'string') return []
    const fields = readFields(entry, ELEMENT_FIELDS)
    if (depth === 0 || !fields.id) fields.id = newTemplateId()
    if (Array.isArray(entry.elements)) fields.elements = readElements(entry.elements, depth + 1)
    // Every field has passed its reader. A word that this version does not know counts as the default everywhere.
    return { x: 1, y: 1, width: 28, height: 4, ...fields } as BarcodeTemplateElement
  })
}

export function buildTemplateFile(design: BarcodeTemplateV2): Fields {
  const held: Fields = design
  const keys = [...Object.keys(TEMPLATE_FIELDS), 'elements'].filter(key => held[key] !== undefined)
  return { kind: KIND, ...Object.fromEntries(keys.map(key => [key, held[key]])) }
}

export const templateFileName = (design: BarcodeTemplateV2) =>
  `${(design.template_name || 'barcode-template').replace(/[^\w.-]+/g, '_')}.json`

/** The design with what the file holds laid over it. It keeps its id, and what the file lacks or has wrong. */
export function applyTemplateFile(design: BarcodeTemplateV2, fileText: string): BarcodeTemplateV2 {
  const file = parse(fileText)
  const source = isObject(file) && isObject(file.template) ? file.template : file
  const isOfOtherKind = [file, source].some(one => isObject(one) && (one.kind ?? KIND) !== KIND)
  if (!isObject(source) || !Array.isArray(source.elements) || isOfOtherKind) throw new Refusal(NO_TEMPLATE)
  const elements = readElements(source.elements, 0)
  // A list of something else must not pass for an empty label.
  if (elements.length === 0 && source.elements.length > 0) throw new Refusal(NO_TEMPLATE)
  return { ...design, ...readFields(source, TEMPLATE_FIELDS), elements }
}

function parse(fileText: string): unknown {
  try {
    return JSON.parse(fileText)
  } catch (error) {
    throw new Refusal(`${NO_TEMPLATE} ${error instanceof Error ? error.message : ''}`)
  }
}
