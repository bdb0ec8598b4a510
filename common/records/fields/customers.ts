import type { KeepsFirstSum } from './firstSum'
import type { Link } from './link'

export interface CustomerKinds {
  customers: CustomerFields
  customer_payments: CustomerPaymentFields
}

export interface CustomerFields extends KeepsFirstSum {
  /** By how much each person has lowered the opening balance in a day, and who he was before. The server writes it. */
  opening_changes?:
    | readonly {
        no?: number
        by?: number
        day?: string
        less?: number
        customer_name?: string
        phone?: string
      }[]
    | null
  customer_name: string
  /** Like the phone number not unique: two tills may be offline. */
  customer_code?: string | null
  phone?: string | null
  /** Older records have these in place of `customer_name` and `phone`. */
  name?: string | null
  mobile?: string | null
  email?: string | null
  address?: string | null
  city?: string | null
  tax_number?: string | null
  /** Shown, and stops no sale. */
  credit_limit?: number
  /** What he owed when he was recorded; below 0 what he had paid in advance. */
  opening_balance?: number
  /** The server's figure. Devices work it out themselves, unless his bills lie in another branch. */
  current_balance?: number
  loyalty_points?: number
  /** The key of one of the business's types. */
  customer_type?: string | null
  notes?: string | null
  is_active?: boolean
}

/** Money that a customer paid towards his account. */
export type CustomerPaymentFields = Link<'customer_id'> &
  Link<'sale_id'> &
  Link<'account_id'> &
  KeepsFirstSum & {
    customer_name?: string | null
    /** The same in older records. */
    name?: string | null
    amount: number
    payment_method?: string | null
    /** The business day. */
    payment_date?: string | null
    reference_number?: string | null
    notes?: string | null
    sale_number?: string | null
    check_number?: string | null
    bank_name?: string | null
    /** Of a cheque: "Pending", "Cleared", "Cancelled" or "Bounced". */
    cheq_status?: string | null
    status?: string | null
    pictures?: unknown[] | null
    /** Both hold the number of the register whose drawer took the cash. */
    cash_register_id?: string | null
    register_number?: string | null
    created_by_name?: string | null
    updated_by?: number | null
    updated_by_name?: string | null
  }
