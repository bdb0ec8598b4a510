/*
 * Draws the input form of the stock dialog from the values in useAdjustment and hands each change
 * back through its functions, so no typed value is kept here. The action decides what is shown: a
 * removal asks for a category, a free issue gets a hint, and only goods that come in offer the
 * sticker toggle. Cost and notes appear once their toggles are on, and flipping either toggle
 * clears what its field held.
 */
import { readCents, toRupees } from '../../../../common/money'
import type { Product } from '../../../data/products/product'
import { keyOf } from '../../../data/records/links'
import { isDamageCategory } from '../../../data/stock/removalCategories'
import { IconButton } from '../../../ui/controls/IconButton'
import { minus, plus } from '../../../ui/controls/icons'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import { TextArea } from '../../../ui/form/TextArea'
import { TextField } from '../../../ui/form/TextField'
import { useTypeOver } from '../../../ui/form/useTypeOver'
import { useProductRights } from '../../catalogue/useProductRights'
import { SupplierBillSummaryBar } from '../../productForm/SupplierBillSummaryBar'
import { stepQuantity } from './quantity'
import { RemoveCategoryField } from './RemoveCategoryField'
import { SourceFields } from './SourceFields'
import type { Adjustment } from './useAdjustment'

interface FieldsProps {
  adjustment: Adjustment
  product: Product
  /** One lies beside the dialog: the device's own keyboard would only cover it. */
  hasKeypad: boolean
}

export function AdjustmentFields({ adjustment, product, hasKeypad }: FieldsProps) {
  // set merges a partial change into the values and also remembers the ticks, so a toggle flipped
  // here is still flipped for the next product.
  const { values, set } = adjustment
  // The bill that was resolved from the wanted one, undefined when none is chosen. The summary bar
  // is keyed by it and starts afresh for another bill.
  const { bill } = adjustment.source
  // Called up here although only the cost field uses it: that field comes and goes, and a hook has
  // to run on every render.
  const typeOver = useTypeOver()
  const isFree = values.action === 'add_free'
  // Without the right he may still enter what the delivery cost. An empty field books at the average.
  const average = useProductRights().canViewCost ? String(toRupees(readCents(product.average_cost))) : ''
  // A cost of null means nobody has typed one. The average is then only displayed and not written
  // into the values, so the booking can take the stored average with all its decimals. A field
  // that was emptied holds '' and stays empty, because ?? replaces null but not an empty string.
  return (
    <>
      {values.action === 'remove' && <RemovalFields adjustment={adjustment} />}
      <SourceFields adjustment={adjustment} />
      {bill && (
        <div className="grid min-h-12 grid-cols-1">
          <SupplierBillSummaryBar key={keyOf(bill)} bill={bill} />
        </div>
      )}
      <QuantityField adjustment={adjustment} hasKeypad={hasKeypad} />
      {isFree && <FreeIssueHint />}
      <div className="flex flex-wrap gap-x-5">
        <ToggleRow
          label="Edit Unit Cost"
          checked={values.editsCost}
          onChange={editsCost => set({ editsCost, cost: null })}
        />
        <ToggleRow
          label="Add Notes"
          checked={values.hasNotes}
          onChange={hasNotes => set({ hasNotes, notes: '' })}
        />
        {(isFree || values.action === 'add') && (
          <ToggleRow
            label="Skip Barcode Sticker"
            checked={values.skipsSticker}
            onChange={skipsSticker => set({ skipsSticker })}
          />
        )}
      </div>
      {values.editsCost && (
        // Like the quantity it takes letters too: what is left of a scanned code without them would be booked.
        <TextField
          {...typeOver}
          label={isFree ? 'Reference unit cost (Rs.)' : 'Unit Cost (Rs.)'}
          placeholder={isFree ? 'Optional — defaults to average cost' : 'Enter unit cost'}
          inputClass="ui-input--number"
          inputMode="decimal"
          value={values.cost ?? average}
          onChange={cost => set({ cost })}
        />
      )}
      {values.hasNotes && (
        <TextArea
          label="Notes"
          rows={2}
          placeholder="Reason for adjustment"
          value={values.notes}
          onChange={notes => set({ notes })}
        />
      )}
    </>
  )
}

/**
 * Choosing a category also sets the return tick anew: on for damage, off for the rest. Otherwise a
 * tick made for damaged goods would stay set after its toggle has disappeared.
 */
function RemovalFields({ adjustment: { values, set } }: { adjustment: Adjustment }) {
  return (
    <div className="grid gap-1">
      <RemoveCategoryField
        value={values.category}
        onChange={category => set({ category, needsReturn: isDamageCategory(category) })}
      />
      {isDamageCategory(values.category) && (
        <ToggleRow
          label="Need return to supplier"
          checked={values.needsReturn}
          onChange={needsReturn => set({ needsReturn })}
        />
      )}
    </div>
  )
}

function QuantityField({
  adjustment: { values, set, changeQuantity },
  hasKeypad,
}: Omit<FieldsProps, 'product'>) {
  // Passes a function instead of a finished quantity, so that two quick presses both count from
  // the latest value. One less than 1.5 gives 1, and one less than 0.5 leaves 0.5.
  const step = (by: 1 | -1) => (
    <IconButton
      name={by > 0 ? 'One more' : 'One less'}
      icon={by > 0 ? plus : minus}
      variant="quiet"
      size="xl"
      // The caret stays in the field, where Enter saves.
      onMouseDown={event => event.preventDefault()}
      onClick={() => changeQuantity(quantity => stepQuantity(quantity, by))}
    />
  )
  // The name "quantity" is how the dialog finds this field to select its text after a refusal, so
  // the two must change together. Typing keeps the raw text, and it is read as a number only
  // later, which lets half-typed input such as "1." stand.
  return (
    <div className="flex items-end gap-2">
      <TextField
        {...useTypeOver()}
        label={values.action === 'add_free' ? 'Free quantity *' : 'Quantity *'}
        name="quantity"
        required
        autoFocus
        className="min-w-0 flex-1"
        inputClass="ui-input--number stock-quantity"
        inputMode={hasKeypad ? 'none' : 'decimal'}
        value={values.quantity.text}
        onChange={text => set({ quantity: { text, isTyped: true } })}
      />
      {step(-1)}
      {step(1)}
    </div>
  )
}

/**
 * In the example the value of 400 is spread over six units instead of four, so the average falls
 * from 100 to about 66.67.
 */
function FreeIssueHint() {
  return (
    <p className="text-xs text-muted [&_b]:font-semibold [&_b]:text-ink">
      Supplier <b>free issue</b>: movement cost stays <b>0</b>; stock increases but <b>no extra value</b> is
      added (e.g. 4 @ 100 → value 400; +2 free → 6 units, average 400÷6). Reference unit cost is for notes /
      FIFO display only. Use <b>+ Add</b> for paid purchases.
    </p>
  )
}
