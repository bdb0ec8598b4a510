/*
 * Shows the totals of the removed records as a set of figures, together with a button for what
 * still needs a return. `totalsOf` does the sums over the records passed in, so the figures cover
 * just those. The cost joins them only for users who have the right to see it.
 */
import { formatQuantity, formatWholeRupees } from '../../../../common/money'
import { Figures } from '../../../ui/page/Figures'
import { useProductRights } from '../../catalogue/useProductRights'
import { type Removal, totalsOf } from './removals'

interface RemovedSummaryProps {
  /** Undefined while they are read. */
  removals: readonly Removal[] | undefined
  /** By what they are narrowed down. */
  filterName: string
  onNeedReturn: () => void
}

export function RemovedSummary({ removals, filterName, onNeedReturn }: RemovedSummaryProps) {
  const { canViewCost } = useProductRights()
  // An undefined list is summed as an empty one. Below, `removals && value` then passes undefined
  // on to the figures instead of these zeros.
  const totals = totalsOf(removals ?? [])
  // The keys are the labels on screen, in this order. 'Removed cost' is compared again below to
  // mark the main figure, so both spellings have to change together.
  const figures = {
    Records: formatQuantity(totals.records),
    'Qty Out': formatQuantity(totals.quantity),
    Suppliers: formatQuantity(totals.suppliers),
    Items: formatQuantity(totals.items),
    ...(canViewCost && { 'Removed cost': formatWholeRupees(totals.value) }),
  }
  return (
    <Figures
      label="Removed records"
      title={filterName ? `Removed records · ${filterName}` : 'Removed records'}
      figures={Object.entries(figures).map(([label, value]) => ({
        label,
        value: removals && value,
        isMain: label === 'Removed cost',
      }))}
    >
      <button
        type="button"
        className="rounded-control bg-raised px-4 py-2 text-left tabular-nums"
        onClick={onNeedReturn}
      >
        <span className="block font-semibold">Need return {formatQuantity(totals.needReturn)}</span>{' '}
        <span className="block text-sm text-muted">Returned {formatQuantity(totals.returned)}</span>
      </button>
    </Figures>
  )
}
