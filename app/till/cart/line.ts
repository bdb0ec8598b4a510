import { readCents, toCents, toRupees } from '../../../common/money'
import { newLocalId } from '../../../common/records/ids'
import { isCharge, isExchangeReturn, isQuickItem } from '../../../common/sale/lineKinds'
import type { Id, SalePayloadItem } from '../../../common/sale/records'
import { DEFAULT_POS_MAX_DISCOUNT_PERCENT } from '../../../common/staff/employees'
import { readNumber } from '../../../common/text/numbers'
import { getQuantityParts, nextQuantityParts, roundQuantity } from './quantityParts'

/**
 * One row of the cart. Drafts, held bills and sales store it, so its sums are rupees; they are whole cents all the
 * same. Lines are values: a change makes a new line.
 */
export interface CartLine extends SalePayloadItem {
  /** The line's own key, by which every operation addresses it. */
  cart_item_id: string
  /** Text, also for a product that so far only this device knows. Null on charges. */
  product_id: string | null
  item_code: string
  product_name: string
  barcode?: string | null
  image?: string | null
  quantity: number
  /** How the quantity came together: a product scanned three times has the parts 1, 1, 1. */
  quantity_parts?: readonly number[]
  /** Negative where the line gives value back. */
  unit_price: number
  line_total: number
  /** Of the whole line. */
  discount_amount: number
  discount_per_unit: number
  /** The highest discount percent of this line that was approved. */
  discount_approved_pct: number
  cost_price: number
  business_id?: Id | null
  branch_id?: Id | null
  is_exchange?: boolean
  is_gift_voucher_sale?: boolean
  gift_voucher_expiry?: { unit: string; count: number; label: string }
  gift_voucher_discount_percent?: number
}

/** Sells goods of the catalogue. */
export const isProductLine = (line: CartLine) =>
  !isExchangeReturn(line) && !isCharge(line) && !isQuickItem(line) && line.product_id !== null

/** A voucher is one piece of paper: it has no quantity and no discount. */
export const isVoucherLine = (line: CartLine) => Boolean(line.gift_voucher_code)

/** Quantity times price, before the discount. */
export const grossCents = (line: CartLine) => toCents(line.quantity * line.unit_price)

export function discountPercent(line: CartLine): number {
  const discount = readCents(line.discount_amount)
  if (discount <= 0) return 0
  const gross = grossCents(line)
  return gross > 0 ? (discount / gross) * 100 : 100
}

/** A line never costs less than nothing. */
function withSums(line: CartLine, discountCents: number): CartLine {
  const gross = grossCents(line)
  const discount = Math.max(0, Math.min(discountCents, gross))
  return { ...line, discount_amount: toRupees(discount), line_total: toRupees(gross - discount) }
}

/** Each unit keeps its discount. `append`: the new units are a part of their own. */
export function lineAtQuantity(line: CartLine, wanted: number, append = false): CartLine {
  const quantity = roundQuantity(wanted)
  const quantity_parts = nextQuantityParts(line, quantity, append)
  const discount_approved_pct = approvedPercentAt(line, quantity)
  return withSums(
    { ...line, quantity, quantity_parts, discount_approved_pct },
    toCents(line.discount_per_unit * quantity),
  )
}

/** Who has approved a high discount for one piece has not done so for fifty. */
function approvedPercentAt({ quantity: before, discount_approved_pct: percent }: CartLine, quantity: number) {
  return quantity > before && percent > DEFAULT_POS_MAX_DISCOUNT_PERCENT
    ? Math.max(DEFAULT_POS_MAX_DISCOUNT_PERCENT, (percent * before) / quantity)
    : percent
}

export function lineAtDiscount(line: CartLine, cents: number): CartLine {
  const discounted = withSums(line, cents)
  const perUnit = line.quantity > 0 ? discounted.discount_amount / line.quantity : 0
  return { ...discounted, discount_per_unit: perUnit }
}

/** A line as a draft, a held bill or a sale stores it, made fit for the cart whatever wrote it. */
export function toCartLine(stored: Readonly<Record<string, unknown>>): CartLine {
  const id = stored.product_id == null || stored.product_id === '' ? null : String(stored.product_id)
  const number = (field: string) => readNumber(stored[field]) ?? 0
  const line: CartLine = {
    ...stored,
    cart_item_id: String(stored.cart_item_id || newLocalId()),
    product_id: id,
    item_code: String(stored.item_code ?? ''),
    product_name: String(stored.product_name ?? stored.name ?? ''),
    quantity: Math.abs(number('quantity')) || 1,
    unit_price: number('unit_price'),
    line_total: toRupees(readCents(stored.line_total)),
    discount_amount: toRupees(readCents(stored.discount_amount)),
    discount_per_unit: number('discount_per_unit'),
    discount_approved_pct: number('discount_approved_pct'),
    cost_price: number('cost_price'),
  }
  line.quantity_parts = getQuantityParts(line)
  if (isExchangeReturn(line)) {
    const value = Math.abs(line.line_total || line.quantity * line.unit_price)
    return { ...line, unit_price: -value / line.quantity, line_total: -value }
  }
  // Older lines may have lost the mark of their kind, but not the id that was made up for them.
  if (id?.startsWith('quick-item')) line.is_quick_item = true
  if (isCharge(line) && !isQuickItem(line)) line.product_id = null
  return lineAtDiscount(line, readCents(line.discount_amount))
}
