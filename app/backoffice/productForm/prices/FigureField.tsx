/*
 * Binds a numeric input to a figure in the form store. What is typed passes through priceChange,
 * so figures that depend on it change in the same update.
 */
import type { TextFieldProps } from '../../../ui/form/TextField'
import { type FigureRules, TypedFigureField } from '../../../ui/form/TypedFigureField'
import { useProductForm, useProductFormStore } from '../state/store'
import { type PriceValues, priceChange } from './priceRules'

/**
 * The three left out are modes, not figures that can be typed.
 */
type FigureName = Exclude<keyof PriceValues, 'profitMode' | 'foreignMode' | 'packetMode'>

export interface FigureFieldProps extends Omit<TextFieldProps, 'name' | 'value' | 'onChange'> {
  name: FigureName
  onTyped?: () => void
}

/** All others are money. */
const KINDS: Partial<Record<FigureName, FigureRules['kind']>> = {
  quantity: 'quantity',
  qtyInBill: 'quantity',
  qtyPerPacket: 'quantity',
  foreignCost: 'rate',
  currencyRate: 'rate',
}

/** A figure of the form, from which others follow. */
export function FigureField({ name, onTyped, ...input }: FigureFieldProps) {
  const form = useProductFormStore()
  const value = useProductForm(name)[name]

  // Caller props are spread after the defaults and may replace them, as MoneyField does with
  // inputMode. Value and onChange follow the spread and stay bound to the store.
  return (
    <TypedFigureField
      kind={KINDS[name]}
      negative
      inputMode="decimal"
      data-entry={name === 'displayProfitPercent' ? 'displayProfit' : name}
      inputClass="*:text-ellipsis *:read-only:text-muted"
      {...input}
      value={value}
      onChange={typed => {
        // The store is updated before onTyped runs, so the callback already finds the new figure
        // there.
        form.setState(priceChange(name, typed))
        onTyped?.()
      }}
    />
  )
}
