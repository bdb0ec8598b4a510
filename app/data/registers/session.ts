import type { SaleRegisterSession } from '../../../common/sale/records'

/** How many there are of each note and coin, by its value. */
export type CashCount = Readonly<Record<string, number>>

/** One cashier's drawer from its opening to its close, as it is stored. Amounts are rupees. */
export interface RegisterSession extends SaleRegisterSession {
  employee_id?: number | string | null
  opened_by?: number | string | null
  opened_device_id?: string | null
  opened_device_name?: string | null
  opening_balance?: number | null
  /** What should be in the drawer: while it is open without the sales, from the close on with them. */
  expected_balance?: number | null
  /** What was counted at the close. */
  closing_cash?: number | null
  difference?: number | null
  closed_at?: string | null
  recalled_at?: string | null
  status?: string | null
  notes?: string | null
  opening_notes?: string | null
  [field: string]: unknown
}

/** The employee who signed in at the till with a PIN. */
export interface TillCashier {
  employee_id: number | string
  linked_user_id?: number | string | null
  name?: string | null
}

let readCashier: () => TillCashier | null = () => null

/** Cashiers sign in at the till, which lies above; the start-up hands over the function that knows them. */
export function setTillCashierSource(read: () => TillCashier | null): void {
  readCashier = read
}

export function readTillCashier(): TillCashier | null {
  return readCashier()
}
