/*
 * Renders the personal, employment and document sections of an employee's form. The sections keep
 * no state: they bind fields of the form they are given, and its owner saves them. Whether an
 * employee is passed tells an edit from a new entry, which changes the focus, the layout and the
 * status choice. The employment section also reads the staff list, to suggest positions and
 * departments already in use.
 */
import type { Employee } from '../../../../data/employees/employees'
import { useEmployees } from '../../../../data/employees/useEmployees'
import { Choice } from '../../../../ui/controls/Choice'
import { FieldGrid } from '../../../../ui/form/FormSection'
import { TextField } from '../../../../ui/form/TextField'
import type { Form } from '../../../../ui/form/useForm'
import { EmployeePhotoPicker } from '../photo/EmployeePhotoPicker'
import type { EmployeeFormValues } from './employeeValues'
import { SelectOrCustomField } from './SelectOrCustomField'

export interface SectionProps {
  form: Form<EmployeeFormValues>
  /** Left out for a new one. */
  employee?: Employee
}

/**
 * The name takes the focus only for a new employee; opening an existing one leaves the focus
 * alone.
 */
export function ProfileFields({ form, employee }: SectionProps) {
  return (
    <div className="grid grid-cols-1 gap-5 sm:grid-cols-[auto_minmax(0,1fr)]">
      <EmployeePhotoPicker label="Employee photo" isPortrait {...form.field('employee_photo')} />
      <div className="grid grid-cols-1 content-start gap-3.5">
        <TextField
          label="Full name *"
          placeholder="Employee full name"
          autoComplete="off"
          autoFocus={!employee}
          {...form.field('name')}
        />
        <TextField
          label="Mobile number"
          type="tel"
          placeholder="Mobile number"
          {...form.field('phone_number_1')}
        />
        <TextField
          label="Home phone number"
          type="tel"
          placeholder="Optional"
          {...form.field('phone_number_2')}
        />
      </div>
    </div>
  )
}

const GENDERS = [
  { value: 'male', label: 'Male' },
  { value: 'female', label: 'Female' },
] as const
/**
 * The form holds a boolean; groupsOf turns it into 'active' or 'inactive' for the record.
 */
const STATUSES = [
  { value: true, label: 'Active' },
  { value: false, label: 'Inactive' },
]
const JOB_TITLE_SUGGESTIONS = [
  ...['Cashier', 'Manager', 'Supervisor', 'Sales Associate', 'Warehouse Staff'],
  ...['Accountant', 'Security', 'Driver', 'Assistant'],
]
const DEPARTMENT_SUGGESTIONS = [
  ...['Sales', 'Warehouse', 'Admin', 'Finance', 'Operations'],
  ...['Customer Service', 'Logistics', 'HR'],
]

/**
 * Trims before removing duplicates, so ['Sales', 'HR'] with [' Sales ', null, 'Bakery'] gives
 * ['Bakery', 'HR', 'Sales']. Words that differ in case both stay. Blanks have to go, because
 * SelectOrCustomField uses '' for no choice and a single space for a custom one.
 */
function mergeSuggestions(usual: string[], used: unknown[]): string[] {
  const all = [...usual, ...used].map(text => String(text ?? '').trim())
  return [...new Set(all)].filter(Boolean).sort((a, b) => a.localeCompare(b))
}

export function EmploymentFields({ form, employee }: SectionProps) {
  // Until the list has loaded only the usual words are suggested, and a stored position outside
  // them shows as custom text for that time.
  const { data: all = [] } = useEmployees()
  // Status is left out for a new employee, who keeps the isActive default of valuesOf, true.
  // Gender then stands alone in its row and takes half the width.
  return (
    <FieldGrid>
      <Choice
        label="Gender *"
        className={employee ? undefined : 'col-span-full sm:w-1/2 sm:pr-1.75'}
        options={GENDERS}
        {...form.field('gender')}
      />
      {employee && <Choice label="Status" options={STATUSES} {...form.field('isActive')} />}
      <SelectOrCustomField
        label="Position"
        placeholder="Type custom position"
        suggestions={mergeSuggestions(
          JOB_TITLE_SUGGESTIONS,
          all.map(one => one.position),
        )}
        {...form.field('position')}
      />
      <SelectOrCustomField
        label="Department"
        placeholder="Type custom department"
        suggestions={mergeSuggestions(
          DEPARTMENT_SUGGESTIONS,
          all.map(one => one.department),
        )}
        {...form.field('department')}
      />
    </FieldGrid>
  )
}

/**
 * The QR code is shown but can't be edited: valuesOf either takes it from the stored card or
 * generates it when the form's values are made.
 */
export function DocumentFields({ form }: SectionProps) {
  return (
    <>
      <div className="grid grid-cols-2 gap-3.5">
        <EmployeePhotoPicker label="NIC front photo" {...form.field('nic_front')} />
        <EmployeePhotoPicker label="NIC back photo" {...form.field('nic_back')} />
      </div>
      <div className="flex flex-wrap items-center justify-between gap-x-3 rounded-control bg-raised px-3 py-2">
        <p>
          ID card QR <span className="block text-xs text-muted">Generated automatically</span>
        </p>
        <code title="Auto-generated QR code" className="text-sm">
          {form.values.qr_code}
        </code>
      </div>
    </>
  )
}
