/*
 * Binds one of six number-like texts of the product form to a text field. The text comes from the
 * form store, and a change goes back through priceChange, whose result becomes the new state.
 */
import { TextField } from '../../../ui/form/TextField'
import { priceChange } from '../prices/priceRules'
import type { EntryName } from '../state/enterOrder'
import { useProductForm, useProductFormStore } from '../state/store'

interface FigureFieldProps {
  name:
    | 'foreignCost'
    | 'currencyRate'
    | 'qtyInBill'
    | 'qtyPerPacket'
    | 'displayPrice'
    | 'displayProfitPercent'
  entry: EntryName
  label: string
  placeholder?: string
  /**
   * Picks only the on-screen keyboard; the text itself is not checked here.
   */
  isWhole?: boolean
}

/** A figure from which others are worked out. */
export function FigureField({ name, entry, isWhole, ...field }: FigureFieldProps) {
  const form = useProductFormStore()
  return (
    <TextField
      {...field}
      data-entry={entry}
      autoComplete="off"
      inputMode={isWhole ? 'numeric' : 'decimal'}
      inputClass="ui-input--number"
      value={useProductForm(name)[name]}
      onChange={text => form.setState(priceChange(name, text))}
    />
  )
}
