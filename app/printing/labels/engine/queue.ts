import type { BarcodeTemplateElement, BarcodeTemplateV2 } from '../../../../common/labels/template'
import { Refusal } from '../../../../common/refusal'
import { formatBusinessDateYmd } from '../../../../common/time/time'
import { buildSampleTestLabel, type LabelProduct, mapProductToV2Label, type V2Label } from './label'
import { getPrintableSlots } from './layout/cellGrid'

/** One sticker to print. All entries of one template share its object. */
export interface V2LabelQueueEntry {
  label: V2Label
  template: BarcodeTemplateV2
  productId?: number | string
  /** From 0 within its product. */
  stickerIndex?: number
}

/** More than this is a bar code that was scanned into a quantity field. */
export const MOST_STICKERS = 50_000

const PLACEHOLDERS = ['Hair Clip', 'Product Name', 'ITM-001', '1234567890123', '1234567890', 'Variant']
const FILLED_BY_PRODUCT = ['product_name', 'item_code', 'barcode', 'qrcode', 'variant_name']

function cleanForPrint({ preview_content: _, ...element }: BarcodeTemplateElement): BarcodeTemplateElement {
  if (FILLED_BY_PRODUCT.includes(element.type) && PLACEHOLDERS.includes(element.content?.trim() ?? '')) {
    delete element.content
  }
  return element.elements ? { ...element, elements: element.elements.map(cleanForPrint) } : element
}

/** Without the designer's sample texts, so that each product's own values print. */
function cloneTemplateForPrint(template: BarcodeTemplateV2): BarcodeTemplateV2 {
  return { ...template, elements: (template.elements ?? []).map(cleanForPrint) }
}

const codes = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' })

/** Product by product in the order of their item codes, sticker by sticker, template by template. */
export function buildV2LabelQueue(
  products: readonly LabelProduct[],
  templates: readonly BarcodeTemplateV2[],
): V2LabelQueueEntry[] {
  const copies = templates.map(cloneTemplateForPrint)
  const coded = products
    .map(product => ({ product, label: mapProductToV2Label(product), id: Number(product.id ?? 0) }))
    .filter(({ label }) => label.item_code)
    .sort((a, b) => codes.compare(a.label.item_code, b.label.item_code) || a.id - b.id || 0)

  const printed_on = formatBusinessDateYmd() // One day for all, also when the run passes midnight.
  const entries: V2LabelQueueEntry[] = []
  for (const { product, label } of coded) {
    const count = Number(product.sticker_count ?? 0)
    if (!Number.isSafeInteger(count) || count < 0) {
      throw new Refusal('Sticker count must be a non-negative whole number')
    }
    if (entries.length + count * Math.max(1, copies.length) > MOST_STICKERS) {
      throw new Refusal(
        `One run prints at most 50,000 stickers. Check the quantity of "${label.name || label.item_code}".`,
      )
    }
    const productId = product.server_id || product.id || undefined
    for (let stickerIndex = 0; stickerIndex < count; stickerIndex++) {
      const place = { printed_on, is_last_item_sticker: stickerIndex === count - 1 }
      for (const template of copies) {
        entries.push({ label: { ...label, ...place }, template, productId, stickerIndex })
      }
    }
  }
  return entries
}

/** One page with the sample in every cell that prints. */
export function buildV2TestPrintEntries(template: BarcodeTemplateV2): V2LabelQueueEntry[] {
  return getPrintableSlots(template).map((_, index, slots) => ({
    label: { ...buildSampleTestLabel(template), is_last_item_sticker: index === slots.length - 1 },
    template,
  }))
}

export const templatesOf = (entries: readonly V2LabelQueueEntry[]) => [
  ...new Set(entries.map(entry => entry.template)),
]
