import type { AnyRecord, Id } from './stored'

export interface SaleLineKinds {
  sale_items: SaleItemFields
}

/** A stored sale line of any age and origin. */
export type StoredSaleLine = AnyRecord<SaleItemFields>

interface SaleItemFields extends Partial<SaleLineFields>, Partial<StoredLineFields>, FormerLineNames {
  /** Its goods are taken off the stock of this device. */
  _local_stock_applied?: boolean
}

/** What a line gives back from an earlier bill, through an exchange token. */
export interface ExchangeReferences {
  exchange_token_id?: Id | null
  exchange_original_bill?: string | null
  exchange_sale_item_id?: Id | null
  exchange_line_id?: string | null
}

/** Lines without these marks sell goods. An item code of the kind counts as its mark. */
export interface LineMarks {
  is_exchange_return?: boolean
  is_charge?: boolean
  is_quick_item?: boolean
  is_refund?: boolean
  skip_stock_movement?: boolean
}

/** A line as devices write it. Amounts are rupees. */
export interface SaleLineFields extends Required<LineMarks> {
  /** Made by the device and kept by the server: how every device knows its own line again. */
  local_id: string
  business_id: number
  branch_id: number
  product_id: Id | null
  item_code: string
  product_name: string
  variant_name: string | null
  category_id: Id | null
  category_name: string | null
  supplier_id: number | null
  warranty: string | null
  quantity: number
  unit_price: number
  /** Negative where the line gives value back. */
  line_total: number
  cost_price: number
  line_cost: number
  line_profit: number
  discount_amount: number
  status: string
  is_exchange: boolean
  stock_before: number | null
  stock_after: number | null
  exchange_token_id: Id | null
  exchange_original_bill: string | null
  exchange_sale_item_id: Id | null
  exchange_line_id: string | null
  gift_voucher_code?: string
}

/** What the server needs not be told with the sale. */
export interface StoredLineFields {
  /** Null until the server knows the sale; until then `local_sale_id` tells whose line it is. */
  sale_id: number | null
  local_sale_id: string
  sale_number: string
  source_product_id: Id | null
  refund_original_sale_id: Id | null
  refund_original_sale_number: string | null
  refund_original_sale_item_id: Id | null
  _local_product_unresolved: boolean
}

/** The same under the names of older tills, and of lines that a sale carries in its own record. */
interface FormerLineNames {
  qty?: number
  price?: number
  selling_price?: number
  display_price?: number
  name?: string
  variant?: string
  variantName?: string
  code?: string
  barcode?: string
  product_code?: string
  category?: string
}
