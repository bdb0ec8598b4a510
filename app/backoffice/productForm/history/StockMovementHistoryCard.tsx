/*
 * Lists the stock-ins of the product held by the form, with its average cost and current stock
 * above them. The outer component reads the product from the form store and shows nothing without
 * one. The inner one loads the movements through useLive and shows a growing slice of them. A tap
 * on a cost, supplier or bill puts a dialog and its movement into one state, and the dialog's
 * onClose sets that state back to null.
 */
import { type ComponentType, useState } from 'react'
import { formatQuantity, formatRupeesCompact } from '../../../../common/money'
import { formatApiDateTime } from '../../../../common/time/dateDisplay'
import { type Product, productIds } from '../../../data/products/product'
import { keyOf } from '../../../data/records/links'
import { getProductStockIns } from '../../../data/stock/stockIns'
import { isStockMovementFreeIssueStockIn } from '../../../data/stock/stockMovement'
import { useLive } from '../../../storage/live/useLive'
import { Button } from '../../../ui/controls/Button'
import { type Column, Table } from '../../../ui/lists/Table'
import { Figures } from '../../../ui/page/Figures'
import { formatFixed2 } from '../prices/formulas'
import { useProductForm } from '../state/store'
import type { Correction, StockIn } from './correction'
import { EditCostDialog } from './EditCostDialog'
import { EditSupplierBillDialog } from './EditSupplierBillDialog'

/**
 * The label of the load button spells out this 3 as well, so the two must change together.
 */
const ROWS_AT_A_TIME = 3

/** The stock-ins of the product that is being edited. Here a cost, a supplier or a bill is put right afterwards. */
export function StockMovementHistoryCard() {
  const { product } = useProductForm('product')
  return product && <History product={product} />
}

function History({ product }: { product: Product }) {
  // The first id serves both the query and the dialogs. The whole product goes to keyOf, so that
  // the live data is tied to this product.
  const productId = productIds(product)[0] ?? ''
  // The default stands in while data is undefined, so the length checks and the slice below work
  // on an empty list.
  const { data: stockIns = [], forms } = useLive(
    ['stock_movements', 'suppliers', 'supplier_bills'],
    () => getProductStockIns(productId),
    keyOf(product),
  )
  const [limit, setLimit] = useState(ROWS_AT_A_TIME)
  // The dialog component travels inside an object on purpose. Handed to the setter by itself, a
  // function component would be taken for an updater and called instead of stored.
  const [open, setOpen] = useState<{ Dialog: ComponentType<Correction>; movement: StockIn } | null>(null)

  // Plain text needs both the stored flag and the check to hold. A row that passes the check
  // without the flag keeps its link, although describeCost, which asks the check alone, words it
  // as a free issue.
  const costCell = (movement: StockIn) =>
    // A cost mistyped as 0 reads as a free issue too, and can be put right again.
    movement.is_free_issue && isStockMovementFreeIssueStockIn(movement) ? (
      describeCost(movement)
    ) : (
      <Link hint="Tap to edit cost" onClick={() => setOpen({ Dialog: EditCostDialog, movement })}>
        {describeCost(movement)}
      </Link>
    )
  // Takes the field first and returns the renderer for a column, so Supplier and Bill share one
  // dialog. A missing or empty value becomes a dash, which leaves something to tap.
  const sourceCell = (field: 'supplier_name' | 'bill_number') => (movement: StockIn) => (
    <Link
      hint="Tap to edit supplier & bill"
      onClick={() => setOpen({ Dialog: EditSupplierBillDialog, movement })}
    >
      {movement[field] || '-'}
    </Link>
  )
  // The rows are stock-ins, hence the fixed IN for the type.
  const columns: Column<StockIn>[] = [
    { title: 'Date', cell: row => (row.created_at ? formatApiDateTime(row.created_at) : '-') },
    { title: 'Type', cell: () => 'IN', className: 'whitespace-nowrap text-good', wide: true },
    { title: 'Category', cell: () => '—', className: 'text-muted', wide: true },
    { title: 'Qty', cell: row => formatFixed2(row.quantity), number: true },
    { title: 'Cost', cell: costCell, number: true },
    { title: 'Supplier', cell: sourceCell('supplier_name'), className: '*:max-w-28 @2xl:*:max-w-64' },
    { title: 'Bill', cell: sourceCell('bill_number') },
  ]

  return (
    <>
      <Figures
        label="Cost and stock"
        figures={[
          { label: 'Average Cost', value: formatRupeesCompact(product.average_cost) },
          { label: 'Current Stock', value: formatQuantity(product.stock) },
        ]}
      />
      <section aria-label="Stock history" className="ui-card grid grid-cols-1 overflow-hidden p-0">
        {stockIns.length > 0 && (
          <p className="px-5 pt-4 text-sm text-muted">
            Tap <b>cost</b>, <b>supplier</b>, or <b>bill</b> on a stock-in row to edit.
          </p>
        )}
        <div className="isolate overflow-x-auto">
          <Table
            {...forms}
            label="Stock-ins"
            columns={columns}
            rows={stockIns.slice(0, limit)}
            getKey={keyOf}
            empty={{ title: 'No stock movement history available for this product.' }}
          />
        </div>
        {stockIns.length > limit && (
          <Button
            variant="quiet"
            className="m-3 justify-self-center"
            onClick={() => setLimit(limit + ROWS_AT_A_TIME)}
          >
            Load More (Next 3)
          </Button>
        )}
      </section>
      {open && <open.Dialog movement={open.movement} productId={productId} onClose={() => setOpen(null)} />}
    </>
  )
}

/**
 * A reference cost is named when it is above zero. With 12.5 the text carries that figure; null
 * turns into 0 and undefined into NaN, and since neither is greater than 0, both end as the bare
 * "Free issue".
 */
function describeCost(movement: StockIn): string {
  if (!isStockMovementFreeIssueStockIn(movement)) return formatRupeesCompact(movement.cost)
  const worth = Number(movement.free_issue_unit_cost)
  return worth > 0 ? `Free issue (ref ${formatRupeesCompact(worth)})` : 'Free issue'
}

/**
 * The type keeps a press from submitting a surrounding form. The negative margin offsets part of
 * the control height, so the target can be tall without stretching the row as much.
 */
function Link({ hint, onClick, children }: { hint: string; onClick: () => void; children: string }) {
  return (
    <button
      type="button"
      title={hint}
      className="-my-2.5 min-h-control min-w-6 truncate rounded-small text-left underline decoration-muted underline-offset-4"
      onClick={onClick}
    >
      {children}
    </button>
  )
}
