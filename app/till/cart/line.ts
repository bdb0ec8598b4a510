import type { Id, SalePayloadItem } from '../../../common/sale/records'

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
  unit_price: number
  line_total: number
  /** Of the whole line. */
  discount_amount: number
  discount_per_unit: number
  /** The highest discount percent of this line that was approved. */
  discount_approved_pct: number
  cost_price: number
  /** The product's stock as last heard, for the note beside the quantity. */
  stock?: number
  business_id?: Id | null
  branch_id?: Id | null
  is_exchange?: boolean
  is_gift_voucher_sale?: boolean
  gift_voucher_code?: string
  gift_voucher_expiry?: { unit: string; count: number; label: string }
  gift_voucher_discount_percent?: number
}
