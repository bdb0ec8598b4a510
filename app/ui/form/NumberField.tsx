import { useState } from 'react'
import { readTypedFigure } from '../../../common/text/typedAmount'
import type { TextFieldProps } from './TextField'
import { DECIMALS, type FigureRules, TypedFigureField } from './TypedFigureField'

interface NumberFieldProps extends Omit<TextFieldProps, 'value' | 'onChange' | 'type'>, FigureRules {
  /** null: nothing entered. */
  value: number | null
  onChange: (value: number | null) => void
}

/** Takes digits only, groups them when left, and never changes a figure by a wheel or an arrow key. */
export function NumberField({ value, onChange, kind = 'money', ...rest }: NumberFieldProps) {
  const [draft, setDraft] = useState<string | null>(null)
  const [minimumFractionDigits, maximumFractionDigits] = DECIMALS[kind]
  // A form may keep nothing for a 0, and 0.05 begins with one.
  const isOwnDraft = draft !== null && (readTypedFigure(draft) ?? 0) === (value ?? 0)
  const shown = isOwnDraft
    ? draft
    : (value?.toLocaleString('en-US', { minimumFractionDigits, maximumFractionDigits }) ?? '')

  return (
    <TypedFigureField
      {...rest}
      kind={kind}
      isFormatted={!isOwnDraft}
      value={shown}
      onChange={typed => {
        setDraft(typed)
        onChange(readTypedFigure(typed))
      }}
      onBlur={event => {
        setDraft(null)
        rest.onBlur?.(event)
      }}
    />
  )
}
