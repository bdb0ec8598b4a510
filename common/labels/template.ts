// Lengths are millimetres, font sizes points, angles degrees clockwise. Field names are also those on the wire.

export type ElementType =
  | 'company_name'
  | 'product_name'
  | 'item_code'
  | 'barcode'
  | 'qrcode'
  | 'price'
  | 'display_price'
  | 'display_profit_percent'
  | 'variant_name'
  | 'expiry_date'
  | 'manufacture_date'
  | 'print_date'
  | 'warranty'
  | 'custom_text'
  | 'text_box'
  | 'image'

export type Orientation = 'N' | 'R' | 'I' | 'B'
export type Symbology = 'CODE128' | 'EAN13' | 'EAN8' | 'CODE39'
export type CrossStyle = 'none' | 'single' | 'double' | 'bold'
export type PriceFormat = 'with_decimal' | 'no_decimal' | 'with_decimal_no_comma' | 'no_decimal_no_comma'

export type BarcodeTemplateElement = {
  id: string
  type: ElementType
  /** Absent counts as true. */
  enabled?: boolean
  /** The top-left corner of the unturned box, from the cell's top-left corner. */
  x: number
  y: number
  width: number
  height: number
  rotation?: Orientation
  /** About the box's centre; wins over `rotation`. */
  rotation_deg?: number
  text_align?: 'left' | 'center' | 'right'
  font_family?: string
  /** For text that fits itself to its box, the largest size allowed. */
  font_size?: number
  font_weight?: 'normal' | 'bold'
  font_style?: 'normal' | 'italic'
  color?: string
  /** By type the text itself, what stands in for the product's value, or a prefix. */
  content?: string
  show_background?: boolean
  background_color?: string
  max_length?: number
  barcode_symbology?: Symbology
  barcode_show_text?: boolean
  /** On the screen only: stripes in place of the real code. Absent counts as true. */
  barcode_fake_bars?: boolean
  /** In printer dots; without it the bars are fitted to the box. */
  barcode_module_width?: number | null
  price_prefix?: string
  price_suffix?: string
  price_format?: PriceFormat
  price_cross_out?: boolean
  price_cross_style?: CrossStyle
  date_format?: string
  /** A data address. */
  image_data?: string
  image_url?: string
  image_fit?: 'contain' | 'cover' | 'fill'
  /** The children of a text box; their own places and sizes are not used. */
  elements?: BarcodeTemplateElement[]
  /** A text box's line: literal text, and its children's tokens in braces. */
  box_content?: string
  box_layout?: 'row' | 'column'
  box_gap_mm?: number
  box_token?: string
  layout_weight?: number
  /** What the designer shows in place of the sample's value; never printed for a product. */
  preview_content?: string
}

/** One printed page of equal cells. A cell is one sticker, and all cells show the same elements. */
export type BarcodeTemplateV2 = {
  /** None until first saved. */
  id?: string
  template_name: string
  is_default: boolean
  page_width: number
  page_height: number
  cells_per_page: number
  /** Absent: all cells in one row at the page's top edge. */
  columns_per_page?: number
  row_gap?: number
  /** The cells that are filled, from 0 along each row. Absent or null: all. */
  print_cells?: number[] | null
  cell_border_enabled?: boolean
  cell_border_width_mm?: number
  cell_border_inset_mm?: number
  cell_width: number
  cell_height: number
  cell_gap: number
  page_left_margin: number
  page_top_margin: number
  /** A small mark in the cell that holds a product's last sticker. */
  last_cell_marker_enabled?: boolean
  last_cell_marker_shape?: 'square' | 'circle'
  last_cell_marker_style?: 'filled' | 'outline'
  last_cell_marker_size_mm?: number
  last_cell_marker_offset_right_mm?: number
  last_cell_marker_offset_bottom_mm?: number
  darkness: number
  /** Inches a second. */
  speed: number
  auto_print_interval: number
  print_protocol: string
  zpl_text_mode: string
  zpl_font_file_preset: string
  zpl_font_file: string
  zpl_font_letter: string
  elements: BarcodeTemplateElement[]
  created_at?: string
  updated_at?: string
  /** False leaves out the command that switches a receipt printer to UTF-8. */
  escpos_utf8?: boolean
  /** On a device only: this version has not reached the server. */
  _local_pending?: boolean
}

export type SavedTemplate = BarcodeTemplateV2 & { id: string }
