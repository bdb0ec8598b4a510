import type { RecordOf } from '../records/listRecords'

export type { CashCount, RegisterSession } from '../../../common/records/fields/registers'

/** A register as a transaction reads and writes it on this device. */
export type StoredRegister = RecordOf<'cash_registers'>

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
