/*
 * Records an advance payment in two steps: a password check with the server, then a form for
 * employee and amount. The outer dialog holds only whether the check has passed and swaps one step
 * for the other. The payment form is not mounted before that, so nothing can be entered ahead of
 * the check. Cancelling in either step closes the whole dialog.
 */
import { useState } from 'react'
import { formatPay } from '../../../../common/payroll/display'
import { Refusal } from '../../../../common/refusal'
import { type Employee, employeeName } from '../../../data/employees/employees'
import { createSalaryPayment } from '../../../data/payroll/salaryPayments'
import { callServer } from '../../../foundation/api'
import { showToast } from '../../../foundation/events'
import { FormDialog } from '../../../ui/form/FormDialog'
import { NumberField } from '../../../ui/form/NumberField'
import { PasswordField } from '../../../ui/form/PasswordField'
import { useForm } from '../../../ui/form/useForm'
import { EmployeePicker } from '../../staff/EmployeePicker'

interface AdvanceDialogProps {
  employees: readonly Employee[]
  onClose: () => void
}

/** The clock stands open to everybody who passes, so whoever is signed in gives his password first. */
export function AdvanceDialog(props: AdvanceDialogProps) {
  // Lives only as long as the dialog is mounted, so opening it again asks for the password again.
  const [isVerified, setVerified] = useState(false)
  return isVerified ? (
    <AdvanceForm {...props} />
  ) : (
    <PasswordCheck onVerified={() => setVerified(true)} onClose={props.onClose} />
  )
}

function PasswordCheck({ onVerified, onClose }: { onVerified: () => void; onClose: () => void }) {
  const form = useForm({
    initial: { password: '' },
    // A false value means the field has no fault; an empty password is stopped here without a call
    // to the server.
    check: ({ password }) => ({ password: !password && 'Enter your password' }),
    // A negative answer has to be thrown, because a save that returns normally counts as a
    // success. The refusal carries the answer's message to the form.
    async save(body) {
      const answer = await callServer('/api/v1/auth/verify-password', { body, fallback: 'Invalid password' })
      if (!answer.ok) throw new Refusal(answer.message)
    },
  })
  // The next dialog takes its place; "saved" would close both.
  async function submit() {
    // Goes on only after a successful save; a wrong password leaves the check open for another
    // try. The false returned in both cases keeps the form dialog from treating the step as
    // finished and calling onClose.
    if (await form.submit()) onVerified()
    return false
  }
  // The dialog gets the hook's form with only submit replaced; fields, values and faults stay
  // those of the hook.
  return (
    <FormDialog
      title="Enter Password"
      size="sm"
      saveLabel="Verify Password"
      busyLabel="Verifying…"
      form={{ ...form, submit }}
      onClose={onClose}
    >
      <PasswordField
        label="Password Required"
        placeholder="Enter your password"
        autoComplete="new-password"
        {...form.field('password')}
      />
    </FormDialog>
  )
}

function AdvanceForm({ employees, onClose }: AdvanceDialogProps) {
  // Both fields start as null, so neither an employee nor an amount is suggested. The employee is
  // held as a whole record, which the payment and the toast both use.
  const form = useForm<{ employee: Employee | null; amount: number | null }>({
    initial: { employee: null, amount: null },
    check: ({ employee, amount }) => ({
      employee: !employee && 'Select an employee',
      amount: !amount && 'Enter an amount above 0',
    }),
    async save({ employee, amount }) {
      // The check has already turned away missing values; this line narrows both types from null
      // for the calls below.
      if (!employee || !amount) return
      await createSalaryPayment(employee, amount)
      // Reached only after the payment has been created. If that rejects, no success is announced
      // and the form deals with the failure.
      showToast(`Advance payment of ${formatPay(amount)} recorded for ${employeeName(employee)}`, {
        type: 'success',
      })
    },
    failure: 'Failed to record advance payment',
  })
  return (
    <FormDialog
      title="Advance Payment"
      size="sm"
      saveLabel="Save Advance Payment"
      form={form}
      onClose={onClose}
    >
      <EmployeePicker employees={employees} placeholder="Select Employee" {...form.field('employee')} />
      <NumberField label="Advance Amount (Rs.)" placeholder="0.00" {...form.field('amount')} />
    </FormDialog>
  )
}
