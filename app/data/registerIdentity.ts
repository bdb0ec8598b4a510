import { firstRegisterNumber, registerRowMatchesRef } from '../../common/register/registers'
import type { SaleRegisterSession } from '../../common/sale/records'
import type { TableRow } from '../storage/database/schema'
import { onStored } from '../storage/live/onStored'
import { getAllFromTablesByTable } from '../storage/reads/rows'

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

let cached: Promise<TableRow[]> | null = null

onStored(['cash_registers'], () => {
  cached = null
})

/** All register sessions of this device, read once until one changes: reports ask for them with every bill. */
export function getCachedCashRegisterRows(): Promise<readonly TableRow[]> {
  cached ??= getAllFromTablesByTable('cash_registers').catch(error => {
    console.warn('Cash registers could not be read:', error)
    cached = null
    return []
  })
  return cached
}
