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

export const isActivePosCashier = (employee: Employee) =>
  isActiveEmployee(employee) && isPosCashierEmployee(employee)

/** Those who may sell in this branch with a PIN. */
export const getActivePosCashierEmployees = async (): Promise<Employee[]> =>
  (await listRecords('employees')).filter(isActivePosCashier)

/** As the sign-in shows them: cashier admins first, each group by name. */
export async function getVisiblePosCashiersForLogin(): Promise<Employee[]> {
  const rank = (employee: Employee) => (isCashierAdminEmployee(employee) ? 0 : 1)
  return (await getActivePosCashierEmployees()).sort(
    (a, b) => rank(a) - rank(b) || getEmployeeDisplayName(a).localeCompare(getEmployeeDisplayName(b)),
  )
}
