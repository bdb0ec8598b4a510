/*
 * Lets the user correct the cost of one stock movement in a small dialog. The form starts from the
 * movement's cost, checks the new one, and hands it to updateStockMovementCost with the product's
 * id, since the product's average depends on it.
 */
import { formatRupeesCompact } from '../../../../common/money'
import { entityRefId } from '../../../data/records/shopRows'
import { updateStockMovementCost } from '../../../data/stock/editMovement'
import { showToast } from '../../../foundation/events'
import { FormDialog } from '../../../ui/form/FormDialog'
import { NumberField } from '../../../ui/form/NumberField'
import { useForm } from '../../../ui/form/useForm'
import type { Correction } from './correction'

export function EditCostDialog({ movement, productId, onClose }: Correction) {
  // A movement without a cost starts at 0, not at an empty field.
  const form = useForm({
    initial: { cost: (movement.cost ?? 0) as number | null },
    // An emptied field is null and counts as -1, so it is refused like -5. Zero passes. A result
    // of false means no error.
    check: ({ cost }) => ({ cost: (cost ?? -1) < 0 && 'Invalid cost value' }),
    async save({ cost }) {
      await updateStockMovementCost(entityRefId(movement), cost, productId)
      showToast('Stock cost updated and average cost recalculated', { type: 'success', duration: 2000 })
    },
    failure: 'Failed to update stock cost',
  })
  return (
    <FormDialog title="Edit Stock Cost" size="sm" form={form} onClose={onClose}>
      <NumberField
        label="Stock Cost (Rs.)"
        placeholder="Enter cost"
        // Refused with a sentence: -5 must not become 5.
        negative
        inputMode="decimal"
        help={`Current: ${formatRupeesCompact(movement.cost)}`}
        {...form.field('cost')}
      />
      <p className="text-sm text-muted">
        Average cost will be recalculated automatically based on all stock-in movements.
      </p>
    </FormDialog>
  )
}
