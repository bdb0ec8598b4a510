import type { CashCount, RegisterSession } from '../../../common/records/fields/registers'
import type { RecordOf } from '../records/listRecords'

export type { CashCount, RegisterSession }

/** A register as a transaction reads and writes it on this device. */
export type StoredRegister = RecordOf<'cash_registers'>

/** The employee who signed in at the till with a PIN. */
export interface TillCashier {
  employee_id: number | string
  linked_user_id?: number | string | null
  name?: string | null
}

let readCashier: () => TillCashier | null = () => null
let signOutCashier = () => {}
let isLocked = async (_register: RegisterSession) => false

/** Cashiers sign in at the till, which lies above; the start-up hands over the functions that know them. */
export function setTillCashierSource(
  read: () => TillCashier | null,
  signOut = () => {},
  isDrawerLocked: typeof isLocked = async () => false,
): void {
  readCashier = read
  signOutCashier = signOut
  isLocked = isDrawerLocked
}

/** Whether the till would ask for a PIN before it sells into this drawer. */
export const isDrawerLocked = (register: RegisterSession) => isLocked(register)

/** Nobody is chosen to sell in this window any more. */
export const forgetTillCashier = () => signOutCashier()

export function readTillCashier(): TillCashier | null {
  return readCashier()
}
