import type { KeepsFirstSum } from './firstSum'
import type { Link } from './link'

export interface ExpenseKinds {
  expenses: ExpenseFields
}

/** Money that was paid out of an open register. */
interface ExpenseFields extends Link<'employee_id'>, Link<'supplier_id'>, KeepsFirstSum {
  /** All three hold the register's number, "REG-…". */
  cash_register_id?: string | null
  register_id?: string | null
  register_number?: string | null
  cashier_id?: number | null
  /** "EXP-<branch>-<day>-<four characters>"; not unique. */
  expense_number?: string
  expense_date?: string
  category?: string
  amount: number
  payment_method?: string
  description?: string
  notes?: string
  /** Who got a salary, and which supplier a payment. */
  employee_name?: string
  vendor_name?: string
  /** The same in older records. */
  supplier_name?: string
  /** What a salary takes off the next pay: the payment's server id, or "temp-" and its local id. */
  salary_payment_ref?: string | number | null
  receipt_number?: string
  /** The first of `photo_urls`. Older records have only this one. */
  photo_url?: string | null
  photo_urls?: string[] | null
}
