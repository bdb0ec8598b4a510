import type { AnyRecord } from './stored'

export interface RegisterKinds {
  cash_registers: CashRegisterFields
}

/** How many there are of each note and coin, by its value. */
export type CashCount = Readonly<Record<string, number>>

/** One cashier's drawer from its opening to its close, as it is stored anywhere. */
export type RegisterSession = AnyRecord<CashRegisterFields>

/** Amounts are rupees. */
export interface CashRegisterFields
  extends Partial<Record<Figure, number | string | null>>,
    Partial<Record<CountName, CashCount | string | null>> {
  /** "REG-…", unique and the same on every device. */
  register_number?: string | null
  /** The same in older registers. Without a number of their own they are known by it. */
  cash_register_id?: number | string | null
  /** "open" or "closed". */
  status?: string | null
  /** The user whose drawer it is. */
  cashier_id?: number | string | null
  employee_id?: number | string | null
  employee_name?: string | null
  /** The same in older registers. */
  cashier_name?: string | null
  /** Both hold the user who opened it. */
  opened_by?: number | string | null
  user_id?: number | string | null
  opened_at?: string | null
  opened_device_id?: string | null
  opened_device_name?: string | null
  /** Both hold the remark of the opening. */
  notes?: string | null
  opening_notes?: string | null
  /** Money put into the open drawer, and money taken out of it. Read them with `readCashEntries`. */
  cash_ins?: readonly CashEntry[] | string | null
  cash_outs?: readonly CashEntry[] | string | null
  /** What was paid here, other than in cash, for bills that no drawer sold. Below 0 where it was given back. */
  other_takings?: readonly CashEntry[] | string | null
  /** Part payments that were taken here, and whose bill has ended here too. */
  ended_parts?: readonly CashEntry[] | string | null
  /** Payments and expenses of this drawer that somebody has deleted. They count in no sum. The server writes it. */
  deleted_entries?: readonly CashEntry[] | string | null

  closed_at?: string | null
  /** When it was counted, by the server's clock. */
  counted_at?: string | null
  /** Nobody counted at the close, so it holds whatever its records expect. */
  closed_uncounted?: boolean | null
  /** The number of the change by which the server heard of it. */
  closed_no?: number | null
  /** What it should have held by all that was known after later changes. The server writes it. */
  held_sums?: readonly HeldSum[] | null
  /** Its takings by each method, as JSON text. */
  sales_by_method?: string | null
  closed_by?: number | null
  closing_notes?: string | null
  /** Which stretch the last close ended, and what all closes have booked in the ledger. */
  closed_stretch?: string | null
  close_postings?: Readonly<Record<string, number>> | null
  /** Its takings from then on are booked; null for all of them. */
  booked_from?: string | null

  /** When it was last taken up again, with what was in the drawer then. The server writes these. */
  recalled_at?: string | null
  recall_counted_cash?: number | null
  recall_cash_adjustment?: number | null
  /** Of that count, what was moved after the last close, so that no account has it yet. Below 0 where it was paid out. */
  recall_unbooked_cash?: number | null
  /** What was counted beyond all that it should have held, or that its closes had found. */
  recall_excess_cash?: number | null
  /** What the office has made of its counts. */
  count_changes?: readonly CountChange[]
  /** Closes of other devices that came after the one that stands. */
  other_closes?: readonly object[]
}

/** In rupees, since a change of that number. */
export interface HeldSum {
  no: number
  sum: number
}

export interface CountChange {
  no?: number
  at?: string
  by?: number
  /** Which right it took. */
  right?: string
  by_name?: string
  /** What recalls have shown until then was too much, or below 0 missing. */
  adjustment?: number | null
  cash_count?: number
  /** What had been counted until then; null where nobody had. */
  former_count?: number | null
  /** What of the former count should have lain there, and whose that was. Later changes without it correct this one. */
  held?: number
  /** What that had lacked. */
  missing?: number
  counted_by?: number | null
  /** What the changed fields held until then. */
  before?: RegisterSession
}

/** Cash put into an open drawer or taken out of it, as the register's record lists it. */
export interface CashEntry {
  local_id?: string | null
  /** In rupees. */
  amount?: number | string | null
  reason?: string | null
  /** "card", or how else it was paid, for money that never was in the drawer. */
  method?: string | null
  notes?: string | null
  cash_breakdown?: CashCount | null
  created_by?: number | null
  created_at?: string | null
  /** By the server's clock. */
  made_at?: string | null
  /** Where it came to a closed drawer: by which change, after which close, and who has sent it. The server writes them. */
  late_no?: number | null
  closed_no?: number | null
  sent_by?: number | null
  /** For what a replaced edit has left there. The server writes it. */
  bill_id?: number | null
  /** Of a part payment that was said to have ended while its bill was still held: until when it was. The server writes it. */
  held_until?: string | null
}

/** Reports of all ages read these, each figure under the name that they know. */
type Figure =
  | 'opening_balance'
  | 'opening_cash'
  | 'expected_balance'
  | 'expected_cash'
  | 'actual_balance'
  | 'actual_cash'
  | 'closing_cash'
  | 'closing_balance'
  | 'difference'
  | 'cash_difference'
  | 'cash_in_hand'
  | 'cash_from_sales'
  | 'total_cash_sales'
  | 'total_sales_count'
  | 'total_sales'
  | 'sales_count'
  | 'total_sales_amount'
  | 'sales_amount'
  | 'total_card_sales'
  | 'card_sales'
  | 'total_credit_sales'
  | 'credit_sales_count'
  | 'total_discount'
  | 'total_refunds'
  | 'refunds_count'
  | 'total_refund_amount'
  | 'refund_amount'
  | 'cash_refund_amount'
  | 'exchange_count'
  | 'exchange_value'
  | 'total_expenses'
  | 'expenses_total'
  | 'salary_expenses_total'
  | 'supplier_payment_expenses_total'
  | 'other_expenses_total'
  | 'customer_cash_payments_total'
  | 'edited_bills_count'
  | 'cash_in_total'
  | 'cash_out_total'
  | 'cash_after_close'

/** The notes and coins of the opening and of the close. Older records hold their JSON text. */
type CountName =
  | 'opening_notes_breakdown'
  | 'opening_cash_breakdown'
  | 'opening_denomination_counts'
  | 'notes_breakdown'
  | 'cash_breakdown'
  | 'denomination_counts'
  | 'closing_notes_breakdown'
  | 'cash_denominations'
