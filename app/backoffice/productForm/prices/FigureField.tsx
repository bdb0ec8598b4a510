import { TextField, type TextFieldProps } from '../../../ui/form/TextField'
import { useProductForm, useProductFormStore } from '../state/store'
import { type PriceValues, priceChange } from './priceRules'

export interface FigureFieldProps extends Omit<TextFieldProps, 'name' | 'value' | 'onChange'> {
  name: Exclude<keyof PriceValues, 'profitMode' | 'foreignMode' | 'packetMode'>
  onTyped?: () => void
}

/** A figure of the form, from which others follow. It keeps its text as typed, and takes no letters. */
export function FigureField({ name, onTyped, ...input }: FigureFieldProps) {
  const form = useProductFormStore()
  const value = useProductForm(name)[name]

  function enter(text: string) {
    const typed = text.replace(/\s/g, '')
    // Taking away is always allowed: a draft or a photo may have left any text.
    if (!/^-?[\d,]*\.?\d*$/.test(typed) && !value.startsWith(typed)) return
    form.setState(priceChange(name, typed))
    onTyped?.()
  }

  return (
    <TextField
      autoComplete="off"
      inputMode="decimal"
      data-entry={name === 'displayProfitPercent' ? 'displayProfit' : name}
      inputClass="ui-input--number *:text-ellipsis *:read-only:text-muted"
      {...input}
      value={value}
      onChange={enter}
    />
  )
}
