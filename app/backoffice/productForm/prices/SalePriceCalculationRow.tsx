/*
 * Draws the sale price part of the product form: the bare field, or a calculation row that adds
 * the profit, its unit and the margins. Figures are read from the form store. Changes made here go
 * back as updater functions from priceRules, which work out the dependent figures within the same
 * state update. In both layouts the keypad hangs below and shows only while the store names the
 * sale price as its field.
 */
import { formatRupeesCompact } from '../../../../common/money'
import { Choice } from '../../../ui/controls/Choice'
import { useProductForm, useProductFormStore } from '../state/store'
import { CalculationRow } from './CalculationRow'
import { FigureField } from './FigureField'
import { formatFixed2, markupPercent, parseLooseNumber, profitFromCostAndSale } from './formulas'
import { MoneyField } from './MoneyField'
import { MoneyPad } from './pad/MoneyPad'
import { lastPriceChoice, priceChange, saleChoice } from './priceRules'
import { useNumericSuggestions } from './suggestions/useNumericSuggestions'

const MODES = [
  { value: 'percent', label: '%' },
  { value: 'amount', label: 'Rs' },
] as const

export function SalePriceCalculationRow() {
  const form = useProductFormStore()
  const { fieldSettings, profitMode, lastPrice } = useProductForm('fieldSettings', 'profitMode', 'lastPrice')
  const prices = useNumericSuggestions('sellingPrice')
  const profitLabel = profitMode === 'percent' ? 'Profit %' : 'Profit Rs'

  const salePrice = (
    <MoneyField
      name="sellingPrice"
      label="Sale Price"
      placeholder={prices.length > 0 ? 'Sale Price (tap for suggestions)' : 'Sale Price'}
      offer={{
        label: 'Sales price suggestions',
        all: prices,
        // An offer below the cost is raised to it: with a cost of 80, an offer of 70 enters 80.00.
        take: price => form.setState(saleChoice(price)),
      }}
    />
  )
  // The wrapper is positioned because the keypad is absolute and hangs at the lower edge of its
  // nearest positioned ancestor.
  if (!fieldSettings.priceCalc)
    return (
      <div className="relative">
        {salePrice}
        <MoneyPad serves={['sellingPrice']} />
      </div>
    )

  return (
    <CalculationRow
      title="SALE PRICE CALCULATION"
      last={
        !!lastPrice && {
          label: 'Last Price',
          hint: `Use last saved price: ${formatRupeesCompact(lastPrice)}`,
          // Taking it does not mark the price as set by hand: with cost 80 and last price 90, a
          // profit of 50 % typed afterwards gives 160.00.
          take: () => form.setState(lastPriceChoice(lastPrice)),
        }
      }
    >
      <div className="grid grid-cols-[2fr_auto_3fr] items-end gap-2">
        <FigureField name="profit" label={profitLabel} placeholder={profitLabel} />
        <Choice
          label="Kind of profit"
          hideLabel
          options={MODES}
          value={profitMode}
          onChange={mode => form.setState(priceChange('profitMode', mode))}
        />
        {salePrice}
      </div>
      <Margins />
      <MoneyPad serves={['sellingPrice']} />
    </CalculationRow>
  )
}

/** Its line is always there, so that nothing moves while a price is typed. */
function Margins() {
  const { costPrice, sellingPrice } = useProductForm('costPrice', 'sellingPrice')
  // Text that is no number counts as 0, so the condition below also keeps both percentages from
  // dividing by zero.
  const [cost, sale] = [parseLooseNumber(costPrice), parseLooseNumber(sellingPrice)]
  // With cost 80 and sale 100 the margin is 20.00% and the markup 25.00%: the first divides by the
  // sale price, the second by the cost.
  const figure = (label: string, percent: number) => (
    <span>
      {label} <b className={sale < cost ? 'text-bad' : 'text-ink'}>{formatFixed2(percent)}%</b>
    </span>
  )
  return (
    <p className="flex min-h-lh flex-wrap gap-x-4 text-xs text-muted tabular-nums">
      {cost > 0 && sale > 0 && (
        <>
          {figure('Margin %:', profitFromCostAndSale(cost, sale, 'percent'))}
          {figure('Markup %:', markupPercent(cost, sale))}
        </>
      )}
    </p>
  )
}
