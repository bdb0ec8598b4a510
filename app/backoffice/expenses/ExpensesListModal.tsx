/*
 * Shows the expenses of one register in a dialog, in the row layout meant for the till. Editing is
 * left to the caller, who gets the chosen expense through onEdit.
 */
import type { SaleRegisterSession } from '../../../common/sale/records'
import { EXPENSE_KINDS, type Expense, listRegisterExpenses } from '../../data/expenses/expenses'
import { keyOf } from '../../data/records/links'
import { useLive } from '../../storage/live/useLive'
import { wallet } from '../../ui/controls/icons'
import { Dialog } from '../../ui/layers/Dialog'
import { List } from '../../ui/lists/List'
import { ExpenseRow } from './list/ExpenseRow'

interface ExpensesListModalProps {
  register: SaleRegisterSession | null
  onEdit: (expense: Expense) => void
  onClose: () => void
}

/** All that was paid out of one register. */
export function ExpensesListModal({ register, onEdit, onClose }: ExpensesListModalProps) {
  // Without a register the list is empty and nothing is looked up.
  const read = async () => (register ? listRegisterExpenses(register) : [])
  // read is a new function on each render and cannot tell one register from another, so the
  // register number goes along with it.
  const { data = [], forms } = useLive(EXPENSE_KINDS, read, register?.register_number)
  return (
    <Dialog focusesClose title="Expenses" size="lg" onClose={onClose}>
      <List
        {...forms}
        items={data}
        getKey={keyOf}
        loadingText="Loading expenses..."
        empty={{ icon: wallet, title: 'No expenses found' }}
        renderItem={expense => <ExpenseRow isAtTill expense={expense} onEdit={() => onEdit(expense)} />}
      />
    </Dialog>
  )
}
