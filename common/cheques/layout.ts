// Lengths are millimetres on the leaf, from its left and its top edge; sizes of text are points.

export const CHEQUE_FIELDS = [
  'date',
  'payee',
  'amount_words_1',
  'amount_words_2',
  'amount_words_3',
  'amount_figures',
  'signature_note',
] as const

export type ChequeFieldKey = (typeof CHEQUE_FIELDS)[number]

export interface ChequeFieldPosition {
  x: number
  /** The line that the text stands on. */
  y: number
  size: number
  /** The gap after every letter. */
  ls: number
  visible: boolean
  /** Of the signature note only. */
  text?: string
}

export interface ChequeCrossLines {
  /** Only carried: each cheque says for itself whether it is crossed. */
  enabled: boolean
  x_mm: number
  y_mm: number
  length_mm: number
  gap_mm: number
  line_width_mm: number
}

/** What is saved of a layout. */
export interface ChequeLayoutSettings {
  width_mm: number
  height_mm: number
  font_family: string
  image_in_pdf: boolean
  words_chars_per_line: number
  /** The printer's error, along the page and not along the leaf, which lies turned on it. */
  print_offset_x_mm: number
  print_offset_y_mm: number
  year_20_preprinted: boolean
  cross: ChequeCrossLines
  fields: Record<ChequeFieldKey, ChequeFieldPosition>
}

/** One of the layers that make a layout: the bank's default, a person's own, what his device has kept. */
export type ChequeLayer = Partial<
  Omit<ChequeLayoutSettings, 'cross' | 'fields'> & {
    cross: Partial<ChequeCrossLines>
    fields: Partial<ChequeLayoutSettings['fields']>
  }
>

/** A bank as the server tells it. Those who are not signed in get nobody's own settings. */
export interface ChequeBankRow {
  id: number | string
  name?: string
  country?: string
  is_active?: boolean
  cheque_image_url?: string | null
  cheque_user_image_url?: string | null
  has_user_override?: boolean
  cheque_settings?: ChequeLayer | null
  cheque_user_settings?: ChequeLayer | null
}

export interface ChequeBankLayout extends ChequeLayoutSettings {
  id: string
  name: string
  country: string
  is_active: boolean
  /** The picture in effect: the person's own, else the bank's. */
  cheque_image_url: string | null
  cheque_default_image_url: string | null
  cheque_user_image_url: string | null
  has_user_override: boolean
  /** That picture as a data URL, once it is loaded. */
  image: string | null
}

export const MOST_CHEQUE_IMAGE_BYTES = 5 * 1024 * 1024
export const CHEQUE_IMAGE_TOO_LARGE = 'Image too large (max 5MB)'

const at = (x: number, y: number, size: number, ls = 0) => ({ x, y, size, ls, visible: true })

const BUILT_IN: ChequeLayoutSettings = {
  width_mm: 180,
  height_mm: 91.5,
  font_family: 'Helvetica',
  image_in_pdf: false,
  words_chars_per_line: 45,
  print_offset_x_mm: 0,
  print_offset_y_mm: 0,
  year_20_preprinted: false,
  cross: { enabled: false, x_mm: -15.5, y_mm: -9.5, length_mm: 38, gap_mm: 5, line_width_mm: 1.1 },
  fields: {
    date: at(122, 12.5, 16.5, 3.3),
    payee: at(11.7, 25.5, 13),
    amount_words_1: at(16.4, 36.4, 12),
    amount_words_2: at(6, 44, 12),
    amount_words_3: at(6, 52.1, 12),
    amount_figures: at(120, 41.5, 21),
    signature_note: { ...at(130, 70, 9), visible: false, text: '' },
  },
}

/** The keys of `below`, each with the value of `above` where that is of the same type. */
function layOver<Values extends object>(below: Values, above: unknown): Values {
  const given: Record<string, unknown> = Object(above)
  const entries = Object.entries(below).map(([key, value]) => [
    key,
    given[key] !== null && typeof given[key] === typeof value ? given[key] : value,
  ])
  return Object.fromEntries(entries) as Values // the same keys and types
}

/** Later layers win: `cross` value by value, `fields` field by field. */
function mergeLayers(layers: readonly (ChequeLayer | null | undefined)[]): ChequeLayoutSettings {
  return layers.reduce<ChequeLayoutSettings>(
    (below, layer) => ({
      ...layOver(below, layer),
      cross: layOver(below.cross, layer?.cross),
      fields: layOver(below.fields, layer?.fields),
    }),
    BUILT_IN,
  )
}

export const chequeLayoutSettingsPayload = (layout: ChequeLayoutSettings) => layOver(BUILT_IN, layout)

export function chequeImagesOf({ cheque_image_url, cheque_user_image_url }: Partial<ChequeBankRow>) {
  return {
    cheque_image_url: cheque_user_image_url || cheque_image_url || null,
    cheque_default_image_url: cheque_image_url || null,
    cheque_user_image_url: cheque_user_image_url || null,
  }
}

/** `kept` is what was saved for this bank on the device. */
export function normalizeChequeBankLayout(row: ChequeBankRow, kept?: ChequeLayer): ChequeBankLayout {
  const hasOwn = Object.keys(Object(row.cheque_user_settings)).length > 0
  return {
    id: String(row.id),
    name: row.name || 'Custom Bank',
    country: row.country || 'Sri Lanka',
    is_active: row.is_active !== false,
    ...chequeImagesOf(row),
    has_user_override: Boolean(row.has_user_override || hasOwn || row.cheque_user_image_url),
    image: null,
    ...mergeLayers([row.cheque_settings, row.cheque_user_settings, kept]),
  }
}

export const leafSizeOf = (layout: ChequeLayoutSettings) => ({
  width: layout.width_mm || 180,
  height: layout.height_mm || 80,
})

/** Both lines, each from its lower left to its upper right end. */
export function crossingOf({ x_mm, y_mm, length_mm, gap_mm }: ChequeCrossLines) {
  return [x_mm, x_mm + gap_mm].map(x => ({ x1: x, y1: y_mm + length_mm, x2: x + length_mm, y2: y_mm }))
}
