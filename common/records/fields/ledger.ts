import type { KeepsFirstSum } from './firstSum'
import type { Link } from './link'

export interface LedgerKinds {
  accounts: AccountFields
  transactions: TransactionFields
}

/** Where money lies: a drawer, a bank account, a heading of revenue or expense. Without a branch it is every branch's. */
interface AccountFields {
  account_name: string
  account_code?: string | null
  /** One of `ACCOUNT_TYPES`. */
  account_type?: string | null
  opening_balance?: number | null
  /** The server's figure, with what still waits on this device laid on top. */
  current_balance?: number | null
  description?: string | null
  /** Only "active" accounts are listed. */
  status?: string | null
  /** What may be planned to leave the account; null is no limit. */
  weekly_limit?: number | null
  monthly_limit?: number | null
}

/** Money that leaves an account, enters one, or moves between two. */
interface TransactionFields
  extends Link<'from_account_id' | 'to_account_id' | 'supplier_id' | 'customer_id' | 'employee_id'>,
    KeepsFirstSum {
  /** "Payment" (to a supplier), "Transfer", "Expense", "Salary" or "Income". */
  type: string
  /** YYYY-MM-DD. */
  date: string
  amount: number
  /** "Pending", "Completed" or "Cancelled". Only completed ones move a balance. */
  status: string
  /** "Cash", "Bank Transfer" or "Check". */
  payment_method?: string | null
  notes?: string | null
  /** Read them with `parseAttachmentList`: older records hold other shapes. */
  pictures?: unknown[] | null

  bank_name?: string | null
  paying_account_holder?: string | null
  cheque_account_number?: string | null
  cheque_branch?: string | null
  /** Of a cheque that a customer gave. */
  check_number?: string | null
  /** "Pending" or "Cleared"; the writers derive it from `status`. */
  cheq_status?: string | null
  /** "not_printed", "ready_to_print" or "printed". */
  cheque_print_status?: string | null
  cheque_print_batch?: string | number | null

  supplier_name?: string | null
  customer_name?: string | null
  employee_name?: string | null
  reference?: string | null
  /** The register whose close posted it. */
  cash_register_id?: string | number | null
  register_number?: string | null
  /** Which close of that register: the server lets one close book each stretch. */
  closed_stretch?: string
  register_closed_at?: string
  /** What the close posted it for, as in the register's `close_postings`. Older ones say it in their notes only. */
  posting_key?: string
  edited_by?: number | null
  last_edited_date?: string | null
}
