/*
 * Ties the back-office expense dialog to the till: its messages become till toasts, and closing it
 * closes the 'expense' layer.
 */
import { ExpenseModal } from '../../backoffice/expenses/ExpenseModal'
import { showTillToast } from '../screen/feedback'
import type { LayerData } from '../screen/layerNames'
import { closeLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'

export function ExpenseLayer({ till, data: { expense } }: { till: Till; data: LayerData['expense'] }) {
  return (
    <ExpenseModal expense={expense} showToast={showTillToast} onClose={() => closeLayer(till, 'expense')} />
  )
}
