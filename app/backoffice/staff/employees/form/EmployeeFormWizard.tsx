/*
 * Runs the employee form: one list of steps supplies the titles, fields and checks for adding and
 * editing alike. A new employee is asked step by step, and `next` moves on only if the shown step
 * passes; the last step saves everything at once. For a known one all steps are checked and saved
 * together, and the update is given what `changesOf` makes of the opened and the present values.
 * One form holds the values throughout, so going back a step keeps what was typed.
 */
import { type ComponentType, useEffect, useRef, useState } from 'react'
import { validateWorkDaySettings } from '../../../../../common/payroll/workDay'
import { usePermissions } from '../../../../auth/permissions'
import { type Employee, employeeName } from '../../../../data/employees/employees'
import { createEmployee, updateEmployee } from '../../../../data/employees/employeeWrites'
import { showToast } from '../../../../foundation/events'
import { classes } from '../../../../ui/classes'
import { FormDialog } from '../../../../ui/form/FormDialog'
import { type Faults, useForm } from '../../../../ui/form/useForm'
import { isListedActive } from '../../isListedActive'
import { AccessFields } from './AccessFields'
import { changesOf, type EmployeeFormValues, needsPin, newEmployeeOf, valuesOf } from './employeeValues'
import { PayFields } from './PayFields'
import { DocumentFields, EmploymentFields, ProfileFields, type SectionProps } from './PersonFields'

interface Step {
  title: string
  about: string
  Fields: ComponentType<SectionProps>
  /**
   * Gives a message for a faulty field and a false value for a good one. A step without it lets
   * everything through.
   */
  check?: (
    values: EmployeeFormValues,
    employee: Employee | undefined,
    isOwnerOrAdmin: boolean,
  ) => Faults<EmployeeFormValues>
}

/**
 * Steps are asked and shown in this order. Their titles serve as React keys, so no two may be
 * alike.
 */
const EMPLOYEE_WIZARD_STEPS: Step[] = [
  {
    title: 'Profile',
    about: 'Add a photo, full name, and contact numbers.',
    Fields: ProfileFields,
    check: ({ name }) => ({ name: !name.trim() && 'Enter the employee’s full name.' }),
  },
  {
    title: 'Employment',
    about: 'Enter personal and job details.',
    Fields: EmploymentFields,
    check: ({ gender }) => ({ gender: !gender && 'Select a gender.' }),
  },
  {
    title: 'Pay & time',
    about: 'Set hours, pay rates, salary, and benefits.',
    Fields: PayFields,
    // An empty leave counts as 0 and passes. 31 is refused as more than 30; 1.5 passes, since 1.5
    // % 0.5 is 0, while 1.25 leaves 0.25 and is refused.
    check: ({ workDay, leave_per_month }) => ({
      workDay: validateWorkDaySettings(workDay),
      leave_per_month:
        ((leave_per_month ?? 0) > 30 && 'Enter days, not rupees.') ||
        ((leave_per_month ?? 0) % 0.5 !== 0 && 'Enter whole or half days.'),
    }),
  },
  {
    title: 'Features & access',
    about: 'Choose which features this employee can use.',
    Fields: AccessFields,
    check(values, employee, isOwnerOrAdmin) {
      // Others don't see these fields, so a fault in them would block the saving with nothing they
      // could correct.
      if (!isOwnerOrAdmin) return {}
      const { pin, is_pos_cashier, linked_user_id, pos_max_discount_percent } = values
      // A stored PIN excuses an empty field only: with '12' typed, the length is checked and
      // refused although an old PIN exists.
      const keepsPin = !pin && employee?.pos_cashier_pin_hash
      return {
        pin: needsPin(values) && !keepsPin && pin.length !== 4 && 'Enter a 4-digit PIN.',
        linked_user_id: is_pos_cashier && !linked_user_id && 'Link a staff account for the POS cashier.',
        pos_max_discount_percent:
          is_pos_cashier && Number(pos_max_discount_percent) > 100 && 'Enter 0 to 100.',
      }
    },
  },
  {
    title: 'ID documents',
    about: 'Add optional NIC photos, then save the employee.',
    Fields: DocumentFields,
  },
]

