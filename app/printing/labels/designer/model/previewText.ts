import type {
  BarcodeTemplateElement,
  BarcodeTemplateV2,
  ElementType,
} from '../../../../../common/labels/template'
import { resolveElementPreviewValue, resolveElementValue } from '../../engine/elementValue'
import { buildSampleTestLabel, type V2Label } from '../../engine/label'
import { isAutoFitElement, isSymbol, type TextOf } from '../../engine/layout/element'

type Element = BarcodeTemplateElement

export const PREVIEW_BUSINESS = 'My Company'

/** What is typed into these stands on every label; the others show what is known of the product. */
const OWN_TEXTS = new Map([
  ['custom_text', ''],
  ['expiry_date', 'EXP: '],
  ['manufacture_date', 'MFG: '],
  ['warranty', 'Warranty: '],
])
const STAND_INS = new Map([
  ['company_name', PREVIEW_BUSINESS],
  ['product_name', 'Product Name'],
  ['item_code', 'ITM-001'],
  ['barcode', '1234567890123'],
  ['variant_name', 'Variant'],
  ['custom_text', 'Custom text'],
])

/** A typed company name prints in place of the business's, and a name that overrides the product's on every label. */
export const hasOwnText = ({ type, content }: Element) =>
  OWN_TEXTS.has(type) || type === 'company_name' || (type === 'product_name' && Boolean(content?.trim()))

export const isInlineEditable = (element: Element) =>
  !isAutoFitElement(element) &&
  (element.type === 'qrcode' || STAND_INS.has(element.type) || hasOwnText(element))

/** For an element that prints nothing: the canvas must still show what it is. */
function sampleElementText({ type, content, price_prefix, price_suffix }: Element): string {
  const price = (amount: string) => `${price_prefix || 'Rs.'} ${amount} ${price_suffix || '/='}`
  const prefix = content || OWN_TEXTS.get(type) || ''
  const samples: Partial<Record<ElementType, string>> = {
    price: price('1,250.00'),
    display_price: price('1,500.00'),
    expiry_date: `${prefix}2027-12-31`,
    manufacture_date: `${prefix}2025-01-15`,
    display_profit_percent: `${prefix}20%`,
    warranty: `${prefix}1 year`,
    qrcode: '',
  }
  // A file may name any type, also one that every object has a member for.
  return (
    (Object.hasOwn(samples, type) ? samples[type] : undefined) ?? (content || STAND_INS.get(type) || type)
  )
}

function elementPreviewText(element: Element, label: V2Label): string {
  if (element.type === 'image') return ''
  if (isAutoFitElement(element))
    return resolveElementValue({ ...element, enabled: true }, label, PREVIEW_BUSINESS) ?? ''
  // An older design may hold a sample in place of its own text, which never printed.
  const shown = hasOwnText(element) ? { ...element, preview_content: '' } : element
  return resolveElementPreviewValue(shown, label, PREVIEW_BUSINESS) || sampleElementText(element)
}

/** What the canvas shows, and a test print in the image mode with it. */
export function previewTextsOf(design: BarcodeTemplateV2): TextOf {
  const label = buildSampleTestLabel(design)
  return element => elementPreviewText(element, label)
}

export function inlineEditStartText(element: Element, design: BarcodeTemplateV2): string {
  const { type, content, preview_content } = element
  if (OWN_TEXTS.has(type)) return content ?? OWN_TEXTS.get(type) ?? ''
  const typed = isSymbol(element) || hasOwnText(element) ? '' : preview_content?.trim()
  return typed || content || elementPreviewText(element, buildSampleTestLabel(design))
}
