import { classes } from '../../ui/classes'
import { Button } from '../../ui/controls/Button'

interface SupplierBillSummaryBarProps {
  addedItems: number
  /** What the bill says less what was booked on it. */
  balanceAmount: number
  onMoreDetails?: () => void
}

/** How far a supplier's bill has been entered. */
export function SupplierBillSummaryBar({
  addedItems,
  balanceAmount,
  onMoreDetails,
}: SupplierBillSummaryBarProps) {
  const tone = balanceAmount < 0 ? 'text-bad' : balanceAmount === 0 && 'text-good'
  return (
    <section
      aria-label="Supplier bill summary"
      className="flex items-center gap-3 rounded-control bg-raised py-1 pr-1 pl-3"
    >
      <dl className="flex min-w-0 flex-1 flex-wrap gap-x-8 tabular-nums">
        <div className="flex items-baseline gap-2">
          <dt className="text-sm text-muted">Added Items</dt>
          <dd className="font-semibold">{addedItems}</dd>
        </div>
        <div className="flex flex-wrap items-baseline gap-x-2">
          <dt className="text-sm text-muted">Balance Amount</dt>
          <dd className={classes('font-semibold', tone)}>Rs {balanceAmount.toFixed(2)}</dd>
        </div>
      </dl>
      {onMoreDetails && (
        <Button variant="ghost" size="sm" onClick={onMoreDetails}>
          More Details
        </Button>
      )}
    </section>
  )
}
