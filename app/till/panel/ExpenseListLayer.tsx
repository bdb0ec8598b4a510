/*
 * Shows the back-office expense list for the current register session. Editing an entry opens the
 * 'expense' layer with it; the list is not closed here.
 */
import { useStore } from 'zustand'
import { ExpensesListModal } from '../../backoffice/expenses/ExpensesListModal'
import { closeLayer, openLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'

export function ExpenseListLayer({ till }: { till: Till }) {
  const session = useStore(till, state => state.register.session)
  return (
    <ExpensesListModal
      register={session}
      onEdit={expense => openLayer(till, 'expense', { expense })}
      onClose={() => closeLayer(till, 'expenseList')}
    />
  )
}
