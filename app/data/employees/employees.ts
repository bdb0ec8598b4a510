/*
 * Reads the employee records, words their names, and finds people by card or by typed text. The
 * sorted list and the card lookup each start from `listRecords`; the search works on a list its
 * caller already holds, so typing needs no further read.
 */
import { isCardMeant, isCardOf } from '../../../common/staff/cardCodes'
import { pictureAddress } from '../../foundation/pictures/pictureAddress'
import { listRecords, type RecordOf } from '../records/listRecords'

export type Employee = RecordOf<'employees'>

/**
 * Empty texts are passed over like missing ones: a `name` of '' with `employee_id` 12 gives '12'.
 */
export function employeeName({ name, full_name, employee_id, employee_code }: Partial<Employee>): string {
  return String(name || full_name || employee_id || employee_code || 'Employee').trim()
}

/** The address of his portrait; empty without one. */
export const employeePhoto = ({ employee_photo, photo_url }: Partial<Employee>) =>
  pictureAddress('employee', employee_photo || photo_url)

const byName = new Intl.Collator().compare

/** Those of the branch, inactive ones too, by name. */
export async function getLocalEmployees(): Promise<Employee[]> {
  return (await listRecords('employees')).sort((a, b) => byName(employeeName(a), employeeName(b)))
}

/** Capitals count: a code is no word. */
export async function getLocalEmployeeByQrCode(code: string): Promise<Employee | null> {
  return (await listRecords('employees')).find(employee => isCardOf(employee, code)) ?? null
}

const SEARCHED = [
  ...(['name', 'full_name', 'employee_id', 'employee_code', 'email'] as const),
  ...(['phone', 'phone_number_1', 'phone_number_2', 'position', 'department'] as const),
]

/**
 * Every text holds an empty one, so a blank search gives all employees back in their order.
 */
export function searchEmployees(employees: readonly Employee[], typed: string): Employee[] {
  const text = typed.trim().toLowerCase()
  const holdsText = (value: unknown) =>
    String(value ?? '')
      .toLowerCase()
      .includes(text)
  // The card check gets the text with its capitals, which `text` has lost.
  return employees.filter(
    employee => SEARCHED.some(field => holdsText(employee[field])) || isCardMeant(employee, typed.trim()),
  )
}
