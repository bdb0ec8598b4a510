/*
 * Puts a textarea into a Field, which gets the label, help and fault, while the remaining props go
 * to the textarea. The field's wiring is spread after them and so wins, and `onChange` hands on
 * the text instead of the event.
 */
import type { ComponentProps } from 'react'
import { Field, type FieldProps } from './Field'

interface TextAreaProps
  extends FieldProps,
    Omit<ComponentProps<'textarea'>, 'className' | 'onChange' | 'value'> {
  value: string
  onChange: (value: string) => void
}

export function TextArea({
  label,
  help,
  fault,
  hideLabel,
  className,
  onChange,
  rows = 3,
  ...area
}: TextAreaProps) {
  return (
    <Field {...{ label, help, fault, hideLabel, className }}>
      {wiring => (
        <textarea
          className="ui-input"
          rows={rows}
          {...area}
          {...wiring}
          onChange={event => onChange(event.target.value)}
        />
      )}
    </Field>
  )
}
