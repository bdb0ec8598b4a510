import { toRupees } from '../money'
import type { RegisterSession } from '../records/fields/registers'

/** Whom a salary or supplier payment went to. */
export interface Payee {
  id: number | null
  localId: string | null
  name: string
}

/** One row that a close books. Accounts are named by their server ids. */
export interface Posting {
  /** What it is for; the same in every close of one register. */
  key: string
  type: 'Income' | 'Salary' | 'Payment' | 'Transfer' | 'Expense'
  cents: number
  fromAccountId?: number
  toAccountId?: number
  payee?: Payee
  method: string
  /** The notes, without the day in front. */
  text: string
  /** What the provider kept of it. */
  commissionCents?: number
}

/** What the closes of a register have booked so far: rupees by the key of a posting. */
export type Booked = Readonly<Record<string, number>>

/** A salary or supplier payment out of the drawer. */
export interface DrawerPayment {
  /** The local id of its expense, else the server's. */
  id: string
  cents: number
  /** Null where the expense names nobody whom the ledger knows. */
  payee: Payee | null
}

export const plainRupees = (cents: number) => toRupees(cents).toFixed(2)

/**
 * Names the stretch that a close ends: from the opening, or from the last recall. Each is closed once, also when two
 * devices do it without hearing of each other.
 */
export const stretchOf = ({ register_number, recalled_at }: RegisterSession) =>
  `${register_number}@${recalled_at ?? 'opening'}`

/** By this every transaction of a close names it. */
interface CloseMark {
  register_number: string | null
  closed_stretch: string
  register_closed_at: string
}

/** What is stored of a posting, but for its accounts and whom it was paid to. `date` is the day of the close. */
export const transactionOf = (
  { key, type, cents, method, text }: Posting,
  date: string,
  mark: CloseMark,
) => ({
  type,
  date,
  amount: toRupees(cents),
  payment_method: method,
  status: 'Completed' as const,
  notes: `(${date.split('-').reverse().join('/')}) — ${text}`,
  cash_register_id: mark.register_number,
  posting_key: key,
  ...mark,
})
