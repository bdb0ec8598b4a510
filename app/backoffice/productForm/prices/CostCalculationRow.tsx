/*
 * Lays out total cost, quantity and average cost as one sum, with a keypad and a warning for
 * suspicious costs. Figures go into the form store through priceChange, which also works out those
 * that depend on them. The modes of the form decide which fields are open: foreign currency closes
 * both costs, and packets close the quantity. In an existing product the average cost opens after
 * a long press, while total and quantity stay closed.
 */
import { formatRupeesCompact } from '../../../../common/money'
import { readTypedFigure } from '../../../../common/text/typedAmount'
import { useLongPress } from '../../../ui/controls/useLongPress'
import { focusEntry } from '../state/enterOrder'
import { useProductForm, useProductFormStore } from '../state/store'
import { CalculationRow } from './CalculationRow'
import { formatFixed2 } from './formulas'
import { MoneyField } from './MoneyField'
import { MoneyPad } from './pad/MoneyPad'
import { openMoneyPad } from './pad/padControl'
import { priceChange } from './priceRules'
import { useNumericSuggestions } from './suggestions/useNumericSuggestions'

/**
 * A shorter press leaves the average cost locked.
 */
const UNLOCK_MS = 550

/** Total Cost ÷ Stock Qty = Average Cost. While editing, stock and its cost change through stock-ins only. */
export function CostCalculationRow() {
  const form = useProductFormStore()
  const { fieldSettings, isEdit, foreignMode, packetMode, averageCostUnlocked, lastCost, lastQty } =
    useProductForm(
      'fieldSettings',
      'isEdit',
      'foreignMode',
      'packetMode',
      'averageCostUnlocked',
      'lastCost',
      'lastQty',
    )
  const quantities = useNumericSuggestions('quantity', lastQty)
  const costs = useNumericSuggestions('costPrice')
  // Foreign mode is left out because the field is disabled there, and a hold must not open a cost
  // that comes from other fields.
  const waitsForHold = isEdit && !averageCostUnlocked && !foreignMode
  // The hook runs on each render, as hooks must; its handlers reach the field only while it waits
  // for a hold.
  const hold = useLongPress({ holdMs: UNLOCK_MS, onHold: unlock })
  const takeCost = (cost: number) => form.setState(priceChange('costPrice', formatFixed2(cost)))

  // The state comes first, so that the field may open. Focus can still meet the locked render, in
  // which MoneyField does not call up the keypad, so it is opened here explicitly.
  function unlock() {
    form.setState({ averageCostUnlocked: true, costPriceManuallySet: true })
    focusEntry(form, 'costPrice')
    openMoneyPad(form, 'costPrice')
  }

  function averageHint() {
    if (foreignMode) return 'Average cost is set from foreign currency fields'
    return waitsForHold ? 'Long-press to edit average cost' : 'Enter average cost per unit'
  }

  // Built once because it stands either inside the sum or alone, when the cost row is switched
  // off.
  const quantity = (
    <MoneyField
      name="quantity"
      label="Stock Qty"
      aria-label="Stock quantity"
      placeholder="Stock Qty"
      readOnly={packetMode || isEdit}
      offer={{
        label: 'Stock quantity suggestions',
        all: quantities,
        // A quantity is written as it is, so 10 stays "10", whereas a cost taken from a list gets
        // two decimals.
        take: quantity => form.setState(priceChange('quantity', String(quantity))),
      }}
    />
  )
  // A new product needs its quantity even without the cost row, so the field stays with a keypad
  // of its own. An existing product shows nothing here.
  if (!fieldSettings.costCalc)
    return (
      !isEdit && (
        <div className="relative">
          {quantity}
          <MoneyPad serves={['quantity']} />
        </div>
      )
    )

  return (
    <CalculationRow
      title="COST CALCULATION"
      note={waitsForHold && <span>{averageHint()}</span>}
      last={
        !!lastCost &&
        !isEdit &&
        !foreignMode && {
          label: 'Last Cost',
          hint: `Use last saved cost: ${formatRupeesCompact(lastCost)}`,
          take: () => takeCost(lastCost),
        }
      }
    >
      <div className="grid grid-cols-[6fr_auto_5fr_auto_6fr] items-end gap-2 @max-md:gap-1 @max-md:**:placeholder:opacity-0">
        <MoneyField
          name="totalCost"
          label="Total Cost"
          placeholder="Total Cost"
          title={isEdit ? 'Total Cost cannot be edited when editing existing products' : 'Enter total cost'}
          readOnly={foreignMode}
          disabled={isEdit}
        />
        <Sign of="÷" />
        {quantity}
        <Sign of="=" />
        <MoneyField
          {...(waitsForHold && hold)}
          name="costPrice"
          label="Average Cost"
          placeholder={costs.length > 0 ? 'Average Cost (tap for suggestions)' : 'Average Cost'}
          title={averageHint()}
          readOnly={waitsForHold}
          disabled={foreignMode}
          offer={{ label: 'Average cost suggestions', all: costs, take: takeCost }}
        />
      </div>
      <CostQuestion />
      <MoneyPad serves={['totalCost', 'quantity', 'costPrice']} />
    </CalculationRow>
  )
}

/** 15,000 pieces for Rs. 10 are mostly 10 pieces for Rs. 15,000. */
function CostQuestion() {
  const { isEdit, costPrice, totalCost } = useProductForm('isEdit', 'costPrice', 'totalCost')
  const cost = readTypedFigure(costPrice)
  // The total matters when rounding hides the cost: 10 for 15,000 pieces is about 0.0007 each,
  // which reads as 0 with two decimals. A cost of 0 without a total above zero raises no question.
  if (isEdit || cost === null || cost >= 1 || !(cost > 0 || (readTypedFigure(totalCost) ?? 0) > 0))
    return null
  return (
    <p role="status" className="text-sm text-warn">
      One piece costs less than Rs. 1. Are the total cost and the quantity in the right fields?
    </p>
  )
}

function Sign({ of }: { of: string }) {
  return <span className="grid h-field place-items-center text-muted">{of}</span>
}
