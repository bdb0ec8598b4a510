import type { StoredSaleLine } from './saleLines'
import type { AnyRecord, Id } from './stored'

export interface SaleKinds {
  sales: SaleRecordFields
}

/** A stored sale of any age and origin. */
export type StoredSale = AnyRecord<SaleRecordFields>

interface SaleRecordFields
  extends Omit<Partial<SaleFields>, keyof FormerForms>,
    Omit<Partial<StoredSaleFields>, keyof FormerForms>,
    FormerForms,
    FormerNames,
    LaterFields,
    Marks {}

/** One way in which a bill was paid. */
export interface SalePayment {
  method?: string | null
  /** What was handed over. */
  amount?: number | null
  /** What of it pays this bill; the rest was change. */
  amount_applied?: number | null
  voucher_code?: string | null
  /** Was paid with the sale that an edit has changed: nobody hands it over again. */
  is_earlier?: boolean
  /** Of a part payment: which drawer has taken it, and when. */
  local_id?: string | null
  register_number?: string | null
  created_at?: string | null
  /** Its bill was put aside: any device may have seen it there. */
  was_held?: boolean
  /** Who has told the server of it. */
  sent_by?: number
}

/** A gift voucher sold on a bill. */
export interface VoucherSale {
  code: string
  amount: number
  expiry_unit?: string
  expiry_count?: number
  discount_percent?: number
}

/** What a new sale and its copy on the way to the server have in common. Amounts are rupees. */
export interface SaleFields {
  local_id: string
  sale_number: string
  business_id: number
  branch_id: number
  /** A user or an employee. */
  cashier_id: number | null
  cashier_name: string | null
  /** The number of the register ("REG-…"). */
  cash_register_id: string | null
  customer_local_id: string | null
  customer_name: string | null
  customer_phone: string | null
  /** Who owes it, when it is no customer. */
  employee_id?: Id | null
  employee_name?: string | null
  subtotal: number
  /** The discounts of the lines and of the bill. */
  discount_amount: number
  tax_amount: number
  total_amount: number
  total_cost: number
  total_profit: number
  gross_profit: number
  /** One method, or for a split bill the JSON text of {method: amount}. */
  payment_method: string
  paid_amount: number
  change_amount: number
  status: string
  notes: string | null
  is_refund: boolean
  refund_original_sale_id: Id | null
  refund_original_sale_number: string | null
  refund_id: Id | null
  is_exchange: boolean
  created_at: string
  updated_at: string
}

/** What the server needs not be told with the sale, or is told in another form. */
export interface StoredSaleFields {
  register_number: string | null
  customer_id: Id | null
  created_by: number | null
  created_by_name: string | null
  payments: readonly SalePayment[] | null
  partial_payments: readonly SalePayment[] | null
  customer_due_before: number | null
  customer_credit_added: number
  gift_voucher_sales?: VoucherSale[]
  _commit_id: string | null
  /** It waits on this device until the server knows all of its products. */
  _server_sync_hold: true | null
}

/** What becomes of a sale after it was paid. */
interface LaterFields {
  /** Of an online order that is not completed yet: what is paid with its goods is still to come. */
  is_undelivered?: boolean
  is_edited_sale?: boolean
  /** The bill as it was before its last edit, or the JSON text of it. */
  original_bill_data?: object | string
  /** Some copies carry their lines. */
  items?: readonly StoredSaleLine[] | string
}

/** By these the devices know what they have done with the sale. */
interface Marks {
  _local_created?: boolean
  /** Its goods are taken off the stock of this device. */
  _local_stock_applied?: boolean
  /** Another till has told of it, and the server not yet. */
  _peer_received?: boolean
  /** What the server is told of it. */
  _sale_sync_payload?: object
  /** What waiting edits have taken of each product. */
  _moved_stock?: Readonly<Record<string, number>>
}

/** Older records hold them in other forms: an object, or the JSON text of a list. */
interface FormerForms {
  payment_method?: string | object
  /** The server's id of the register. */
  cash_register_id?: Id | null
  payments?: readonly SalePayment[] | object | string | null
  partial_payments?: readonly SalePayment[] | object | string | null
  gift_voucher_sales?: readonly VoucherSale[] | string
}

/** The same, or marks that say the same, under the names of older records and of held bills. */
interface FormerNames {
  total?: number
  tax?: number
  discount?: number
  total_discount?: number
  /** What went back of it. */
  refunded_amount?: number
  sale_date?: string
  user_id?: Id
  customer_server_id?: Id
  register_id?: Id
  session_id?: Id
  cart?: readonly StoredSaleLine[] | string
  cart_data?: readonly StoredSaleLine[] | string
  payments_data?: object | string
  was_edited?: boolean
  edit_count?: number
  has_exchange?: boolean
  exchange_token_id?: Id
  is_held?: boolean
  is_draft?: boolean
  held_at?: string
}
