import type { RegisterSession } from '../records/fields/registers'
import type {
  ExchangeReferences,
  LineMarks,
  SaleLineFields,
  StoredLineFields,
} from '../records/fields/saleLines'
import type { SaleFields, SalePayment, StoredSaleFields, VoucherSale } from '../records/fields/sales'
import type { Id } from '../records/fields/stored'

export type { StoredSaleLine } from '../records/fields/saleLines'
export type { SalePayment, StoredSale, VoucherSale } from '../records/fields/sales'
export type { Id }

/** A line as the till hands it over. */
export interface SalePayloadItem extends LineMarks, ExchangeReferences {
  product_id?: Id | null
  /** The till's own key of the product, for one that has no server id yet. */
  source_product_id?: Id | null
  /** The product is known on this device only. */
  _local_product_unresolved?: boolean
  item_code?: string | null
  product_name?: string | null
  variant_name?: string | null
  category_id?: Id | null
  category_name?: string | null
  supplier_id?: Id | null
  warranty?: string | null
  quantity?: number | null
  unit_price?: number | null
  display_price?: number | null
  line_total?: number | null
  cost_price?: number | null
  discount_amount?: number | null
  refund_original_sale_id?: Id | null
  refund_original_sale_number?: string | null
  refund_original_sale_item_id?: Id | null
  /** Of the gift voucher that the line sells. */
  gift_voucher_code?: string
}

export interface SaleScope {
  id?: Id | null
  business_id?: Id | null
  branch_id?: Id | null
}

/** The register session a sale is booked to, as far as the sale is concerned. */
export type SaleRegisterSession = Pick<
  RegisterSession,
  | 'business_id'
  | 'branch_id'
  | 'cashier_id'
  | 'user_id'
  | 'employee_name'
  | 'cashier_name'
  | 'register_number'
  | 'cash_register_id'
  | 'server_id'
  | 'id'
  | 'local_id'
  | 'opened_at'
>

/** A sale as the till hands it over. Fields that begin with "_" steer the booking and are not stored as they are. */
export interface SalePayload {
  /** For whom the till was opened: a sale prepared there is never booked elsewhere. */
  _scope?: SaleScope | null
  _registerSession?: SaleRegisterSession | null
  _cashierName?: string | null
  /** Made when the customer paid. Handing the same sale over again books nothing twice. */
  _local_id?: string | null
  _commit_id?: string | null
  /** When the customer paid, for a sale that is booked later than that. */
  _paid_at?: string | null
  /** What the device said of its clock then. */
  _clock?: { runId: string; offsetMs: number }
  sale_number?: string | null
  items?: readonly SalePayloadItem[]
  payment_method?: string | null
  paid_amount?: number | null
  change_amount?: number | null
  payments?: readonly SalePayment[] | null
  partial_payments?: readonly SalePayment[] | null
  customer_id?: Id | null
  customer_local_id?: string | null
  customer_name?: string | null
  customer_phone?: string | null
  customer_due_before?: number | null
  customer_credit_added?: number | null
  /** Who owes the bill, where that is no customer. */
  employee_id?: Id | null
  employee_name?: string | null
  /** Off the whole bill, beside the discounts of its lines. */
  discount_amount?: number | null
  tax_amount?: number | null
  notes?: string | null
  status?: string | null
  is_refund?: boolean
  refund_original_sale_id?: Id | null
  refund_original_sale_number?: string | null
  refund_id?: Id | null
  is_exchange?: boolean
  gift_voucher_sales?: readonly VoucherSale[] | null
  cash_register_id?: Id | null
  register_number?: string | null
}

/** A new sale on its way to the server. */
export interface SaleSyncPayload extends SaleFields {
  customer_id: number | null
  items: SaleSyncItem[]
  /** With the amounts that paid the bill, not those handed over. */
  payments: { method: string; amount: number; voucher_code?: string }[] | null
  /** Vouchers that paid for this bill. */
  gift_vouchers?: { code: string; amount: number }[]
  /** Vouchers that this bill sold. */
  gift_voucher_sales?: VoucherSale[]
  created_by?: number | null
}

/** A line of a new sale on its way to the server, where a quick item counts as a charge too. */
export interface SaleSyncItem extends SaleLineFields {}

/** Unlike an interface, such a type passes where a row of any table is taken. */
type Flat<Fields> = { [Name in keyof Fields]: Fields[Name] }

interface Stored {
  pk: string
  server_id: number | null
  table: string
  entity: string
  _local_created: boolean
  _local_updated_at: string
}

export type NewSaleRecord = Flat<SaleFields & StoredSaleFields & Stored>

export type NewSaleLineRecord = Flat<SaleLineFields & StoredLineFields & Stored>
