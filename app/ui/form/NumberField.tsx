import { useState } from 'react'
import { readTypedFigure, toPlainFigure } from '../../../common/text/typedAmount'
import { TextField, type TextFieldProps } from './TextField'

interface NumberFieldProps extends Omit<TextFieldProps, 'value' | 'onChange' | 'type'> {
  /** null: nothing entered. */
  value: number | null
  onChange: (value: number | null) => void
  /** money: two decimals. quantity: up to three. weight: the same, with a point or a comma. whole: none. */
  kind?: 'money' | 'quantity' | 'weight' | 'whole'
  negative?: boolean
}

const DECIMALS = { money: [2, 2], quantity: [0, 3], weight: [0, 3], whole: [0, 0] } as const

/** Takes digits only, groups them when left, and never changes a figure by a wheel or an arrow key. */
export function NumberField({ value, onChange, kind = 'money', negative, ...rest }: NumberFieldProps) {
  const [draft, setDraft] = useState<string | null>(null)
  const [minimumFractionDigits, maximumFractionDigits] = DECIMALS[kind]
  const isOwnDraft = draft !== null && readTypedFigure(draft) === value
  const shown = isOwnDraft
    ? draft
    : (value?.toLocaleString('en-US', { minimumFractionDigits, maximumFractionDigits }) ?? '')

  function enter(text: string) {
    // The commas that the field itself has set only group, also when a key moves the digits between them.
    const isGrouped =
      kind === 'whole' || (!isOwnDraft && shown.includes(',') && Math.abs(text.length - shown.length) <= 1)
    const ungrouped = text.replace(isGrouped ? /[,\s]/g : /\s/g, '')
    // A scale shows 1,250 for a kilo and a quarter.
    const typed = kind === 'weight' ? ungrouped.replace(',', '.') : ungrouped
    const plain = toPlainFigure(typed)
    const [whole = '', decimals] = plain.split('.')
    const fits =
      /^-?\d*(\.\d*)?$/.test(plain) &&
      (negative || !whole.startsWith('-')) &&
      (decimals === undefined || (maximumFractionDigits > 0 && decimals.length <= maximumFractionDigits))
    if (!fits) return
    setDraft(typed)
    onChange(readTypedFigure(typed))
  }

  return (
    <TextField
      autoComplete="off"
      onFocus={event => event.currentTarget.select()}
      {...rest}
      inputClass="ui-input--number"
      inputMode={rest.inputMode ?? (negative ? 'text' : kind === 'whole' ? 'numeric' : 'decimal')}
      value={shown}
      onChange={enter}
      onBlur={event => {
        setDraft(null)
        rest.onBlur?.(event)
      }}
    />
  )
}
