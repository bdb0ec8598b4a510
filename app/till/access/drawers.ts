import { getEmployeeDisplayName } from '../../../common/staff/employees'
import { listRecords } from '../../data/records/listRecords'
import { getAllOpenRegisters } from '../../data/registers/currentSession'
import type { RegisterSession } from '../../data/registers/session'
import { serverIdOf } from '../../storage/database/records'
import { readPosCashierSession } from './cashierSession'
import { registersFor } from './gateFacts'

/** An open register as the choice of drawers shows it. */
export interface Drawer {
  register: RegisterSession
  number: string
  cashier: string
  employee: string | null
}

export async function readDrawers(): Promise<Drawer[]> {
  const [registers, users, employees] = await Promise.all([
    getAllOpenRegisters(),
    listRecords('users'),
    listRecords('employees'),
  ])
  return registersFor(registers, readPosCashierSession()).map(register => {
    const { cashier_id, employee_id, employee_name, register_number } = register
    const user = users.find(row => serverIdOf(row) === Number(cashier_id))
    const employee = employees.find(row => serverIdOf(row) === Number(employee_id))
    const userName = user && (user.full_name || user.username || user.email || `User ${cashier_id}`)
    return {
      register,
      number: register_number ?? '',
      cashier: String(userName ?? `Cashier ${cashier_id}`),
      employee: employee_name?.trim() || (employee ? getEmployeeDisplayName(employee) : null),
    }
  })
}
