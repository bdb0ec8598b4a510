/*
 * Decides which text an element prints for a given label. The raw value is chosen by element type
 * and then stripped of printer commands in one place, so a new type gets that treatment too. Null
 * means that there is nothing to print. Text boxes resolve their children through the same entry
 * point, which makes boxes within boxes work and cleans each part as well as the whole.
 */
import { DEFAULT_BOX_CONTENT } from '../../../../common/labels/catalogues'
import {
  formatLabelDate,
  formatLabelDateValue,
  formatLabelPrice,
  sanitizeZplLine,
  sanitizeZplText,
  truncateWithEllipsis,
} from './formats'
import type { V2Label } from './label'
import { isAutoFitElement, isSymbol, type LabelElement, type TextOf } from './layout/element'
import { flattenTemplateElements } from './layout/flatten'
import { isTextBoxWithChildren, parseTextBoxContent } from './layout/textBox'

/** What an element prints for a label, free of anything that a printer would obey; null for nothing. */
export function resolveElementValue(element: LabelElement, label: V2Label, businessName = ''): string | null {
  // Only an explicit false switches an element off; a missing field counts as on.
  if (element.enabled === false) return null
  const value = rawValue(element, label, businessName)
  return value === null ? null : sanitizeZplText(value)
}

/**
 * Binds label and business name, giving the one-argument function that layout and painting take.
 */
export const valuesOf =
  (label: V2Label, businessName: string): TextOf =>
  element =>
    resolveElementValue(element, label, businessName)

/** For the designer, where a plain text may show a sample of its own. */
export function resolveElementPreviewValue(
  element: LabelElement,
  label: V2Label,
  businessName = '',
): string | null {
  // Codes and auto-fit elements show their real value, never the sample. A blank sample counts as
  // none.
  const sample = isSymbol(element) || isAutoFitElement(element) ? '' : element.preview_content?.trim()
  return sample || resolveElementValue(element, label, businessName)
}

function rawValue(element: LabelElement, label: V2Label, businessName: string): string | null {
  const { content, date_format } = element
  // An empty value gives null, so a prefix never prints alone. An empty `content` is a choice and
  // removes the prefix: the expiry "6 months" then prints without "EXP: ".
  const prefixed = (usualPrefix: string, value: string) => (value ? (content ?? usualPrefix) + value : null)
  switch (element.type) {
    case 'company_name':
      return content || businessName
    case 'product_name':
      // The limit includes the dots: at the default of 18, "Twenty letters long." becomes "Twenty
      // letters ...". A `max_length` of 0 also means 18.
      return truncateWithEllipsis(content?.trim() || label.name, element.max_length || 18) || null
    case 'item_code':
      return label.item_code || null
    case 'barcode':
    case 'qrcode':
      return content?.trim() || label.item_code || label.barcode || null
    case 'price':
      return label.price === null ? null : formatLabelPrice(label.price, element)
    case 'display_price':
      return label.display_price > 0 ? formatLabelPrice(label.display_price, element) : null
    case 'display_profit_percent': {
      const percent = label.display_profit_percent
      // Rounds to two places, and `Number` drops trailing zeros: 12.3456 gives 12.35%, 12.5 stays
      // 12.5%.
      return percent === null ? null : prefixed('', `${Number(percent.toFixed(2))}%`)
    }
    case 'variant_name':
      return label.variant_name || null
    case 'expiry_date':
      return prefixed('EXP: ', formatLabelDateValue(label.expiry_date, date_format))
    case 'manufacture_date':
      return prefixed('MFG: ', formatLabelDateValue(label.manufacture_date, date_format))
    case 'print_date':
      return sanitizeZplLine(prefixed('', formatLabelDate(date_format, label.printed_on)))
    case 'warranty':
      return prefixed('Warranty: ', sanitizeZplText(label.warranty).trim())
    case 'text_box':
      return boxValue(element, label, businessName)
    default:
      return content ?? ''
  }
}

function boxValue(box: LabelElement, label: V2Label, businessName: string): string | null {
  if (!isTextBoxWithChildren(box)) {
    const price = label.price === null ? '' : formatLabelPrice(label.price, box)
    // A function supplies the replacement because a string would have "$&" in an item code
    // expanded. The text is gone through once, so "{price}" inside an item code is printed as it
    // stands.
    const line = (box.content ?? DEFAULT_BOX_CONTENT).replace(/\{(price|item_code)\}/g, (_, name) =>
      name === 'price' ? price : label.item_code,
    )
    return sanitizeZplLine(line) || null
  }
  const textOf = valuesOf(label, businessName)
  // The parsed pieces include the text between the tokens with its spaces, so they are joined
  // without any. Children without such a text are joined by a space, and empty ones are left out
  // so as not to double it.
  if (typeof box.box_content === 'string') return parseTextBoxContent(box).map(textOf).join('')
  return flattenTemplateElements(box.elements).map(textOf).filter(Boolean).join(' ')
}
