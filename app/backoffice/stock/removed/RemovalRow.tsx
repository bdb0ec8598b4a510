/*
 * Shows one removal of stock as a row that unfolds into its facts and the buttons for its return
 * status. The parent decides which row is open, and `Details` exists only while it is, so its task
 * and any fault message start afresh at each opening. A chosen status is handed to
 * `updateStockRemoveReturnTracking` and not kept here, so the chips follow the `removal` that the
 * parent passes in. Costs are left out of both the row and the facts for users who may not see
 * them.
 */
import { formatQuantity, formatRupeesCompact, formatWholeRupees } from '../../../../common/money'
import { formatApiDateTime } from '../../../../common/time/dateDisplay'
import { getProductImageUrls } from '../../../data/products/productImageUrls'
import { entityRefId } from '../../../data/records/shopRows'
import { updateStockRemoveReturnTracking } from '../../../data/stock/editMovement'
import { STOCK_REMOVE_RETURN_NONE, STOCK_REMOVE_RETURN_RETURNED } from '../../../data/stock/removalCategories'
import { Button } from '../../../ui/controls/Button'
import { Chip } from '../../../ui/controls/Chip'
import { State } from '../../../ui/controls/State'
import { Message } from '../../../ui/form/Message'
import { useTask } from '../../../ui/form/useTask'
import { Picture } from '../../../ui/pictures/Picture'
import { useProductRights } from '../../catalogue/useProductRights'
import { RETURN_STATES, type Removal } from './removals'

interface RemovalRowProps {
  removal: Removal
  isOpen: boolean
  onToggle: () => void
}

export function RemovalRow({ removal, isOpen, onToggle }: RemovalRowProps) {
  const { movement, product, name, code, category, supplier, status, quantity, cost, by } = removal
  // A status that is not among `RETURN_STATES` finds nothing, and the row then carries no return
  // label.
  const state = RETURN_STATES.find(({ value }) => value === status)
  const { canViewCost } = useProductRights()
  // The product may be missing: name and code come from `removal` itself, while the picture and
  // the variant simply drop out. The amount at the end is quantity times unit cost, so 3 pieces at
  // 200 make 600.
  return (
    <div>
      <button type="button" className="ui-row" aria-expanded={isOpen} onClick={onToggle}>
        <Picture address={product && getProductImageUrls(product)[0]} className="size-11 rounded-small" />
        <span className="min-w-0 flex-1">
          <span className="ui-row__title">{[name, product?.variant_name].filter(Boolean).join(' · ')}</span>
          <span className="ui-row__note">
            {[`Code ${code}`, formatApiDateTime(movement.created_at), by].filter(Boolean).join(' · ')}
          </span>
          <span className="mt-1 flex flex-wrap gap-1.5 *:max-w-full *:truncate">
            <State>{category}</State>
            <State>{supplier}</State>
            {state && (
              <State tone={status === STOCK_REMOVE_RETURN_RETURNED ? 'good' : 'warn'}>{state.label}</State>
            )}
          </span>
        </span>
        <span className="ui-row__end">
          <span className="font-semibold">−{formatQuantity(quantity)}</span>
          {canViewCost && <span className="ui-row__note">{formatWholeRupees(quantity * cost)}</span>}
        </span>
      </button>
      {isOpen && <Details removal={removal} />}
    </div>
  )
}

function Details({
  removal: { movement, product, code, category, supplier, status, cost, notes },
}: {
  removal: Removal
}) {
  const { canViewCost } = useProductRights()
  // One task serves all the chips and "Clear". While it is busy they are all disabled, so a second
  // status cannot be sent before the first is done.
  const task = useTask()
  // `wanted` is one of the values of `RETURN_STATES`, or the none status from "Clear". A failure
  // shows up as `task.fault` in the message above the buttons.
  const mark = (wanted: string) =>
    task.run(
      () => updateStockRemoveReturnTracking(entityRefId(movement), wanted),
      'Could not update return status',
    )
  // The order written here is the order on screen. Empty values are dropped with their labels,
  // such as a missing barcode, or the cost, which is `false` without the right to see it.
  const facts = Object.entries({
    Code: code,
    Barcode: product?.barcode,
    Price: formatRupeesCompact(product?.selling_price),
    Cost: canViewCost && formatRupeesCompact(cost),
    'Remove category': category,
    'Current stock': formatQuantity(product?.stock),
    'Stock change': `${formatQuantity(movement.stock_before)} → ${formatQuantity(movement.stock_after)}`,
    Supplier: supplier,
    Bill: movement.bill_number,
    'Product category': product?.category_name,
    Warranty: product?.warranty,
    Details: product?.description,
  }).filter(([, value]) => value)
  // "Clear" appears only while there is a status to take back, and goes the same way as the chips.
  return (
    <div className="grid grid-cols-1 gap-3 px-4 pt-1 pb-4 [overflow-wrap:anywhere] sm:pl-18">
      <dl className="grid grid-cols-[repeat(auto-fill,minmax(140px,1fr))] gap-3 tabular-nums">
        {facts.map(([label, value]) => (
          <div key={label}>
            <dt className="text-xs text-muted">{label}</dt>
            <dd>{String(value)}</dd>
          </div>
        ))}
      </dl>
      {notes && <p>Note: {notes}</p>}
      <Message isFault>{task.fault}</Message>
      <fieldset aria-label="Return to supplier" className="flex flex-wrap items-center gap-2">
        <span className="mr-1 text-sm text-muted max-sm:w-full">Return to supplier</span>
        {RETURN_STATES.map(({ value, label }) => (
          <Chip key={value} on={status === value} disabled={task.isBusy} onClick={() => mark(value)}>
            {label}
          </Chip>
        ))}
        {status !== STOCK_REMOVE_RETURN_NONE && (
          <Button variant="ghost" disabled={task.isBusy} onClick={() => mark(STOCK_REMOVE_RETURN_NONE)}>
            Clear
          </Button>
        )}
      </fieldset>
    </div>
  )
}
