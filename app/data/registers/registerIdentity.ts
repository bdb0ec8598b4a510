import { firstRegisterNumber, registerRowMatchesRef } from '../../../common/register/registers'
import type { SaleRegisterSession } from '../../../common/sale/records'
import { getAllFromTablesByTable } from '../../storage/reads/rows'

export interface CashRegisterIdentity {
  cash_register_id: string | null
  register_number: string | null
}

/** The number under which a new record is booked to a register: its own, the session's, or the stored register's. */
export async function resolveCashRegisterIdentity(
  session: SaleRegisterSession | null | undefined,
  record?: object | null,
): Promise<CashRegisterIdentity> {
  const number = firstRegisterNumber(record, session) ?? (session ? await readStoredNumber(session) : null)
  return { cash_register_id: number, register_number: number }
}

async function readStoredNumber(session: SaleRegisterSession): Promise<string | null> {
  const registers = await getAllFromTablesByTable('cash_registers').catch(() => [])
  return firstRegisterNumber(registers.find(row => registerRowMatchesRef({ ...session }, row)))
}
