import type { WorkDaySettings } from '../../payroll/workDay'
import type { Allowance } from './employees'
import type { Link } from './link'

// Days are business days as YYYY-MM-DD, amounts are rupees. Older records hold their lists as JSON text.

export interface PayrollKinds {
  timecards: TimecardFields
  salary_payments: SalaryPaymentFields
  employee_loans: LoanFields
  employee_dayoffs: DayOffFields
}

export interface OfEmployee extends Link<'employee_id'> {
  /** His name at the time. */
  employee_name?: string
}

/** One stay at work. There may be several on a day; the figures come with the clock-out. */
export interface TimecardFields extends OfEmployee, Partial<TimecardFigures> {
  work_date: string
  status: 'clocked_in' | 'clocked_out'
  clock_in?: string | null
  clock_out?: string | null
  /** When the stay began by which another till has ended this one. He may have left before: then they are two. */
  clocked_in_again?: string | null
  break_start?: string | null
  break_end?: string | null
  notes?: string | null
  working_place?: string | null
  /** Paid out against this day, by a manual entry. */
  advance?: number
  product_items?: ProductItem[] | string | null
  /** Count for this card in place of the employee's. */
  payroll_settings?: WorkDaySettings | string | null
  /** His allowances for one day. */
  allowances?: Allowance[] | string | null
}

/** Hours with four decimals, rupees with two. */
export interface TimecardFigures {
  total_hours: number
  break_hours_deducted: number
  working_hours: number
  ot_hours: number
  /** These three repeat `working_hours`, `ot_hours` and `break_hours_deducted`. */
  regular_hours: number
  overtime_hours: number
  break_hours: number
  regular_pay: number
  ot_pay: number
  product_earnings: number
  total_earnings: number
  balance: number
  epf_employee: number
  epf_company: number
  etf_company: number
}

/** Completed pieces of an earning item, at its rate of the time. */
export interface ProductItem {
  /** Both hold the earning item's server id, or its local id while it has none. */
  id: number | string
  item_id: number | string
  product_name: string | null
  quantity: number
  rate: number
}

/** What is taken off the next pay: an advance, a Salary expense or a paid installment. Its day is that of `created_at`. */
interface SalaryPaymentFields extends OfEmployee, Link<'loan_id'> {
  /** The installment of that loan which it pays. */
  repayment_id?: string
  advance_payment: number
  notes?: string | null
  /** When it was paid: it comes off the pay of that month. Now, unless a new one says otherwise. */
  created_at?: string
}

export interface LoanFields extends OfEmployee {
  principal_amount: number
  interest_amount?: number
  total_amount?: number
  installment_count?: number
  installment_amount?: number
  /** The sums of the paid and of the unpaid repayments. */
  paid_amount?: number
  outstanding_amount?: number
  status?: 'active' | 'paid' | 'cancelled'
  loan_date?: string
  /** Of the first installment. */
  due_date?: string | null
  notes?: string
  repayments?: Repayment[] | string | null
  /** How often an installment was lowered: of two devices' schedules, the one that has seen more of it counts. */
  amount_edits?: number
}

export interface Repayment {
  id: string
  /** From 1. */
  seq: number
  amount: number
  /** As it was first scheduled. */
  original_amount: number
  status: 'due' | 'paid'
  type: 'installment' | 'balance_due'
  due_date: string | null
  paid_at: string | null
  payment_date: string | null
  notes: string
  /** The local or the server id of the salary payment that paid it. */
  advance_payment_ref: string | number | null
  parent_id: string | null
  created_at: string | null
}

export interface DayOffFields extends OfEmployee {
  /** Both days count. */
  start_date?: string
  end_date?: string
  /** The one day of an older record. */
  dayoff_date?: string
  dayoff_type?: 'leave' | 'holiday' | 'unpaid' | 'other'
  status?: 'pending' | 'approved' | 'cancelled'
  /** The reason, and who approved. */
  notes?: string
}
