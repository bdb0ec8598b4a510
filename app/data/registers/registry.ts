import { recordReferencesRegister } from '../../../common/register/registers'
import type { StoredSale } from '../../../common/sale/records'
import { getApiDateTimeMs } from '../../../common/time/time'
import { getCurrentUserContext } from '../../auth/scope'
import { readRowsSince } from '../records/recordsSince'
import { newestSales } from '../sales/newestSales'
import { getAllOpenRegisters, getCurrentSession } from './currentSession'
import type { RegisterSession } from './session'

/** What the summary of an open register is made of. */
export const SUMMARY_KINDS = [
  'cash_registers',
  'sales',
  'expenses',
  'exchange_tokens',
  'customer_payments',
  'held_bills',
] as const

/** The open register that the office looks at. Looking at another one's does not make the till sell into it. */
export async function resolveCashRegistrySession(): Promise<RegisterSession | null> {
  const current = await getCurrentSession()
  if (current) return current
  const [open, { user_id }] = await Promise.all([getAllOpenRegisters(), getCurrentUserContext()])
  return (
    open.find(({ cashier_id }) => Number(cashier_id) === user_id) ??
    open.find(({ opened_by }) => Number(opened_by) === user_id) ??
    open[0] ??
    null
  )
}

/** The bills that its summary counts, newest first. */
export async function getSalesForRegister(register: RegisterSession): Promise<StoredSale[]> {
  const openedAt = getApiDateTimeMs(register.opened_at)
  const rows = await readRowsSince('sales', Number(register.branch_id), openedAt)
  return newestSales(rows)
    .filter(sale => !sale.deleted_at && recordReferencesRegister({ ...sale }, register))
    .sort((a, b) => getApiDateTimeMs(b.created_at) - getApiDateTimeMs(a.created_at))
}
