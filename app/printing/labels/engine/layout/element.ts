import type { BarcodeTemplateElement, CrossStyle } from '../../../../../common/labels/template'

/** An element, with what is added to it on the way to the paper. Those fields are never stored. */
export type LabelElement = BarcodeTemplateElement & {
  auto_fit?: boolean
  preserve_spaces?: boolean
  /** Text that stands between the placeholders of a box's line. */
  box_literal?: boolean
  /** The text's height, where it shares a baseline with others. */
  inline_font_dots?: number
  /** A bar code keeps the room for its digits, and leaves it empty. */
  hides_digits?: boolean
  /** Bars that are fitted to their box grow to this width at most. */
  widest_bar_dots?: number
}

/** Says what an element shows: a product's value, or the designer's sample. */
export type TextOf = (element: LabelElement) => string | null

/** Its text shrinks to one line inside its box. */
export const isAutoFitElement = (element: LabelElement) =>
  element.auto_fit === true || element.type === 'text_box' || element.type === 'print_date'

/** With its last digits cut off, such a text would still read as a price or a code. */
export const isFigure = ({ type }: LabelElement) => ['price', 'display_price', 'item_code'].includes(type)

/** The printer draws these itself, so that they scan. */
export const isSymbol = ({ type }: LabelElement) => type === 'barcode' || type === 'qrcode'

export const hasLetters = (element: LabelElement) => !isSymbol(element) && element.type !== 'image'

/** Each line's top as a fraction of the text's height, and a factor for its thickness. */
const CROSS_LINES: Record<CrossStyle, { position: number; weight: number }[]> = {
  none: [],
  single: [{ position: 0.52, weight: 1 }],
  double: [
    { position: 0.39, weight: 1 },
    { position: 0.65, weight: 1 },
  ],
  bold: [{ position: 0.52, weight: 1.8 }],
}

export function getPriceCrossStyle({ type, price_cross_out, price_cross_style }: LabelElement): CrossStyle {
  if (type !== 'display_price' || price_cross_out === false) return 'none'
  if (price_cross_style && Object.hasOwn(CROSS_LINES, price_cross_style)) return price_cross_style
  return price_cross_out ? 'single' : 'none'
}

export const getPriceCrossLines = (element: LabelElement) => CROSS_LINES[getPriceCrossStyle(element)]
