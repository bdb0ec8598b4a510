/*
 * Holds the choices offered for label templates and the defaults that new elements start with. The
 * lists are plain arrays, so the compiler rejects an unknown element type or price format but does
 * not notice a missing one.
 */
import type { ElementType, PriceFormat } from './template'

/** In the order of the designer's palette, which gives each its icon. */
export const TEMPLATE_ELEMENT_TYPES: readonly { type: ElementType; label: string }[] = [
  { type: 'company_name', label: 'Company Name' },
  { type: 'product_name', label: 'Product Name' },
  { type: 'item_code', label: 'Item Code' },
  { type: 'barcode', label: 'Barcode' },
  { type: 'qrcode', label: 'QR Code' },
  { type: 'price', label: 'Price' },
  { type: 'display_price', label: 'Display Price' },
  { type: 'display_profit_percent', label: 'Display Profit %' },
  { type: 'variant_name', label: 'Variant Name' },
  { type: 'expiry_date', label: 'Expiry Date' },
  { type: 'manufacture_date', label: 'Mfg. Date' },
  { type: 'print_date', label: 'Print Date' },
  { type: 'warranty', label: 'Warranty' },
  { type: 'custom_text', label: 'Custom Text' },
  { type: 'text_box', label: 'Text Box' },
  { type: 'image', label: 'Image / Logo' },
]

export const TEMPLATE_FONT_FAMILIES: readonly string[] = [
  'Noto Sans Sinhala',
  'Noto Sans Tamil',
  'Arial',
  'Helvetica',
  'Times New Roman',
  'Georgia',
  'Courier New',
  'Verdana',
  'Tahoma',
  'Trebuchet MS',
  'Impact',
  'Comic Sans MS',
  'monospace',
  'sans-serif',
  'serif',
]

export const DEFAULT_DATE_FORMAT = 'DD.MM.YYYY'

/**
 * The default is listed through its constant, so changing that changes this entry too.
 */
export const LABEL_DATE_FORMATS: readonly string[] = [
  DEFAULT_DATE_FORMAT,
  'DDMM',
  'MMDD',
  'DDMMYY',
  'MMDDYY',
  'DDMMYYYY',
  'MMDDYYYY',
  'YYYYMMDD',
  'DD/MM/YYYY',
  'DD-MM-YYYY',
]

/**
 * `value` is what a template stores; `label` shows it on the amount 1250.
 */
export const LABEL_PRICE_FORMATS: readonly { value: PriceFormat; label: string }[] = [
  { value: 'with_decimal', label: 'With decimal (1,250.00)' },
  { value: 'no_decimal', label: 'No decimal (1,250)' },
  { value: 'with_decimal_no_comma', label: 'With decimal, no comma (1250.00)' },
  { value: 'no_decimal_no_comma', label: 'No decimal, no comma (1250)' },
]

/**
 * Each token needs a child of that type in the box. `createTemplateElement` adds exactly a price
 * and an item code, so change both together.
 */
export const DEFAULT_BOX_CONTENT = '{price} {item_code}'
/**
 * Also given to the price inside a new box, so that box and child agree.
 */
export const DEFAULT_BOX_PRICE_FORMAT: PriceFormat = 'no_decimal_no_comma'
