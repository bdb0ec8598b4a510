/*
 * Adds or edits one expense in a form whose fields depend on the category. valuesOf fills the
 * form, check finds its faults, and save passes the values to createExpense, or the changes to
 * updateExpense when an expense was given. The category decides whether a supplier, an employee or
 * notes are asked for, and choose clears what belonged to the category before.
 */
import { useState } from 'react'
import { TOO_LARGE_RUPEES } from '../../../common/money'
import { Refusal } from '../../../common/refusal'
import { type Expense, expensePhotos, SALARY, SUPPLIER_PAYMENT } from '../../data/expenses/expenses'
import {
  createExpense,
  type ExpenseInput,
  type Payee,
  updateExpense,
} from '../../data/expenses/expenseWrites'
import { addExpenseNotesToHistory } from '../../data/expenses/notes'
import { errorMessage } from '../../foundation/errors/errorMessage'
import { PAPER_PHOTO } from '../../foundation/pictures/shrinkPicture'
import { FormDialog } from '../../ui/form/FormDialog'
import { NumberField } from '../../ui/form/NumberField'
import { type Faults, useForm } from '../../ui/form/useForm'
import { PhotoList } from '../../ui/pictures/PhotoList'
import { CategoryField } from './form/CategoryField'
import { NotesField } from './form/NotesField'
import { EmployeeField, SupplierField } from './form/payeeFields'

type Values = Required<ExpenseInput>

/** The categories that have notes. Where `missing` says so, they are required. */
const NOTES = new Map<string, { placeholder: string; missing?: string }>([
  [SUPPLIER_PAYMENT, { placeholder: 'Additional notes about this payment...' }],
  [
    'Shop Expense',
    { placeholder: 'Enter notes for this expense...', missing: 'Notes are required for Shop Expense' },
  ],
  ['Others', { placeholder: 'Enter notes (required)...', missing: 'Notes are required for Others category' }],
])

/**
 * Serves twice: check takes its messages from here, and choose treats its keys as the categories
 * that are paid to somebody.
 */
const MISSING_PAYEE = new Map([
  [SUPPLIER_PAYMENT, 'Please select a supplier'],
  [SALARY, 'Please select an employee'],
])

/**
 * Salaries name an employee; the other categories are read from the supplier columns.
 */
function payeeOf(expense: Expense): Payee | null {
  const payee =
    expense.category === SALARY
      ? { id: expense.employee_id, local_id: expense.employee_local_id, name: expense.employee_name ?? '' }
      : { id: expense.supplier_id, local_id: expense.supplier_local_id, name: expense.vendor_name ?? '' }
  // A name without an id is no payee. Such a supplier payment opens with an empty supplier field,
  // and check asks for one.
  return payee.id || payee.local_id ? payee : null
}

/**
 * A new expense starts with an empty amount. A saved amount that is no number becomes 0, which
 * check refuses like an empty one.
 */
const valuesOf = (expense: Expense | undefined): Values => ({
  category: expense ? (expense.category ?? '') : 'Shop Expense',
  amount: expense ? Number(expense.amount) || 0 : null,
  notes: expense?.notes ?? '',
  payee: expense ? payeeOf(expense) : null,
  photos: expense ? expensePhotos(expense) : [],
})

/**
 * A false or undefined entry means no fault. Salary is not in NOTES, so its notes are never asked
 * for.
 */
const check = ({ category, amount, payee, notes }: Values): Faults<Values> => ({
  category: !category.trim() && 'Please select a category',
  amount: (!amount || amount >= TOO_LARGE_RUPEES) && 'Please enter a valid amount',
  payee: !payee && MISSING_PAYEE.get(category),
  notes: !notes.trim() && NOTES.get(category)?.missing,
})

interface ExpenseModalProps {
  /** Without one, a new one. */
  expense?: Expense
  showToast?: (message: string) => void
  onClose: () => void
}

export function ExpenseModal({ expense, showToast, onClose }: ExpenseModalProps) {
  const [isCompressing, setCompressing] = useState(false)
  const form = useForm({ initial: valuesOf(expense), check, save })
  const { category } = form.values
  // Undefined for a category outside the map, such as a salary; the notes field is then left out.
  const notes = NOTES.get(category)

  async function save(values: Values, changes: Partial<Values>) {
    const { category, payee } = values
    // Category and payee are sent together even if one alone changed: picking another supplier
    // sends { payee, category }.
    const isRefiled = 'category' in changes || 'payee' in changes
    try {
      if (expense) await updateExpense(expense, isRefiled ? { ...changes, category, payee } : changes)
      else await createExpense(values)
    } catch (error) {
      throw new Refusal(`Failed to save expense: ${errorMessage(error) || 'Please try again'}`)
    }
    // Reached after a successful write only, so the note of a failed save does not enter the
    // history.
    addExpenseNotesToHistory(values.notes)
    showToast?.(expense ? 'Expense updated successfully!' : 'Expense saved successfully!')
  }

  // Choosing the same category again keeps the payee. Another one clears it, since a supplier
  // cannot stand in for an employee. Notes carry over from Shop Expense to Others but are emptied
  // for a salary, where no field would show them, and for a supplier payment.
  function choose(next: string) {
    if (next !== category)
      form.set({ category: next, payee: null, ...(MISSING_PAYEE.has(next) && { notes: '' }) })
  }

  // The category field gets its onChange after the spread, so choose replaces the plain setter of
  // the form.
  return (
    <FormDialog
      title={expense ? 'Edit Expense' : 'Add Expense'}
      saveLabel={expense ? 'Update Expense' : 'Add Expense'}
      form={form}
      isWaiting={isCompressing}
      onClose={onClose}
    >
      <CategoryField {...form.field('category')} onChange={choose} />
      {category === SUPPLIER_PAYMENT && <SupplierField {...form.field('payee')} />}
      {category === SALARY && <EmployeeField {...form.field('payee')} />}
      <NumberField autoFocus label="Amount (Rs.) *" placeholder="0.00" {...form.field('amount')} />
      {notes && (
        <NotesField
          label={notes.missing ? 'Notes *' : 'Notes (Optional)'}
          placeholder={notes.placeholder}
          {...form.field('notes')}
        />
      )}
      <PhotoList
        label="Photos/Receipts (Optional)"
        kind="expense"
        addName="Upload"
        shrink={PAPER_PHOTO}
        camera={{ title: 'Take Expense Photo', ratio: 3 / 4, longestSide: PAPER_PHOTO.longestSide }}
        value={form.values.photos}
        onChange={photos => form.set({ photos })}
        onBusy={setCompressing}
      />
    </FormDialog>
  )
}
