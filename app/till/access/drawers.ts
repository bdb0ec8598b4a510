/*
 * Builds the list from which a drawer is chosen. Open registers are narrowed to those this login
 * or cashier may take, then joined in memory with the user and employee records for their names.
 */
import { getEmployeeDisplayName } from '../../../common/staff/employees'
import { getCurrentUserContext } from '../../auth/scope'
import { listRecords } from '../../data/records/listRecords'
import { getAllOpenRegisters, isOwnerOrAdmin } from '../../data/registers/currentSession'
import type { RegisterSession } from '../../data/registers/session'
import { serverIdOf } from '../../storage/database/records'
import { readPosCashierSession } from './cashierSession'
import { isOfStranger, registersFor } from './gateFacts'

/** An open register as the choice of drawers shows it. */
export interface Drawer {
  register: RegisterSession
  number: string
  cashier: string
  /**
   * Null when the register carries no employee name and no employee record matches its id.
   */
  employee: string | null
  isOfStranger: boolean
}

export async function readDrawers(): Promise<Drawer[]> {
  const [registers, isPrivileged, { user_id }, users, employees] = await Promise.all([
    getAllOpenRegisters(),
    isOwnerOrAdmin(),
    getCurrentUserContext(),
    listRecords('users'),
    listRecords('employees'),
  ])
  // Read after the awaits, so a cashier who signed in or left meanwhile is taken into account.
  const cashier = readPosCashierSession()
  // Without a PIN staff sell into a drawer of their own account.
  const mayTake = (register: RegisterSession) =>
    isPrivileged || cashier !== null || Number(register.cashier_id) === user_id
  // Without a cashier, staff of account 5 keep a register with cashier_id 5 and lose one with 6.
  const offered = registersFor(registers, cashier).filter(mayTake)
  return offered.map(register => {
    const { cashier_id, employee_id, employee_name, register_number } = register
    const user = users.find(row => serverIdOf(row) === Number(cashier_id))
    const employee = employees.find(row => serverIdOf(row) === Number(employee_id))
    // A matching user without any name shows as "User 7"; without a matching user the row below
    // says "Cashier 7".
    const userName = user && (user.full_name || user.username || user.email || `User ${cashier_id}`)
    return {
      register,
      number: register_number ?? '',
      cashier: String(userName ?? `Cashier ${cashier_id ?? ''}`).trim(),
      isOfStranger: isOfStranger(register, employees),
      employee: employee_name?.trim() || (employee ? getEmployeeDisplayName(employee) : null),
    }
  })
}
