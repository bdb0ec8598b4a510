/*
 * Draws one stock movement as a list item: the signed quantity, the stock before and after, and a
 * run of details. The direction and the free issue are settled once at the top and then steer the
 * sign, the colour and the choice of details. A detail is either a text or an empty value that the
 * filter drops, so the order of the array is the order on screen. `freeIssueLines` does not ask
 * for the right to see costs, so its caller has to.
 */
import { importSourceOf } from '../../../../common/imports/sourceNote'
import { formatQuantity, formatRupeesCompact } from '../../../../common/money'
import { readNumber } from '../../../../common/text/numbers'
import { formatApiDateTime } from '../../../../common/time/dateDisplay'
import { plainNotes, saleReferenceOf } from '../../../data/stock/saleMovements'
import {
  isStockInMovement,
  isStockMovementFreeIssueStockIn,
  type StockMovement,
} from '../../../data/stock/stockMovement'
import { Button } from '../../../ui/controls/Button'
import { State } from '../../../ui/controls/State'
import { useProductRights } from '../../catalogue/useProductRights'

interface HistoryRowProps {
  row: StockMovement
  by: string | undefined
  isBusy: boolean
  onViewBill: (saleNumber: string) => void
}

export function HistoryRow({ row, by, isBusy, onViewBill }: HistoryRowProps) {
  const isIn = isStockInMovement(row)
  const isFree = isStockMovementFreeIssueStockIn(row)
  const { canViewCost } = useProductRights()
  // Without the right the cost is 0, and the `cost > 0` test below then hides the unit cost as
  // well.
  const cost = canViewCost ? (readNumber(row.cost) ?? 0) : 0
  const notes = plainNotes(row.notes)
  const saleNumber = saleReferenceOf(row)
  // A stock-in of 3 at a cost of 50 gives 50 as the unit cost and 150 for the line. A free issue
  // leaves this out, as `freeIssueLines` tells its cost.
  const details = [
    ...(isFree && canViewCost ? freeIssueLines(row) : []),
    isIn &&
      !isFree &&
      cost > 0 &&
      `Unit cost: ${formatRupeesCompact(cost)} (${formatRupeesCompact(cost * Number(row.quantity))} line)`,
    row.supplier_name && `Supplier: ${row.supplier_name}`,
    !isIn && row.stock_remove_category && `Remove category: ${row.stock_remove_category}`,
    row.source === 'sale_item' && 'Type: Sale',
    row.bill_number && `Bill: ${row.bill_number}`,
    notes && `Note: ${notes}`,
    importSourceOf(row.notes),
    by && `By: ${by}`,
  ].filter(line => typeof line === 'string' && line !== '')

  return (
    <li className="grid grid-cols-1 gap-0.5 py-2.5 text-sm text-muted tabular-nums">
      <p className="flex flex-wrap items-baseline gap-x-2.5">
        <b className={`text-md font-semibold ${isIn ? 'text-good' : 'text-bad'}`}>
          {isIn ? '+' : '-'}
          {formatQuantity(row.quantity)}
        </b>
        {row.stock_before != null && row.stock_after != null && (
          <span className="text-ink">
            {formatQuantity(row.stock_before)} → {formatQuantity(row.stock_after)}
          </span>
        )}
        {isFree && <State tone="info">Free issue</State>}
        <span className="ml-auto text-xs">{formatApiDateTime(row.created_at)}</span>
      </p>
      <div className="flex items-end gap-2">
        <p className="flex min-w-0 flex-1 flex-wrap gap-x-3 [overflow-wrap:anywhere]">
          {details.map(line => (
            <span key={String(line)}>{line}</span>
          ))}
        </p>
        {saleNumber && (
          <Button variant="quiet" size="sm" disabled={isBusy} onClick={() => onViewBill(saleNumber)}>
            View Bill
          </Button>
        )}
      </div>
    </li>
  )
}

/** The server keeps only that it cost nothing; the device that booked it knows the split and the reference cost. */
function freeIssueLines(row: StockMovement): string[] {
  const unit = readNumber(row.free_issue_unit_cost) ?? 0
  const splitFree = readNumber(row.free_issue_free_qty) ?? 0
  // A paid part counts only beside a known free part. With 10 paid, 2 free and a unit cost of 50,
  // the lines tell 10 × 50 = 500 and then 2 free.
  const paid = splitFree > 0 ? (readNumber(row.free_issue_paid_qty) ?? 0) : 0
  // Without a split, `splitFree` is 0 and the whole quantity of the row stands as free.
  const free = `Free stock: ${formatQuantity(splitFree || row.quantity)} @ ${formatRupeesCompact(0)}`
  if (paid > 0) {
    return [
      `Paid stock: ${formatQuantity(paid)} × ${formatRupeesCompact(unit)} = ${formatRupeesCompact(paid * unit)}`,
      free,
    ]
  }
  // Nothing was paid here, so a known unit cost is named as a reference only and not multiplied.
  return unit > 0 ? [`Supplier free only — reference unit cost ${formatRupeesCompact(unit)}`, free] : [free]
}