interface EmployeeFormWizardProps {
  /** Left out for a new one. */
  employee?: Employee
  onClose: () => void
}

/** Asks step by step for a new employee, and shows all steps at once for a known one. */
export function EmployeeFormWizard({ employee, onClose }: EmployeeFormWizardProps) {
  const { isOwnerOrAdmin } = usePermissions()
  const [at, setAt] = useState(0)
  const shown = employee ? EMPLOYEE_WIZARD_STEPS : EMPLOYEE_WIZARD_STEPS.slice(at, at + 1)
  // With five steps `at` runs from 0 to 4, so there is a next one up to 3. For a known employee it
  // stays 0.
  const hasNext = !employee && at < EMPLOYEE_WIZARD_STEPS.length - 1
  // Worked out once and kept, so a record that is updated while the form is open doesn't alter the
  // values the changes are measured against.
  const [opened] = useState(() => valuesOf(employee, !employee || isListedActive(employee)))
  const form = useForm({
    initial: opened,
    // Merges the faults of the shown steps into one object; the steps check different fields, so
    // none overwrites another's. When adding, the last save checks just the last step, as the
    // earlier ones had to pass to get there.
    check: values => Object.assign({}, ...shown.map(step => step.check?.(values, employee, isOwnerOrAdmin))),
    async save(values) {
      // A PIN that was typed before the access was switched off again is dropped, and '' becomes
      // undefined.
      const pin = (needsPin(values) && values.pin) || undefined
      if (employee) {
        // One that is left over from earlier is taken away by those alone who may, and keeps nobody else from an edit.
        const losesPin =
          isOwnerOrAdmin && !needsPin(values) && (needsPin(opened) || employee.pos_cashier_pin_hash)
        // Here null stands for taking the PIN away, and undefined for no new one.
        await updateEmployee(employee, changesOf(employee, opened, values), losesPin ? null : pin)
      } else await createEmployee(newEmployeeOf(values), pin)
      showToast(employee ? 'Employee updated successfully!' : 'Employee added successfully!', {
        type: 'success',
      })
    },
    failure: 'Operation failed',
  })

  const heading = useRef<HTMLHeadingElement>(null)
  // Remembers the step shown last, so focus moves to the heading when the step changes but not
  // when the dialog opens.
  const lastShown = useRef(at)
  useEffect(() => {
    if (lastShown.current !== at) heading.current?.focus()
    lastShown.current = at
  }, [at])

  // Checks before moving on, and hands the outcome back to the dialog.
  function next() {
    const passes = form.passes()
    if (passes) setAt(at + 1)
    return passes
  }

  return (
    <FormDialog
      title={employee ? 'Edit Employee' : 'Add Employee'}
      about={employee ? employeeName(employee) : `Step ${at + 1} of ${EMPLOYEE_WIZARD_STEPS.length}`}
      size="lg"
      form={form}
      saveLabel={employee ? 'Save changes' : hasNext ? 'Next' : 'Add Employee'}
      onNext={hasNext ? next : undefined}
      onBack={at > 0 ? () => setAt(at - 1) : undefined}
      onClose={onClose}
    >
      {!employee && <Progress at={at} />}
      {shown.map(({ title, about, Fields }) => (
        <section
          key={title}
          className={classes(
            'grid grid-cols-1 content-start gap-3.5',
            employee ? 'border-t border-line pt-3.5' : 'min-h-88',
          )}
        >
          <div>
            <h3 ref={heading} tabIndex={-1} className="text-md font-semibold outline-none">
              {title}
            </h3>
            {!employee && <p className="text-sm text-muted">{about}</p>}
          </div>
          <Fields form={form} employee={employee} />
        </section>
      ))}
    </FormDialog>
  )
}

/**
 * Hidden from screen readers, as the dialog already says, for instance, "Step 2 of 5". There `at`
 * is 1, so bars 0 and 1 are filled.
 */
function Progress({ at }: { at: number }) {
  return (
    <div aria-hidden="true" className="flex gap-1.5">
      {EMPLOYEE_WIZARD_STEPS.map(({ title }, index) => (
        <i
          key={title}
          className={classes('h-1 flex-1 rounded-full', index <= at ? 'bg-accent' : 'bg-line')}
        />
      ))}
    </div>
  )
}
