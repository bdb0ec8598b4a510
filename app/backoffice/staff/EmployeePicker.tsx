/*
 * Adapts the general combobox to employees: the combobox works with keys, while the caller gives
 * and receives whole employee records. `keyOf` makes the key on the way in, and `onChange` looks
 * the record up again on the way out.
 */
import { useMemo } from 'react'
import { isActiveEmployee } from '../../../common/staff/employees'
import { type Employee, employeeName } from '../../data/employees/employees'
import { keyOf } from '../../data/records/links'
import { Combobox } from '../../ui/controls/Combobox'
import type { FieldProps } from '../../ui/form/Field'
import { EmployeeAvatar } from './EmployeeAvatar'

interface EmployeePickerProps extends Partial<FieldProps> {
  /** Those on offer: see `useEmployees`. */
  employees: readonly Employee[]
  value: Employee | null
  onChange: (employee: Employee | null) => void
  placeholder?: string
  disabled?: boolean
}

/** One employee out of many, found by typing: `<EmployeePicker employees={data} {...form.field('employee')} />`. */
export function EmployeePicker({ employees, value, onChange, ...field }: EmployeePickerProps) {
  // Missing parts drop out of the note: an inactive cook without a department reads `Cook ·
  // Inactive`. The options are rebuilt only when `employees` is another array.
  const options = useMemo(
    () =>
      employees.map(employee => ({
        value: keyOf(employee),
        label: employeeName(employee),
        note: [employee.position, employee.department, !isActiveEmployee(employee) && 'Inactive']
          .filter(Boolean)
          .join(' · '),
        icon: <EmployeeAvatar employee={employee} className="size-7 rounded-full text-xs" />,
      })),
    [employees],
  )
  // Props above the spread are defaults that the caller may replace; those below it are fixed. A
  // key that matches nobody is reported as null.
  return (
    <Combobox
      label="Employee"
      placeholder="Select an employee"
      emptyText="No employees found"
      {...field}
      options={options}
      value={value && keyOf(value)}
      onChange={key => onChange(employees.find(employee => keyOf(employee) === key) ?? null)}
    />
  )
}
