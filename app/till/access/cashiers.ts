import {
  getEmployeeDisplayName,
  isActiveEmployee,
  isCashierAdminEmployee,
  isPosCashierEmployee,
} from '../../../common/staff/employees'
import type { Employee } from '../../data/employees/employees'
import { listRecords } from '../../data/records/listRecords'
import { serverIdOf } from '../../storage/database/records'

export type { Employee }

/** The server's id; null until the server knows him, and nobody can sell under his name before that. */
export const getEmployeeRowId = (employee: Employee): number | null => serverIdOf(employee) || null

/** Those who may sell in this branch with a PIN. */
export async function getActivePosCashierEmployees(): Promise<Employee[]> {
  const employees = await listRecords('employees')
  return employees.filter(employee => isActiveEmployee(employee) && isPosCashierEmployee(employee))
}

/** As the sign-in shows them: cashier admins first, each group by name. */
export async function getVisiblePosCashiersForLogin(): Promise<Employee[]> {
  const rank = (employee: Employee) => (isCashierAdminEmployee(employee) ? 0 : 1)
  return (await getActivePosCashierEmployees()).sort(
    (a, b) => rank(a) - rank(b) || getEmployeeDisplayName(a).localeCompare(getEmployeeDisplayName(b)),
  )
}
