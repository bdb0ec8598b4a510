/*
 * Records one shift by hand as a timecard and shows, while it is typed, the pay it would bring.
 * One form object holds the whole entry: the fields write into it, `check` judges it, and both the
 * preview and `save` read it. Both build their clock times with `shiftOf` and normalise the work
 * day, so the figures on screen rest on the same input as the stored record. Choosing an employee
 * sets the person, the work day and the products in one step.
 */
import { useMemo } from 'react'
import { formatPay } from '../../../../common/payroll/display'
import { getEmployeePayRates } from '../../../../common/payroll/payRates'
import { normalizeWorkDaySettings, validateWorkDaySettings } from '../../../../common/payroll/workDay'
import type { ProductItem } from '../../../../common/records/fields/payroll'
import { isYes } from '../../../../common/staff/employees'
import { formatBusinessDateYmd } from '../../../../common/time/time'
import type { Employee } from '../../../data/employees/employees'
import { useEmployees } from '../../../data/employees/useEmployees'
import { createManualTimecard } from '../../../data/timecards/timecardWrites'
import { showToast } from '../../../foundation/events'
import { DateField } from '../../../ui/form/DateField'
import { FormDialog } from '../../../ui/form/FormDialog'
import { FormSection } from '../../../ui/form/FormSection'
import { TextArea } from '../../../ui/form/TextArea'
import { TextField } from '../../../ui/form/TextField'
import { useForm } from '../../../ui/form/useForm'
import { Facts } from '../../../ui/lists/Facts'
import { EmployeePicker } from '../../staff/EmployeePicker'
import { isListedActive } from '../../staff/isListedActive'
import { type TypedWorkDay, WorkDayFieldset } from '../../staff/WorkDayFieldset'
import { CompletedProducts } from './CompletedProducts'
import { endsAfterStart, OUT_BEFORE_IN, payFacts, previewPay } from './payPreview'

const NO_TIME = 'Invalid date or time'

interface Entry {
  employee: Employee | null
  date: string
  from: string
  to: string
  notes: string
  /**
   * As typed, so it may be invalid at any moment; it is validated in `check` and normalised before
   * it is computed with or stored.
   */
  day: TypedWorkDay
  /**
   * Stays empty for an employee who is not paid for products, because the list is offered only to
   * those who are and `startFor` empties it at each change of employee.
   */
  pieces: ProductItem[]
}

/**
 * Gives both times or neither: 2026-03-02 with 08:00 and 17:00 becomes `2026-03-02 08:00` and
 * `2026-03-02 17:00`, and one empty field gives `{}`. Both ends share the one date, so 22:00 to
 * 06:00 ends before it starts and `check` refuses it.
 */
const shiftOf = ({ date, from, to }: Entry) =>
  date && from && to ? { clock_in: `${date} ${from}`, clock_out: `${date} ${to}` } : {}

/** Nothing that was entered for one employee's pay passes to the next. */
const startFor = (employee: Employee | null) => ({
  employee,
  day: normalizeWorkDaySettings(employee ?? {}),
  pieces: [],
})

/**
 * `check` already asks for an employee; the early return also narrows the type for the write. The
 * toast waits for the write, so a rejected one never announces success.
 */
async function save(entry: Entry) {
  const { employee, date, notes, day, pieces } = entry
  if (!employee) return
  const payroll_settings = normalizeWorkDaySettings(day)
  await createManualTimecard(
    employee,
    { ...shiftOf(entry), work_date: date, notes, payroll_settings },
    pieces,
  )
  showToast('Manual entry saved', { type: 'success' })
}

/**
 * With `preset` the employee is fixed: the list holds nobody else and the picker is disabled.
 * Without it the form starts with no employee, and the pay section stays hidden until one is
 * chosen.
 */
export function ManualAttendanceDialog({ preset, onClose }: { preset?: Employee; onClose: () => void }) {
  const { data } = useEmployees()
  const employees = useMemo(() => (preset ? [preset] : (data ?? []).filter(isListedActive)), [preset, data])
  const form = useForm<Entry>({
    initial: {
      ...startFor(preset ?? null),
      date: formatBusinessDateYmd(),
      from: '08:00',
      to: '17:00',
      notes: '',
    },
    // Each field gets a message or a falsy value. The order of the times is judged only once date
    // and both times are filled, so a missing date is reported at its own field and not as a wrong
    // clock out. Equal times are refused too, since 0 hours is not more than 0.
    check: entry => ({
      employee: !entry.employee && 'Select an employee',
      date: !entry.date && NO_TIME,
      from: !entry.from && NO_TIME,
      to: entry.to ? entry.date && entry.from && !endsAfterStart(shiftOf(entry)) && OUT_BEFORE_IN : NO_TIME,
      day: validateWorkDaySettings(entry.day),
    }),
    save,
    failure: 'Failed to save manual entry',
  })
  const { employee, day, pieces } = form.values
  const rates = employee && getEmployeePayRates(employee)

  return (
    <FormDialog
      title="Manual attendance entry"
      about="Approved by Employees Admin"
      size="lg"
      saveLabel="Save entry"
      form={form}
      onClose={onClose}
    >
      <div className="grid grid-cols-2 gap-3.5 sm:grid-cols-3">
        <EmployeePicker
          {...form.field('employee')}
          employees={employees}
          placeholder="Select employee…"
          className="col-span-full"
          disabled={Boolean(preset)}
          onChange={chosen => form.set(startFor(chosen))}
        />
        <DateField
          label="Date"
          className="max-sm:col-span-full"
          max={formatBusinessDateYmd()}
          {...form.field('date')}
        />
        <TextField label="Clock in" type="time" {...form.field('from')} />
        <TextField label="Clock out" type="time" {...form.field('to')} />
      </div>
      <TextArea label="Notes" rows={2} placeholder="Optional" {...form.field('notes')} />
      {isYes(employee?.pay_for_products) && <CompletedProducts {...form.field('pieces')} />}
      {employee && (
        <FormSection
          title="Pay calculation"
          about="Rates come from the employee. Break and OT choices apply to this attendance record."
        >
          <WorkDayFieldset {...form.field('day')} />
          <Facts
            facts={[
              ['Hourly rate', formatPay(rates?.rate)],
              ['OT rate / hour', formatPay(rates?.otRate)],
            ]}
          />
          <Facts
            facts={payFacts(previewPay(shiftOf(form.values), day, employee, pieces), 'Total attendance')}
          />
        </FormSection>
      )}
    </FormDialog>
  )
}
