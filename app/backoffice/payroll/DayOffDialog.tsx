/*
 * Creates a day off or edits one, depending on whether a record was passed in. The form's initial
 * values come from the record or from today, its check decides whether saving may go ahead, and
 * save then calls the matching data function and shows a toast. Only active employees are offered,
 * which is why an existing record of somebody no longer among them needs the special path through
 * "kept".
 */
import { useMemo } from 'react'
import { formatBusinessDateYmd } from '../../../common/time/time'
import type { Employee } from '../../data/employees/employees'
import { createDayOff, type DayOff, updateDayOff } from '../../data/payroll/dayOffs'
import { employeeOf, nameOn } from '../../data/payroll/ofEmployee'
import { showToast } from '../../foundation/events'
import { Choice } from '../../ui/controls/Choice'
import { DateField } from '../../ui/form/DateField'
import { FormDialog } from '../../ui/form/FormDialog'
import { TextArea } from '../../ui/form/TextArea'
import { useForm } from '../../ui/form/useForm'
import { EmployeePicker } from '../staff/EmployeePicker'
import { isListedActive } from '../staff/isListedActive'

/**
 * The page reuses this list for its type filter. The literal types let the form accept only these
 * values.
 */
export const DAY_OFF_TYPES = [
  { value: 'leave', label: 'Leave' },
  { value: 'holiday', label: 'Holiday' },
  { value: 'unpaid', label: 'Unpaid' },
  { value: 'other', label: 'Other' },
] as const

interface DayOffDialogProps {
  /** Inactive ones too. */
  employees: readonly Employee[]
  /** Left out: a new one. */
  dayOff?: DayOff
  onClose: () => void
}

export function DayOffDialog({ employees, dayOff, onClose }: DayOffDialogProps) {
  const today = formatBusinessDateYmd()
  const offered = useMemo(() => employees.filter(isListedActive), [employees])
  // Undefined for a new day off, and also when the record's employee is not among the active ones.
  const own = dayOff && employeeOf(dayOff, offered)
  // He has left since: the record stays his unless somebody else is chosen.
  const kept = dayOff && !own && `Existing record: ${nameOn(dayOff, employees)}`
  // These values are also what an edit is measured against. A stored type outside the list opens
  // as "leave", and missing dates open as today.
  const form = useForm({
    initial: {
      employee: own ?? null,
      start_date: dayOff?.start_date || today,
      end_date: dayOff?.end_date || today,
      dayoff_type: DAY_OFF_TYPES.find(({ value }) => value === dayOff?.dayoff_type)?.value ?? 'leave',
      notes: dayOff?.notes ?? '',
    },
    // Each entry is either a message or a falsy value, which means no fault. The dates are
    // compared as text, which works because year, month and day stand in that order with fixed
    // widths. An empty end date passes, and an empty employee passes only where an existing record
    // keeps its own.
    check: ({ employee, start_date, end_date }) => ({
      employee: !employee && !kept && 'Select an active employee',
      start_date: !start_date && 'Start date is required',
      end_date: end_date && end_date < start_date && 'End date cannot be before start date',
    }),
    // A new record gets all values, an edit only the changes. An employee left empty in an edit is
    // thus no change, and the record stays with the person it had.
    async save(values, changes) {
      await (dayOff ? updateDayOff(dayOff, changes) : createDayOff(values))
      const done = dayOff ? 'Day off updated' : 'Day off created as pending — needs owner/admin approval'
      showToast(done, { type: 'success' })
    },
    failure: 'Failed to save day off',
  })
  // Moving the start past the end pulls the end along: with an end on the 8th, a start on the 10th
  // sets both to the 10th. An earlier start leaves the end alone, and so does clearing the start,
  // since no text sorts before an empty one.
  const setStart = (start_date: string) =>
    form.set({ start_date, ...(form.values.end_date < start_date && { end_date: start_date }) })

  return (
    <FormDialog
      title={dayOff ? 'Edit Day Off' : 'Add Day Off'}
      saveLabel={dayOff ? 'Update' : 'Create pending'}
      form={form}
      onClose={onClose}
    >
      <EmployeePicker
        employees={offered}
        placeholder={kept ? 'Keep current employee' : 'Select…'}
        help={kept}
        {...form.field('employee')}
      />
      <div className="grid grid-cols-2 items-start gap-3.5">
        <DateField label="Start" {...form.field('start_date')} onChange={setStart} />
        <DateField label="End" {...form.field('end_date')} />
      </div>
      <Choice label="Type" as="segments" options={DAY_OFF_TYPES} {...form.field('dayoff_type')} />
      <TextArea label="Notes" placeholder="Optional reason" rows={2} {...form.field('notes')} />
      <p className="text-sm text-muted">
        {dayOff ? (
          `Status: ${dayOff.status}${dayOff.status === 'pending' ? ' — use Approve with owner/admin passcode to approve' : ''}`
        ) : (
          <>
            New day offs are saved as <strong>pending</strong> and need owner/admin or Employees Admin
            approval.
          </>
        )}
      </p>
    </FormDialog>
  )
}
