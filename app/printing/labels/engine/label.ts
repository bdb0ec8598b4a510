/*
 * Brings a product record, under whichever of its field names it comes, into the one shape that a
 * sticker is filled from. Aliases are tried in a fixed order, texts are trimmed, prices become
 * numbers and dates stay as stored. A second builder gives the same shape with fixed sample
 * values, so a template can be tried without a product.
 */
import type { ProtocolFields } from '../../../../common/labels/printProtocols'
import { getSampleProductName } from '../../../../common/labels/zplText'
import { readNumber } from '../../../../common/text/numbers'

/** What one sticker says. */
export interface V2Label {
  name: string
  variant_name: string
  /** As stored: a day, an instant or a free text. */
  expiry_date: unknown
  manufacture_date: unknown
  warranty: string
  price: number | null
  display_price: number
  display_profit_percent: number | null
  item_code: string
  barcode: string
  is_last_item_sticker?: boolean
  /** The day of its print run, as YYYY-MM-DD; without it, today. */
  printed_on?: string
}

type ProductField =
  | 'product_name'
  | 'name'
  | 'variant_name'
  | 'variantName'
  | 'expiry_date'
  | 'expiry'
  | 'manufacture_date'
  | 'manufacturing_date'
  | 'manufactured_date'
  | 'warranty'
  | 'selling_price'
  | 'sellingPrice'
  | 'price'
  | 'sale_price'
  | 'display_price'
  | 'displayPrice'
  | 'display_profit_percent'
  | 'displayProfitPercent'
  | 'item_code'
  | 'barcode'
  | 'sticker_count'

/** A product as records, lists and forms know it: each names some fields in its own way. */
export type LabelProduct = { [Field in ProductField]?: unknown } & {
  id?: number | string | null
  server_id?: number | string | null
}

/**
 * A 0, null or undefined becomes an empty text, not "0" or "null".
 */
const textOf = (value: unknown) => String(value || '').trim()

/**
 * The first field that is neither null nor undefined wins, even when it is 0; with none the price
 * is 0. A text that is no number gives NaN.
 */
const sellingPriceOf = (product: LabelProduct) =>
  Number(product.selling_price ?? product.sellingPrice ?? product.price ?? product.sale_price ?? 0)

const displayPriceOf = (product: LabelProduct) => Number(product.display_price ?? product.displayPrice ?? 0)

/**
 * A stored percentage goes before a computed one. Otherwise it is the markup on the selling price:
 * selling 1250 and display 1500 give 250 / 1250, so 20.
 */
function productDisplayProfitPercent(product: LabelProduct): number | null {
  const stored = readNumber(
    String(product.display_profit_percent ?? product.displayProfitPercent ?? '').trim(),
  )
  // Tested against null, so that a stored 0 is kept and not worked out anew.
  if (stored !== null) return stored
  const [selling, display] = [sellingPriceOf(product), displayPriceOf(product)]
  // Both prices must be above 0, which rules out a division by zero and NaN as well; the answer is
  // then null.
  return selling > 0 && display > 0 ? readNumber(((display - selling) / selling) * 100) : null
}

/**
 * Names and dates fall through on an empty text too, unlike the prices. A product without a bar
 * code gets its item code as one.
 */
export function mapProductToV2Label(product: LabelProduct): V2Label {
  return {
    name: textOf(product.product_name || product.name),
    variant_name: textOf(product.variant_name || product.variantName),
    expiry_date: product.expiry_date || product.expiry || '',
    manufacture_date:
      product.manufacture_date || product.manufacturing_date || product.manufactured_date || '',
    warranty: textOf(product.warranty),
    price: sellingPriceOf(product),
    display_price: displayPriceOf(product),
    display_profit_percent: productDisplayProfitPercent(product),
    item_code: textOf(product.item_code),
    barcode: textOf(product.barcode || product.item_code),
  }
}

export function buildSampleTestLabel(template: ProtocolFields): V2Label {
  return {
    name: getSampleProductName(template),
    variant_name: 'Variant',
    expiry_date: '2027-12-31',
    manufacture_date: '2025-01-15',
    warranty: '1 year',
    price: 1250,
    display_price: 1500,
    display_profit_percent: 20,
    item_code: 'ITM-001',
    barcode: '1234567890123',
  }
}
