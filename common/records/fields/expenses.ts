export interface ExpenseKinds {
  expenses: ExpenseFields
}

/** Money that was paid out of an open register. */
interface ExpenseFields {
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
  employee_id?: number | null
  employee_name?: string
  vendor_name?: string
}
