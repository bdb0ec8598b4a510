/*
 * Asks for the terms of a new loan and creates it. One form holds all values; the hint at the
 * bottom is worked out from them at each render and previews the installments before anything is
 * saved. Once the loan is created, its key goes to the caller, who can open it by that key.
 */
import { useMemo } from 'react'
import { formatDisplayDays, formatLoanAmount } from '../../../../common/payroll/display'
import { addMonthsYmd, MOST_INSTALLMENTS } from '../../../../common/payroll/loans'
import { isActiveEmployee } from '../../../../common/staff/employees'
import { formatBusinessDateYmd } from '../../../../common/time/time'
import type { Employee } from '../../../data/employees/employees'
import { createLoan } from '../../../data/payroll/loans'
import { keyOf } from '../../../data/records/links'
import { showToast } from '../../../foundation/events'
import { DateField } from '../../../ui/form/DateField'
import { FormDialog } from '../../../ui/form/FormDialog'
import { NumberField } from '../../../ui/form/NumberField'
import { TextField } from '../../../ui/form/TextField'
import { useForm } from '../../../ui/form/useForm'
import { EmployeePicker } from '../../staff/EmployeePicker'

/**
 * What the fields hold while being filled in. Null stands for an empty number or no employee, and
 * an empty string for a cleared day, so the values may be incomplete until the check has passed.
 */
interface Values {
  employee: Employee | null
  amount: number | null
  count: number | null
  loan_date: string
  due_start_date: string
  notes: string
}

interface NewLoanDialogProps {
  employees: readonly Employee[]
  onCreated: (key: string) => void
  onClose: () => void
}

/**
 * Has to cope with a half-filled form. No count, or 0, is taken as 1, a count above the limit as
 * the limit, and no amount as 0. For 12,000 in 3 installments from 15 January it tells 3 × 4,000 =
 * 12,000, with dues from 15 January to 15 March: the first is due on the start day itself, so only
 * 2 months are added.
 */
function hintOf({ amount, count, loan_date, due_start_date }: Values): string {
  const times = Math.min(count || 1, MOST_INSTALLMENTS)
  const start_date = due_start_date || loan_date || formatBusinessDateYmd()
  const dues = formatDisplayDays({ start_date, end_date: addMonthsYmd(start_date, times - 1) })
  return `${times} × ${formatLoanAmount((amount ?? 0) / times)} = ${formatLoanAmount(amount ?? 0)} · dues ${dues}`
}

export function NewLoanDialog({ employees, onCreated, onClose }: NewLoanDialogProps) {
  const today = formatBusinessDateYmd()
  // Only active employees can be given a new loan here. The list is filtered again only when the
  // employees change, not at each key pressed in the form.
  const offered = useMemo(() => employees.filter(isActiveEmployee), [employees])
  const form = useForm<Values>({
    initial: { employee: null, amount: null, count: 1, loan_date: today, due_start_date: today, notes: '' },
    // Each field gets either false or the text of its fault. `!count` covers both an empty field
    // and 0.
    check: ({ employee, amount, count, due_start_date }) => ({
      employee: !employee && 'Select an employee',
      amount: !amount && 'Amount must be greater than 0',
      count: (!count || count > MOST_INSTALLMENTS) && `Enter 1 to ${MOST_INSTALLMENTS} installments`,
      due_start_date: !due_start_date && 'Enter the first due date',
    }),
    // Amount and count are sent under other names, and the remaining values pass unchanged in
    // `terms`. If `createLoan` throws, neither the toast nor `onCreated` is reached.
    async save({ amount, count, ...terms }) {
      const loan = await createLoan({
        ...terms,
        principal_amount: amount ?? 0,
        installment_count: count ?? 1,
      })
      showToast('Loan created — repayment schedule ready', { type: 'success' })
      onCreated(keyOf(loan))
    },
    failure: 'Failed to create loan',
  })
  // The first due date moves along as long as it is empty or still equals the old loan date. With
  // both on 1 March, moving the loan to the 5th moves both; a due date set to 1 April stays. The
  // comparison needs the old loan date, so it comes before `form.set`.
  function setLoanDate(loan_date: string) {
    const follows = ['', form.values.loan_date].includes(form.values.due_start_date)
    form.set({ loan_date, ...(follows && { due_start_date: loan_date }) })
  }

  return (
    <FormDialog title="New Loan" saveLabel="Create" form={form} onClose={onClose}>
      <EmployeePicker employees={offered} placeholder="Select…" {...form.field('employee')} />
      <div className="grid grid-cols-2 items-start gap-3.5">
        <NumberField label="Amount" {...form.field('amount')} />
        <NumberField label="Installments" kind="whole" {...form.field('count')} />
        <DateField label="Loan date" {...form.field('loan_date')} onChange={setLoanDate} />
        <DateField label="Due start" {...form.field('due_start_date')} />
      </div>
      <TextField label="Note" placeholder="Optional" {...form.field('notes')} />
      <p className="text-sm text-muted tabular-nums">{hintOf(form.values)}</p>
    </FormDialog>
  )
}
