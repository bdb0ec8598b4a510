import type { AnyRecord } from './stored'

export interface PaymentMethodKinds {
  pos_v3_payment_methods: PaymentMethodFields
}

export type AnyPaymentMethod = AnyRecord<PaymentMethodFields>

/** Which of the drawer's payments an account of the cash pays. */
export interface Deductions {
  deduct_salary: boolean
  deduct_supplier_payment: boolean
}

/** An account that takes a fixed amount out of every day's cash. */
export interface ExtraAccount extends Deductions {
  ledger_account_id: number
  /** In rupees. Also the most that it pays of salaries, and of supplier payments. */
  fixed_amount: number | null
}

type Flag = boolean | number | string | null

/** A way in which the sales of a branch can be paid. */
export interface PaymentMethodFields {
  /** In lower case: "cash", "card", "credit_sale" and the shop's own. */
  method_code: string
  method_name: string
  /** An emoji. */
  method_icon?: string | null
  display_order?: number | null
  is_active?: boolean
  /** The key that chooses it at the till. */
  shortcut?: string | null
  former_codes?: string[]
  /** The server id of the account that gets its takings. Read it with `linkedAccountId`. */
  ledger_account_id?: number | string | null
  commission_percent?: number | string | null

  /** Of the cash alone. Older records hold the JSON text of the list, and flags as 1 or "1". */
  extra_ledger_accounts?: readonly ExtraAccount[] | string | null
  primary_deduct_salary?: Flag
  primary_deduct_supplier_payment?: Flag
}
