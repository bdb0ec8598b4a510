/*
 * A dialog that adds an expense, or changes the one it was opened with. The form starts from that
 * expense or from defaults, check gives the message for each field, and save writes the record
 * before it shows a toast.
 */
import { createExpense, updateExpense } from '../../data/expenses/expenses'
import { ChipGroup } from '../../ui/controls/Chip'
import { FormDialog } from '../../ui/form/FormDialog'
import { NumberField } from '../../ui/form/NumberField'
import { TextField } from '../../ui/form/TextField'
import { useForm } from '../../ui/form/useForm'
import { showTillToast } from '../screen/feedback'
import type { LayerData } from '../screen/layerNames'
import { closeLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'

/** Those that name no supplier and no employee. */
const CATEGORIES = ['Shop Expense', 'Others']

export function ExpenseModal({ till, data: { expense } }: { till: Till; data: LayerData['expense'] }) {
  const form = useForm({
    initial: {
      category: expense?.category ?? 'Shop Expense',
      amount: expense?.amount ?? null,
      notes: expense?.notes ?? '',
    },
    // An amount of null and one of 0 are both turned down. Notes of nothing but spaces count as
    // missing, but only the two categories above demand any.
    check: ({ category, amount, notes }) => ({
      amount: !amount && 'Please enter a valid amount',
      notes: CATEGORIES.includes(category) && !notes.trim() && `Notes are required for ${category}`,
    }),
    async save(values) {
      const input = { ...values, amount: values.amount ?? 0 }
      // A write that fails rejects save here, so the toast of success is never shown for it.
      await (expense ? updateExpense(expense, input) : createExpense(input))
      showTillToast(expense ? 'Expense updated successfully!' : 'Expense saved successfully!')
    },
  })
  // An expense of another category gets no chips, so its category cannot be switched here and is
  // saved as it was.
  const { category } = form.values
  return (
    <FormDialog
      size="sm"
      title={expense ? 'Edit Expense' : 'Add Expense'}
      saveLabel={expense ? 'Update Expense' : 'Add Expense'}
      form={form}
      onClose={() => closeLayer(till, 'expense')}
    >
      {CATEGORIES.includes(category) && (
        <ChipGroup
          label="Category"
          options={CATEGORIES.map(value => ({ value, label: value }))}
          value={category}
          onChange={next => form.set({ category: next })}
        />
      )}
      <NumberField autoFocus label="Amount (Rs.) *" placeholder="0.00" {...form.field('amount')} />
      <TextField label="Notes *" placeholder="Enter notes for this expense..." {...form.field('notes')} />
    </FormDialog>
  )
}
