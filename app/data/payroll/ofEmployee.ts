import type { OfEmployee } from '../../../common/records/fields/payroll'
import { Refusal } from '../../../common/refusal'
import { type Employee, employeeName } from '../employees/employees'
import { isLinked, linkTo } from '../records/links'
import type { RecordRef, Records } from '../records/saveRecords'

/** The fields by which a payment, a loan or a day off names him. */
export async function linkToEmployee(records: Records, ref: RecordRef | null) {
  if (!ref) throw new Refusal('Select an employee')
  const employee = await records.get('employees', ref)
  if (!employee) throw new Refusal('Employee not found')
  return { ...linkTo('employee_id', employee), employee_name: employeeName(employee) }
}

export const employeeOf = (row: OfEmployee, employees: readonly Employee[]) =>
  employees.find(employee => isLinked(row, 'employee_id', employee))

/** His name at the time, else the one he has now. */
export function nameOn(row: OfEmployee, employees: readonly Employee[] = []): string {
  if (row.employee_name?.trim()) return row.employee_name.trim()
  const employee = employeeOf(row, employees)
  return employee ? employeeName(employee) : `Employee ${row.employee_id ?? ''}`.trim()
}
