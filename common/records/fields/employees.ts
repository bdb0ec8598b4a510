import type { WorkDaySettings } from '../../payroll/workDay'

export interface EmployeeKinds {
  employees: EmployeeFields
  employee_earnings_items: EarningItemFields
}

/** Written as 1 or 0; older records say true or false. Read it with `isYes`. */
export type Flag = 0 | 1 | boolean

/** Rupees a month on an employee, rupees of one day on a timecard. */
export interface Allowance {
  name: string
  /** The same in older records. */
  allowance_name?: string
  amount: number
}

export interface Increment {
  date: string
  note: string
  amount: number
}

/** Works for a branch. He signs in nowhere by himself: a cashier sells under the account of `linked_user_id`. */
export interface EmployeeFields extends Partial<Omit<WorkDaySettings, 'break_enabled' | 'ot_enabled'>> {
  /** Both hold his code, which is no id of any record. */
  employee_id?: string
  employee_code?: string
  /** Both hold the full name. */
  name?: string
  full_name?: string
  /** The same in older records. */
  employee_name?: string | null
  gender?: 'male' | 'female' | null
  /** The mobile number, which `phone` repeats. */
  phone_number_1?: string | null
  phone_number_2?: string | null
  phone?: string | null
  email?: string | null
  position?: string | null
  department?: string | null
  /** "active" or "inactive"; older records say "IN" or "1" for the first. */
  status?: string
  /** What the ID card says; its first letters once the server has it. */
  qr_code?: string | null
  qr_code_hash?: string | null
  /** Both hold the portrait. */
  employee_photo?: string | null
  photo_url?: string | null
  /** Photos of his national identity card. */
  nic_front?: string | null
  nic_back?: string | null

  pay_type?: 'monthly' | 'hourly' | null
  /** The initial pay and all increments, which `salary` repeats. */
  basic_pay?: number | null
  salary?: number | null
  initial_basic_pay?: number | null
  /** Older records hold these lists as JSON text: see `incrementsOf` and `allowancesOf`. */
  increments?: Increment[] | string | null
  allowances?: Allowance[] | string | null
  /** Rupees an hour, which `hourly_rate` repeats. */
  rate?: number | null
  hourly_rate?: number | null
  ot_rate?: number | null
  leave_per_month?: number | null
  epf_etf_enabled?: Flag
  epf_number?: string | null
  break_enabled?: Flag
  ot_enabled?: Flag
  /** What he has completed is asked when he clocks out. */
  pay_for_products?: Flag
  /** Where he works is asked when he clocks in. */
  enable_working_place?: Flag

  is_employees_admin?: Flag
  is_pos_cashier?: Flag
  linked_user_id?: number | null
  /** The same in older records. */
  user_id?: number | null
  is_cashier_admin?: Flag
  pos_allow_refund?: Flag
  pos_allow_exchange?: Flag
  pos_allow_add_stock?: Flag
  pos_allow_discount?: Flag
  pos_max_discount_percent?: number
  /** Made by the server alone. */
  pos_cashier_pin_hash?: string | null
}

/** Piece work: what is made, and the rupees paid for each. */
interface EarningItemFields {
  product_name: string | null
  rate: number
}
